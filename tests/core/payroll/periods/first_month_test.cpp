// Somebody starts a company in the wrong month, and puts it right: he pays as if he had chosen the
// right one at first.
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/field_input.h"
#include "core/payroll/periods/first_month.h"
#include "core/payroll/periods/history_purge.h"
#include "core/payroll/staff/employee_edit.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

struct Life {
    int state;
    Periode paid;
    float seniority;
    double gross, net, ceiling;

    bool operator==(const Life& o) const
    {
        return state == o.state && paid.debut == o.paid.debut && paid.fin == o.paid.fin &&
               seniority == o.seniority && gross == o.gross && net == o.net && ceiling == o.ceiling;
    }
};

// Two have been there for long, one comes in the middle of July, and one in August.
constexpr std::array hired{std::pair("0001", "01/09/2021"), std::pair("0002", "15/03/2026"),
                           std::pair("0003", "15/07/2026"), std::pair("0004", "03/08/2026")};

void hireAll(MonthCompany& company)
{
    for (const auto& [matricule, day] : hired) {
        company.hirePaid(matricule, 3000);
        SaisieSalarie entry(company.owner());
        ASSERT_TRUE(entry.load());
        entry.changeEmbauche(*parseDate(QString(day)));
        ASSERT_TRUE(entry.check().empty() && !entry.prepare() && entry.write());
        entry.finish();
    }
}

std::vector<Life> lives(MonthCompany& company)
{
    std::vector<Life> all;
    for (const auto& [matricule, day] : hired) {
        company.select(matricule);
        const F_RENSSAL& fiche = company.fiche();
        const auto& paie = fiche.FP_Salaire_;
        const Byte state = paie.EtaPaie;
        const bool paid = state == EtatPaie::ACalculer;
        if (paid) {
            EXPECT_TRUE(company.calculate());
        }
        all.push_back({state,
                       {paie.DebutPeriodePaie, paie.FinPeriodePaie},
                       fiche.FP_Conges_.AncienneteSociete,
                       paid ? company.cumul(Cumul::Brut) : 0,
                       paid ? company.cumul(Cumul::NetAPayer) : 0,
                       paid ? company.cumul(Cumul::PlafondSalarie) : 0});
    }
    return all;
}

void moveTo(MonthCompany& company, int month)
{
    const Periode before = SocieteCourante->DonnePAI().DonneMoisDePaie();
    company.setParameters([=](F_PAI& pai) { pai.PP_MoisEnCours = Byte(month); });
    ASSERT_TRUE(suitPremierMois(before));
    company.reopen();
}

TEST(FirstMonth, IsPaidAlikeWhetherItWasChosenAtFirstOrAfterwards)
{
    constexpr int january = 1, july = 7;
    const std::vector<Life> expected = [] {
        MonthCompany company(2026, july);
        hireAll(company);
        return lives(company);
    }();
    ASSERT_EQ(expected[0].state, EtatPaie::ACalculer);
    ASSERT_EQ(expected[3].state, EtatPaie::HorsPaie);
    for (const int wrong : {january, 12}) {
        MonthCompany company(2026, wrong);
        hireAll(company);
        company.calculateAll();
        moveTo(company, july);
        EXPECT_EQ(lives(company), expected) << wrong;
    }
}

TEST(FirstMonth, StaysOnceAPayslipIsClosed)
{
    MonthCompany company(2026, 1);
    company.hirePaid("0001", 3000);
    EXPECT_TRUE(premierMoisModifiable());
    company.runMonths(1);
    EXPECT_FALSE(premierMoisModifiable());
}

// The company is then as an older version left it.
TEST(FirstMonth, IsFoundAgainInThePayslipsOfACompanyThatNeverNotedIt)
{
    constexpr int march = 3;
    const DayNumber first = JourDepuisDate(1, march, 2026);
    MonthCompany company(2026, march);
    company.hirePaid("0001", 3000);
    EXPECT_EQ(premierMoisPaye(), first);
    EXPECT_EQ(debutDesBulletins(), 0);
    company.runMonths(3);
    for (const int purged : {0, march, march + 2}) {
        SCOPED_TRACE(purged);
        const DayNumber kept = purged == 0 ? first : JourDepuisDate(1, purged + 1, 2026);
        ASSERT_TRUE(purged == 0 || purgeHistoriques({.limite = addDays(kept, -1)}).terminee);
        EXPECT_EQ(premierMoisPaye(), first);
        EXPECT_EQ(debutDesBulletins(), kept);

        ASSERT_TRUE(oubliePremierMois());
        company.reopen();
        EXPECT_EQ(premierMoisPaye(), purged == 0 ? first : PremierJour);
        EXPECT_EQ(debutDesBulletins(), kept);
        ASSERT_TRUE(oubliePremierMois() && noteBulletinClos(first));
    }
}

} // namespace
} // namespace ravo::test
