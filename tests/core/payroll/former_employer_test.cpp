// A contract that was transferred goes on (article L1224-1): its weeks are whole and its papers
// have all of it, but what its first employer paid is none of what this company declares.
#include "core/payroll/employees/former_employer.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

constexpr auto him = "0001", colleague = "0002", newcomer = "0003";

DayNumber day(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

Geste comesFromAnother(DayNumber date)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.changeEmbauche(date);
        saisie.fiche.FP_Societe_.DateAnciennete = JourDepuisDate(1, 3, 2014);
        saisie.fiche.FP_Etab_.TypeDEntree = entreeParTransfert;
    });
}

class FormerEmployer : public ::testing::Test, public MonthCompany {
protected:
    explicit FormerEmployer(int mois = 7) : MonthCompany(2026, mois) {}

    RecordedInteraction user;
};

struct FormerMonths : FormerEmployer {
    FormerMonths() : FormerEmployer(5) {}

    // As a workbook brings them.
    static void areTakenOver()
    {
        const auto payslips = openFile<F_HAFF>();
        for (F_HAFF& each : records(payslips, 1)) {
            each.HA_No_Cloture = 0;
            ASSERT_TRUE(written(SMODIFIER(payslips)));
        }
    }

    std::vector<double> yearOf(const QString& matricule)
    {
        std::vector<double> sums;
        for (const int cumul : {Cumul::Brut, Cumul::HeuresTravaillees, Cumul::PlafondSalarie}) {
            const TValeursPeriodes totals = totalsOf(matricule, cumul);
            sums.insert(sums.end(), {totals.Mois, totals.Trimestre, totals.Annee});
        }
        return sums;
    }
};

// They were brought before his record told whose they are.
TEST_F(FormerMonths, AreNoneOfWhatTheCompanyDeclares)
{
    hired(day(1, 5), 5, 2000)(him);
    runMonths(2);
    areTakenOver();
    const std::vector<double> before = yearOf(him);
    const double leave = totalsOf(him, Cumul::BrutConges).Annee;
    EXPECT_EQ(totalsOf(him, Cumul::Brut).Annee, 4000);
    comesFromAnother(day(1, 7))(him);
    hired(day(1, 7), 5, 2000)(colleague);
    EXPECT_EQ(yearOf(him), yearOf(colleague));
    EXPECT_EQ(totalsOf(him, Cumul::BrutConges).Annee, leave);
    runMonths(1);
    EXPECT_EQ(yearOf(him), yearOf(colleague));

    select(him);
    HistoriqueDePaie paie;
    const Periode year{day(1, 1), day(31, 12)};
    paie.read(*files().file<F_SAL>(), year);
    EXPECT_EQ(paie.cumul(Cumul::Brut, year), 6000);
    gardeLaPaieDIci(paie, fiche());
    EXPECT_EQ(paie.cumul(Cumul::Brut, year), 2000);
}

// The same company went on with another program.
TEST_F(FormerMonths, AreItsOwnWhenOnlyTheProgramWasAnother)
{
    hired(day(1, 5), 5, 2000)(him);
    runMonths(2);
    areTakenOver();
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Societe_.DateAnciennete = JourDepuisDate(1, 3, 2014);
        saisie.fiche.FP_Etab_.TypeDEntree = entreeParTransfert;
    })(him);
    EXPECT_EQ(totalsOf(him, Cumul::Brut).Annee, 4000);
}

// He came on a Wednesday, and went out on that Sunday. His first employer paid a long Monday.
TEST_F(FormerEmployer, TheWeekOfATransferHasItsOvertime)
{
    hired(JourDepuisDate(1, 3, 2014), 5, 2000)(colleague);
    for (const char* each : {him, newcomer})
        hired(day(1, 7), 5, 2000)(each);
    comesFromAnother(day(1, 7))(him);
    for (const char* each : {him, colleague, newcomer})
        clocked({{day(5, 7), 9 * 60, 14 * 60}})(each);
    clocked({{day(29, 6), 8 * 60, 18 * 60}})(him);
    calculateAll();
    constexpr int premium = 200, ordinary = 107;
    for (const auto& [matricule, overtime] : {std::pair(him, 5), {colleague, 5}, {newcomer, 0}}) {
        select(matricule);
        EXPECT_EQ(value(premium, Element::Nombre), overtime) << matricule;
        EXPECT_EQ(value(ordinary, Element::Nombre), 5 - overtime) << matricule;
    }
}

// Paid by his clock, he worked on three days.
TEST_F(FormerEmployer, AClockTellsTheDaysOfTheCertificate)
{
    constexpr Byte intermittent = 3;
    hired(day(1, 7), 5, 0)(him);
    edited([](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(67.5, Operand::Entered);
        changeExerciceDuTravail(saisie.fiche, intermittent);
    })(him);
    comesFromAnother(day(1, 7))(him);
    for (const int jour : {1, 2, 3})
        clocked({{day(jour, 7), 7 * 60, 11 * 60 + 30}})(him);
    typed(Cumul::HeuresPeriode, 13.5)(him);
    runMonths(1);
    leavesOn(day(31, 8))(him);
    calculateAll();
    select(him);
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.propose();
    attestation.compute(true);
    const auto& months = attestation.image.FA_.Sal_12mois_;
    const auto july = std::ranges::find(
        months, day(1, 7), [](const auto& month) { return DayNumber(month.PeriodeDebut); });
    ASSERT_NE(july, months.end());
    EXPECT_EQ(july->NbHeuresTrav, 13.5);
    EXPECT_EQ(july->NbJours, 3);
}

} // namespace
} // namespace ravo::test
