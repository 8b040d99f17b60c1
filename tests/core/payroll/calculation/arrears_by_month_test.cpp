// A raise that is learnt late pays its arrears on one payslip. All that counts the pay of some
// months gives the same as for somebody whose raise was known in time.
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/legal_indemnity.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

constexpr auto known = "0001", late = "0002", twice = "0003";

DayNumber day(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

Geste raisedFrom(DayNumber depuis, double salaire)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = depuis;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salaire, Operand::Entered);
    });
}

class ArrearsByMonth : public ::testing::Test, public MonthCompany {
protected:
    ArrearsByMonth() : MonthCompany(2026, 4) {}

    // Of a stoppage that begins on that day.
    std::vector<double> stoppage(const QString& matricule, DayNumber debut)
    {
        select(matricule);
        std::vector<double> amounts;
        DossierSalarie dossier(*files().file<F_SAL>());
        ContexteEvaluation contexte(dossier);
        for (const CauseDArret cause :
             {CauseDArret::Maladie, CauseDArret::Naissance, CauseDArret::AccidentDuTravail})
            amounts.push_back(
                indemnitesJournalieres(contexte, cause, debut, {debut, debut}).value_or(0));
        AttestationMaladie maladie(dossier);
        maladie.corrige({.dernierJour = addDays(debut, -1)});
        maladie.proposePeriodes();
        maladie.compute(true);
        for (const auto& month : maladie.image.FM_.AM_) {
            amounts.push_back(month.MontantSoumis);
            amounts.push_back(month.SalBrutRetabli);
        }
        AttestationAccident accident(dossier);
        accident.corrige({.dernierJour = addDays(debut, -1)});
        accident.proposeReference();
        accident.compute(true);
        amounts.push_back(accident.image.AAT_.AAT_TabSalRef_[0].MtBrut);
        return amounts;
    }

    std::vector<double> departure(const QString& matricule)
    {
        select(matricule);
        DossierSalarie dossier(*files().file<F_SAL>());
        ContexteEvaluation contexte(dossier);
        std::vector<double> amounts{indemniteDeLaLoi(contexte).montant};
        AttestationChomage chomage(dossier);
        chomage.propose();
        chomage.compute(true);
        for (const auto& month : chomage.image.FA_.Sal_12mois_)
            amounts.push_back(month.SalaireBrut);
        return amounts;
    }

    RecordedInteraction user;
};

TEST_F(ArrearsByMonth, CountInTheMonthsThatTheyAreFor)
{
    constexpr int rappel = 110;
    constexpr Element amount = Element::MontantSalarial;
    for (const char* each : {known, late, twice})
        hired(JourDepuisDate(1, 1, 2020), 5, 2000)(each);
    runMonths(1);
    raisedFrom(day(1, 5), 2100)(known);
    raisedFrom(day(1, 5), 2100)(late);
    runMonths(1); // May
    raisedFrom(day(1, 6), 2300)(known);
    runMonths(1);
    raisedFrom(day(1, 5), 2100)(twice);
    typed(rappel, amount, 200)(twice);
    runMonths(1); // July
    for (const char* each : {late, twice}) {
        raisedFrom(day(1, 6), 2300)(each);
        typed(rappel, amount, 400)(each);
    }
    runMonths(1); // August
    const std::vector<double> allowances = stoppage(known, day(10, 9));
    EXPECT_THAT(allowances, ::testing::Contains(2300));
    EXPECT_EQ(stoppage(late, day(10, 9)), allowances);
    EXPECT_EQ(stoppage(twice, day(10, 9)), allowances);
    runMonths(1);
    for (const char* each : {known, late, twice})
        leavesOn(day(20, 10), "LIC")(each);
    calculateAll();
    const std::vector<double> given = departure(known);
    EXPECT_EQ(departure(late), given);
    EXPECT_EQ(departure(twice), given);
}

// An absence of the month had its part of the raise: what was paid for it settles it all the same.
TEST_F(ArrearsByMonth, LeaveLaterOnesForOtherReasonsInTheirMonth)
{
    hired(JourDepuisDate(1, 1, 2020), 5, 2000)(late);
    runMonths(2);
    raisedFrom(day(1, 5), 2100)(late);
    typed(110, Element::MontantSalarial, 95)(late);
    runMonths(1); // June
    typed(110, Element::MontantSalarial, 200)(late);
    runMonths(1);
    const std::vector<double> amounts = stoppage(late, day(10, 8));
    for (const double month : {2095, 2100, 2300})
        EXPECT_THAT(amounts, ::testing::Contains(month));
}

// An illness takes nothing from it (article R1234-4), whenever it was learnt.
TEST_F(ArrearsByMonth, AnIllnessLearntLateAddsNothingToAnIndemnity)
{
    const auto isIll = [](const QString& matricule) {
        isAbsent(matricule, "0110", {day(28, 7), day(29, 7)}, std::nullopt);
    };
    for (const char* each : {known, late, twice})
        hired(JourDepuisDate(10, 1, 2022), 5, 2200)(each);
    runMonths(3);
    isIll(known);
    runMonths(1); // July
    isIll(late);
    runMonths(2);
    for (const char* each : {known, late, twice})
        leavesOn(day(16, 10), "LIC")(each);
    calculateAll();
    const double given = departure(twice).front(); // who was never ill
    EXPECT_NEAR(departure(known).front(), given, 0.01);
    EXPECT_NEAR(departure(late).front(), given, 0.01);
}

} // namespace
} // namespace ravo::test
