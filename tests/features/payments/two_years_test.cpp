// Two years of somebody who does each thing as the program proposes it, and nothing else about it:
// all that the payslips owe is paid, booked, declared and sent, once.
#include "company_life.h"

#include "core/payroll/periods/unsettled_nets.h"
#include "core/payroll/staff/employee_edit.h"

namespace ravo::test {
namespace {

const QString angers = "   1", nantes = "   2";

void worksAt(const QString& matricule, const QString& site)
{
    FileOwner owner;
    const auto salaries = owner.files().add<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
    SaisieSalarie saisie(owner);
    ASSERT_TRUE(saisie.load());
    saisie.fiche.FP_Etab_.Code = site;
    ASSERT_FALSE(saisie.prepare());
    ASSERT_TRUE(saisie.write(salaries.recordNumber()));
    saisie.finish();
}

class TwoYears : public ::testing::TestWithParam<bool> {
protected:
    void doEverything()
    {
        life.run(Virements);
        life.run(PontBancaire);
        life.run(Ecritures);
        const BilanDUCS bilan = life.declare();
        EXPECT_EQ(bilan.suivantes.size(), 0u) << "nothing is ever late";
        EXPECT_EQ(bilan.autres, QStringList());
        life.send();
    }

    void expectNoQuestion()
    {
        for (const BoxMessage& message : std::exchange(life.user.messages, {}))
            EXPECT_EQ(int(message.box), int(Boite::Information)) << message.text().toStdString();
    }

    // Everybody works in one place for a quarter.
    void moveStaff(int month)
    {
        if (month == 4) {
            moved_.clear();
            for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
                if (salarie.ET_Etablissement == nantes)
                    moved_ << salarie.SA_Matricule;
            }
        }
        for (const QString& matricule : month == 4 || month == 7 ? moved_ : QStringList())
            worksAt(matricule, month == 4 ? angers : nantes);
    }

    Life life;
    QStringList moved_;
};

TEST_P(TwoYears, AllThatThePayslipsOweGoesOutOnce)
{
    const bool opensFirst = GetParam();
    life.run(Virements, 1);
    life.run(PontBancaire, 1);
    life.run(Ecritures);
    life.declare();
    life.send();
    life.user.messages.clear();
    constexpr int months = 24, rounding = 500; // in cents; nobody owes a fund so little
    for (int rank = 0; rank < months; ++rank) {
        const CalendarDate month =
            DateDepuisJour(SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
        moveStaff(month.mois);
        life.print();
        if (!opensFirst) {
            doEverything();
            expectNoQuestion();
            doEverything(); // by mistake: he is asked, and answers no
            life.user.messages.clear();
        }
        if (month.mois == 1) {
            EXPECT_GT(purgeDUCS(JourDepuisDate(31, 12, month.annee - 1)).value_or(0), 0);
        }
        life.openNext();
        if (opensFirst) {
            doEverything();
            expectNoQuestion();
        }
    }
    life.run(Ecritures); // they wait for the closing

    const Amounts paid = life.paid(), due = life.due(0);
    EXPECT_EQ(paid, due);
    EXPECT_EQ(life.bridged().at("512"), -sumOf(due));
    Amounts booked;
    for (const auto& [month, amounts] : life.booked()) {
        for (const auto& [matricule, amount] : amounts)
            booked[matricule] += amount;
    }
    EXPECT_EQ(booked, life.closedNets());
    const std::map<int, long long> sent = life.sent(), owed = life.owed();
    EXPECT_EQ(owed.size(), 4u);
    for (const auto& [fund, amount] : owed)
        EXPECT_NEAR(sent.contains(fund) ? sent.at(fund) : 0, amount, rounding) << fund;
}

INSTANTIATE_TEST_SUITE_P(TheNextMonthIsOpenedFirstOrNot, TwoYears, ::testing::Bool());

TEST(AMonthThatNobodyWasPaidFor, IsProposedWithTheNextOne)
{
    Life life;
    life.run(Virements, 1);
    life.nextMonth();
    life.openNext();
    life.run(Virements);
    EXPECT_EQ(life.paid(), life.due(0));
}

TEST(AMonthThatNobodyWasPaidFor, IsNamedOnceALaterOneIsPaid)
{
    Life life;
    life.run(Virements, 1);
    life.nextMonth();
    life.nextMonth();
    EXPECT_FALSE(life.user.told().contains("aucun paiement noté"));
    life.run(Virements);
    const auto namesBoth = [](const QString& said) {
        return said.contains("février 2026 : aucun paiement noté") &&
               said.contains("mars 2026 : aucun paiement noté");
    };
    EXPECT_TRUE(namesBoth(life.user.told()));
    // Nor does the closing forget them.
    const Periode avril = SocieteCourante->DonnePAI().DonneMoisDePaie();
    EXPECT_TRUE(namesBoth(moisOublies(avril.debut, 0).join('\n')));
}

// One day of February that is learnt in March.
TEST(AForgottenPayslip, IsNamedAndPaidWithTheMonthThatClosesIt)
{
    constexpr int march = 3, sinceMarch = -8;
    Life life;
    life.run(Virements, 1);
    life.run(Virements);
    life.nextMonth();
    life.changeRecord(aubry, [](F_RENSSAL& fiche) {
        auto& paie = fiche.FP_Salaire_;
        paie.DebutPeriodePaie = paie.FinPeriodePaie = JourDepuisDate(20, february, 2026);
        paie.EtaPaie = EtatPaie::ACalculer;
    });
    life.correct(aubry, 100);
    life.closeAlone(aubry, sinceMarch);
    life.run(Virements, 0, "0002");
    life.openNext();
    const Periode mars = periodOfMonths(march, 2026, 1);
    const auto named = [&] { return netsARegler(mars, 0).join('\n'); };
    EXPECT_TRUE(named().contains("février 2026, 0001 AUBRY")) << named().toStdString();
    life.run(Virements);
    EXPECT_EQ(life.paid(), life.due(0));
    EXPECT_FALSE(named().contains("février 2026")) << named().toStdString();
}

TEST(AMonthThatNobodyWasPaidFor, IsNamedWhenItIsTheFirstOne)
{
    Life life;
    life.run(Virements);
    EXPECT_TRUE(life.user.told().contains("janvier 2026 : aucun paiement noté"));
}

} // namespace
} // namespace ravo::test
