// Full time may be less than 35 hours a week by an agreement (article L3123-1).
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/calculation/legal_indemnity.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

constexpr double ceiling = 4005, hour = 14;
constexpr Byte fullTime = 0, yearlyDays = 4;

DayNumber day(int jour, int mois = 1, int annee = 2026)
{
    return JourDepuisDate(jour, mois, annee);
}

class FullTime : public MonthTest {
protected:
    void everybodyHas(double heures)
    {
        const auto sites = openFile<F_ETA>();
        ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
        sites->ET_HeureCollectif = Operand::ofValue(heures);
        ASSERT_TRUE(written(SMODIFIER(sites)));
    }
};

Geste hasAFullTime()
{
    return edited([](SaisieSalarie& saisie) { changeExerciceDuTravail(saisie.fiche, fullTime); });
}

// One week has more hours than his contract.
TEST_F(FullTime, OfFewerHoursHasTheWholeCeilingAndNoPremiumBelowTheLegalOne)
{
    constexpr double legal = 35;
    const struct {
        const char* who;
        double collectif, semaine, faites;
        bool saysFull, isFull;
    } cases[] = {{"team", 0, 33, 35, true, true},
                 {"busy", 0, 33, 38, true, true},
                 {"shop", 0, 33, 35, false, false},
                 {"wrong", 0, 24, 26, true, false}, // his hours were changed since
                 {"office", 30, 30, 32, false, true},
                 {"half", 30, 15, 17, false, false}};
    for (const auto& [who, collectif, semaine, faites, saysFull, isFull] : cases) {
        everybodyHas(collectif * 52 / 12);
        const double heures = semaine * 52 / 12;
        hired(day(1))(who);
        hoursAre(heures, heures * hour)(who);
        if (saysFull)
            hasAFullTime()(who);
        for (int jour = 5; jour <= 9; ++jour)
            isAbsent(who, "1000", {day(jour), day(jour)}, faites / 5);
        calculateAll();
        select(who);
        // A part-timer's extra hours raise it.
        const double part =
            (heures + faites - semaine) / ((collectif != 0 ? collectif : legal) * 52 / 12);
        EXPECT_NEAR(cumul(Cumul::PlafondSalarie), isFull ? ceiling : ceiling * part, 0.2) << who;
        EXPECT_NEAR(value(Rubrique::AuDelaDuPlanning, Element::MontantSalarial),
                    isFull ? (std::min(faites, legal) - semaine) * hour : 0, 0.05)
            << who;
        EXPECT_NEAR(value(Rubrique::HeuresSup25, Element::MontantSalarial),
                    std::max(0.0, faites - legal) * hour * 1.25, 0.05)
            << who;

        // The same by the hour
        const double gross = cumul(Cumul::Brut);
        edited([](SaisieSalarie& saisie) {
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(hour, Operand::Entered);
        })(who);
        EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("Heures de la période")));
        select(who);
        EXPECT_NEAR(cumul(Cumul::Brut), gross, 0.1) << who;
    }
}

// Ten years, of which the last thirteen months had other hours, give as much of both salaries
// (article L3123-5). 35 hours after 39 are a full time as well.
TEST_F(FullTime, AndPartTimeShareTheLegalIndemnityByTheirMonths)
{
    constexpr double full = 2400, last = 13 / 120.0;
    constexpr double months = 10 / 4.0; // a quarter of one for each year
    const struct {
        const char* who;
        double before, since; // hours a week
        double part;
    } lives[] = {{"more", 17.5, 35, (1 - last) / 2 + last},
                 {"less", 35, 17.5, 1 - last / 2},
                 {"same", 17.5, 17.5, 0.5},
                 {"both", 39, 35, 1}};
    const auto has = [](double semaine) {
        return hoursAre(semaine * 52 / 12, full * semaine / 35);
    };
    for (const auto& [who, before, since, part] : lives) {
        hired(day(1, 3, 2017))(who);
        has(before)(who);
    }
    runMonths(1);
    for (const auto& [who, before, since, part] : lives) {
        if (since != before)
            has(since)(who);
    }
    runMonths(12);
    for (const auto& [who, before, since, part] : lives) {
        leavesOn(day(28, 2, 2027), "LIC")(who);
        select(who);
        ASSERT_TRUE(calculate());
        ContexteEvaluation contexte(owner());
        EXPECT_NEAR(indemniteDeLaLoi(contexte).montant, full * part * months, 1) << who;
    }
}

// Of a manager whose year has fewer days from the middle of February on
TEST_F(FullTime, AYearOfFewerDaysLowersTheCeilingFromItsDayOn)
{
    const auto hasDays = [](double jours, DayNumber depuis) {
        return edited([=](SaisieSalarie& saisie) {
            changeModaliteDeLActivite(saisie.fiche, yearlyDays);
            saisie.fiche.FP_DadsCRC_.DureeNombre = Operand::ofValue(jours);
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(20 * jours, Operand::Entered);
            saisie.fiche.FP_Affectation_.DateEntree = depuis;
        });
    };
    hired(day(1))("him");
    hasDays(218, day(1))("him");
    runMonths(1);
    hasDays(174, day(15, 2))("him");
    select("him");
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::PlafondSalarie), ceiling * (1 + 174 / 218.0) / 2, 0.01);
    runMonths(1);
    select("him");
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::PlafondSalarie), ceiling * 174 / 218, 0.01);
}

} // namespace
} // namespace ravo::test
