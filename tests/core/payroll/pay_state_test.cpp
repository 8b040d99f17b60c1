// The pay period of an employee whose dates are corrected.
#include "core/payroll/employees/pay_state.h"

#include "core/datamodel/employee/payroll_state.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

class PayPeriod : public MonthTest {};

TEST_F(PayPeriod, IsRebuiltWhenTheDatesChangeButNeverBeforeTheLastClosing)
{
    hirePaid("1", 2000);
    runMonths(1);
    select("1");
    const F_RENSSAL opened = fiche();
    const auto feb = [](int jour, int annee = 2026) { return JourDepuisDate(jour, 2, annee); };
    const auto setDates = [&](Periode presence) {
        const F_RENSSAL avant = fiche();
        fiche().FP_Societe_.DateDEmbauche = presence.debut;
        fiche().FP_Societe_.DateDepart = presence.fin;
        suitSesDates(avant, fiche(), true);
        return Periode{fiche().FP_Salaire_.DebutPeriodePaie, fiche().FP_Salaire_.FinPeriodePaie};
    };
    const DayNumber longAgo = feb(1, 2020);
    const struct {
        Periode mistaken, corrected, expected;
    } cases[] = {
        {{longAgo, feb(20, 2025)}, {longAgo, feb(20)}, {feb(1), feb(20)}},
        {{longAgo, feb(0)}, {feb(10), 0}, {feb(10), feb(28)}},
        {{feb(3, 2062), 0}, {feb(3), 0}, {feb(3), feb(28)}},
    };
    for (const auto& c : cases) {
        fiche() = opened;
        setDates(c.mistaken);
        EXPECT_EQ(setDates(c.corrected), c.expected);
    }

    fiche().FP_Salaire_.DateDeCloture = feb(12);
    EXPECT_EQ(setDates({longAgo, 0}), Periode(feb(13), feb(28)));
    fiche().FP_Salaire_.FinPeriodePaie = feb(25); // any other edit keeps what was typed
    EXPECT_EQ(setDates({longAgo, 0}), Periode(feb(13), feb(25)));
}

// Of January 2026: the last day of a payslip, and the date of a closing.
TEST_F(PayPeriod, StaysInThePayrollYearAndLeavesTheMonthOnlyWhenTheUserSaysSo)
{
    setParameters([](F_PAI& pai) { pai.PP_DebutAnnee = 12; }); // from December 2025
    const auto day = [](int jour, int mois, int annee) {
        return JourDepuisDate(jour, mois, annee);
    };
    enum Accepted { Always, IfAgreed, Never };
    const struct {
        DayNumber day;
        Accepted end, closing;
    } cases[] = {
        {day(31, 1, 2026), Always, Always},      {day(15, 1, 2026), Always, Always},
        {day(31, 12, 2025), IfAgreed, IfAgreed}, {day(15, 2, 2026), IfAgreed, Never},
        {day(30, 11, 2025), IfAgreed, Never},    {day(30, 11, 2024), Never, Never},
        {day(28, 2, 2062), Never, Never},        {day(1, 12, 2026), Never, Never},
    };
    for (const auto& c : cases) {
        for (const bool agrees : {false, true}) {
            const auto accepts = [&](auto rule) {
                user.answers = {agrees ? Reponse::Oui : Reponse::Non};
                return rule(c.day);
            };
            EXPECT_EQ(accepts(acceptFinDePaie), c.end == Always || (agrees && c.end == IfAgreed));
            EXPECT_EQ(accepts(acceptDateDeCloture),
                      c.closing == Always || (agrees && c.closing == IfAgreed));
        }
    }
}

TEST_F(PayPeriod, AnIndividualClosingUntilTheDepartureLeavesNoPayslipToCome)
{
    using namespace EtatComplementaire;
    const auto feb = [](int jour) { return JourDepuisDate(jour, 2, 2026); };
    const struct {
        DayNumber left, closed;
        Byte complementary;
        bool expected;
    } cases[] = {
        {0, feb(15), Aucun, true},         {feb(15), feb(0), Aucun, true},
        {feb(15), feb(15), Aucun, false},  {feb(20), feb(15), Aucun, true},
        {feb(15), feb(15), EnCours, true},
    };
    for (const auto& c : cases) {
        F_SAL salarie;
        salarie.SA_Etat_Paie = EtatPaie::ACalculer;
        F_RENSSAL fiche;
        fiche.FP_Salaire_.DateDeCloture = c.closed;
        fiche.FP_Societe_.DateDepart = c.left;
        fiche.FP_EtatPaieComplementaire = c.complementary;
        EXPECT_EQ(attendSonBulletin(salarie, fiche), c.expected) << c.left << ' ' << c.closed;
    }
}

// Whoever is entered once the month is closed has what the others have.
TEST_F(PayPeriod, SeniorityCountsTheClosedMonth)
{
    hirePaid("1", 2000);
    const DayNumber hired = JourDepuisDate(15, 12, 2025);
    EXPECT_EQ(ancienneteEnMois(hired), 1);
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);
    EXPECT_EQ(ancienneteEnMois(hired), 2);
    ASSERT_TRUE(openNextMonth());
    EXPECT_EQ(ancienneteEnMois(hired), 2);
}

} // namespace
} // namespace ravo::test
