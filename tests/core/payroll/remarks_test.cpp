// What the calculation remarks on, one line each: a life that it must name, and the way out that
// the remark gives, after which nothing is left to say. Those that come from another program, from
// events and from loans have theirs beside the rules that they belong to.
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/legal_indemnity.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/plan_values.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/input_grids.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/payroll/remarks/company_remarks.h"
#include "core/platform/paths.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "support/core/sandbox.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QDir>
#include <QRegularExpression>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::HasSubstr;

constexpr auto him = "0001";

DayNumber day(int jour, int mois = 1)
{
    return JourDepuisDate(jour, mois, 2026);
}

Geste modelIs(int numero)
{
    return edited([=](SaisieSalarie& saisie) {
        const auto modeles = openFile<F_BMOD>();
        PrepareCleBulletinModele(*modeles, numero);
        ASSERT_TRUE(found(SCHERCHER(modeles, 1)));
        saisie.changeModele(*modeles);
    });
}

Geste contractIs(const char* nature)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, nature);
    });
}

Geste planningIs(const QString& code)
{
    return edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = code; });
}

// A weekly model with as many hours on each of these days, and its planning.
QString weekOf(int numero, std::initializer_list<JourSemaine> jours, double heures)
{
    F_PARFOR_GHR_PSEM modele;
    PARFOR_PrepareCleGHRPSEM(modele, numero);
    for (const JourSemaine jour : jours)
        modele.GS_.P_.Jours_[jour].HTrav = heures;
    modele.GS_.P_.Libelle = QString("Semaine %1").arg(numero);
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    *modeles = modele;
    EXPECT_TRUE(written(SCREER(modeles)) && accordePlanningDuModele(modele, true));
    return codeDuPlanning(numero);
}

Geste earnedLastYear(double days)
{
    return edited([=](SaisieSalarie& saisie) {
        auto& conges = saisie.fiche.FP_Conges_;
        conges.AcquisPrecedent = days;
        conges.ResteAPrendre = 10;
        conges.CumulsBrutPrecedent = 24000;
    });
}

Geste isBornOn(DayNumber jour)
{
    return edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_Naissance_.Date = jour; });
}

Geste contractStarts(DayNumber jour)
{
    return edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_Contrat_.DateDebutt = jour; });
}

Geste lacks(int item)
{
    return [=](const QString& matricule) {
        enterPayslip(matricule, [=](BulletinEnSaisie& b) { b.removeRubrique(itemOf(item)); });
    };
}

Geste has(int item)
{
    return [=](const QString& matricule) {
        enterPayslip(matricule, [=](BulletinEnSaisie& b) { b.addRubrique(itemOf(item)); });
    };
}

Geste hasAForfait(double days)
{
    return edited([=](SaisieSalarie& saisie) {
        constexpr Byte conventionDeForfait = 4;
        saisie.fiche.FP_ModaliteDeLActivite = conventionDeForfait;
        saisie.fiche.FP_DadsCRC_.DureeNombre = Operand::ofValue(days);
    });
}

Geste absent(const char* nature, int jour, double nombre)
{
    return [=](const QString& matricule) {
        isAbsent(matricule, nature, {day(jour), day(jour)}, nombre);
    };
}

Geste isAway(const char* nature, Periode jours, double hours)
{
    return [=](const QString& matricule) { isAbsent(matricule, nature, jours, hours); };
}

// The week of Monday the 5th.
Geste works(double hoursADay)
{
    return [=](const QString& matricule) {
        for (int jour = 5; jour <= 9; ++jour)
            isAbsent(matricule, "1000", {day(jour), day(jour)}, hoursADay);
    };
}

void worksFromNineToFiveInTheNightOfMay(const QString& matricule)
{
    onTime(matricule, [](ContexteEvaluation& contexte) {
        F_GHRSAL nuit;
        nuit.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
        giveNatureTo(nuit, *contexte.donnees->nature("1000"));
        nuit.EV_PeriodeDebut = nuit.EV_DateValidite = day(30, 4);
        nuit.EV_PeriodeFin = day(1, 5);
        nuit.EV_HeureDebut = 21 * 60;
        nuit.EV_HeureFin = 5 * 60;
        nuit.CT_Nombre = Operand::ofValue(8, Operand::Entered);
        return createEvenementSaisi(contexte, nuit, false);
    });
}

void knowsItsHolidays(const QString&)
{
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
}

// As in a restaurant, whose weeks have their public holidays.
void worksOnHolidays(const QString&)
{
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    ASSERT_TRUE(hasRecord(SPREMIERE(modeles, 1)));
    modeles->GS_.P_.Jour_Ferie = Travailles;
    ASSERT_TRUE(written(SMODIFIER(modeles)));
}

void isClosedOnTheFirstOfMay(const QString&)
{
    ASSERT_TRUE(GHRCAL_MarqueJour(openFile<F_GHRCAL>(), 0, day(1, 5), JourFerme));
}

// The four days after Easter Monday.
Geste worksAfterEaster(double hoursADay)
{
    return [=](const QString& matricule) {
        ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
        for (int jour = 7; jour <= 10; ++jour)
            isAbsent(matricule, "1000", {day(jour, 4), day(jour, 4)}, hoursADay);
    };
}

void overtimeIsWorkedOut(const QString& matricule)
{
    onTime(matricule, [](ContexteEvaluation& contexte) {
        const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, *contexte.fiche);
        GHR_TraiteHSSalarie(contexte, groupe, periodeDesHeuresSup(*contexte.fiche, groupe, 0));
        return true;
    });
}

// What a payslip gives without some days of another month.
Geste takesDaysBack(double salary, double hours, double leave)
{
    return [=](const QString& matricule) {
        typed(100, Element::MontantSalarial, salary)(matricule);
        typed(Cumul::HeuresPeriode, hours)(matricule);
        typed(Cumul::CongesAcquis, leave)(matricule);
    };
}

Geste isPaidByTheHour(double hours, double wage)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(hours, Operand::Entered);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(wage, Operand::Entered);
    });
}

void drivesALorryOfARemover(const QString& matricule)
{
    const auto sites = openFile<F_ETA>();
    ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
    sites->ET_CodeNAF2008 = "4942Z";
    ASSERT_TRUE(written(SMODIFIER(sites)));
    editEmployee(matricule, [](SaisieSalarie& saisie) { saisie.fiche.FP_DAS_.CodeINSEE = "641a"; });
}

void isFullTime(const QString& matricule)
{
    editEmployee(matricule,
                 [](SaisieSalarie& saisie) { changeExerciceDuTravail(saisie.fiche, 0); });
}

void isIntermittent(const QString& matricule)
{
    constexpr Byte intermittent = 2;
    editEmployee(matricule, [](SaisieSalarie& saisie) {
        changeExerciceDuTravail(saisie.fiche, intermittent);
    });
}

void isPaidByTheDay(const QString& matricule)
{
    editEmployee(matricule, [](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Journalier);
    });
}

// His only event.
Geste eventIsValidOn(DayNumber jour)
{
    return [=](const QString& matricule) {
        onTime(matricule, [=](ContexteEvaluation& contexte) {
            const auto evenements = openFile<F_GHRSAL>();
            const F_GHRSAL lu = *records(evenements, 1).begin();
            F_GHRSAL saisi = lu;
            saisi.EV_DateValidite = jour;
            return editEvenementSaisi(contexte, lu, saisi);
        });
    };
}

Geste isThereSince(DayNumber jour)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Societe_.DateAnciennete = jour;
        saisie.fiche.FP_Conges_.AncienneteSociete = ancienneteEnMois(jour);
    });
}

Geste noticeIs(Byte kind, DayNumber fin)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_TypeReaEtPaiementPreavis = kind;
        saisie.fiche.FP_DateFinTypeDePreavis = fin;
    });
}

Geste seniorityIs(DayNumber since)
{
    return edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_Societe_.DateAnciennete = since; });
}

void typesAConstant(const char* code, double value)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, code, 0);
    ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
    constantes->CT_Constante1.setValue(value);
    ASSERT_TRUE(written(SMODIFIER(constantes)));
}

// As in a company whose plan is older than these dates.
void hasNoDates(const char* code, double value)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, code, 0);
    ASSERT_TRUE(found(SCHERCHER(constantes, 1)) && deleteDetail(*constantes));
    constantes->CT_TypeCst = ConstanteValeur;
    constantes->CT_Constante1 = Operand::ofValue(value);
    ASSERT_TRUE(written(SMODIFIER(constantes)));
}

Geste staffIs(double number)
{
    return [=](const QString&) { typesAConstant("EFFECTIF", number); };
}

// He has no hours, whatever his contract says.
void isARepresentative(const QString& matricule)
{
    editEmployee(matricule, [](SaisieSalarie& saisie) { saisie.fiche.FP_ModaliteDeLActivite = 5; });
}

// Their agreement lets meals come on top of the minimum wage, and has more overtime in a year.
void worksInAHotel(const QString& matricule)
{
    const auto agreements = openFile<F_COL>();
    agreements->CO_Code = "HCR";
    agreements->CO_CodeDADSU = "1979";
    ASSERT_TRUE(written(SCREER(agreements)));
    editEmployee(matricule, [](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation2_Convention.Convention = "HCR";
    });
}

// Which counts the tenth of a part-timer's extra hours by the month
void hasAnOlderPlan(const QString&)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, QString("HC_SEMAINE"), 0);
    ASSERT_TRUE(found(SCHERCHER(constantes, 1)) && written(SDETRUIRE(constantes)));
}

void accidentsCost(const QString&)
{
    const auto sites = openFile<F_ETA>();
    ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
    sites->ET_.AT_[0].Taux = 1.1F;
    ASSERT_TRUE(written(SMODIFIER(sites)));
}

Geste accidentRateIs(Byte number)
{
    return edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_DAS_.Taux_AT = number; });
}

struct Remark {
    const char* text;
    std::vector<Geste> life;
    std::vector<Geste> wayOut;
    int monthsBefore = 0;
};

const Element amount = Element::MontantSalarial;
constexpr int absentHours = 100, overtime = 90, overtimeBeyond = 91, complementaryHours = 92;
constexpr int equivalentHours = 104;
constexpr int incomeTax = 8700, keptInPart = 435, netOfIt = 8210, shortTime = 550,
              profitShare = 557, meals = 604, wayToTheSites = 309, conditionsOfWork = 313;
constexpr int seizure = 8560, alimony = 8565, vouchers = 8650, beyondPlanning = 107;
constexpr int results = 190, bonus = 310, untakenLeave = 520, notice = 530, taxedPart = 538,
              dismissal = 8050, retirement = 535, variablePay = 305;

const Remark remarks[] = {
    {"taux d'accidents du travail n° 2 : ce bulletin a celui de « Valeurs des constantes », 1,00 %",
     {accidentsCost, accidentRateIs(2)},
     {accidentRateIs(1)}},
    {"brut est négatif", {typed(bonus, amount, -5000)}, {typed(bonus, amount, 0)}},
    {"net à payer est négatif", {typed(8500, amount, 5000)}, {typed(8500, amount, 0)}},
    {"des 1 800,00 demandés", {typed(alimony, amount, 1800)}, {typed(alimony, amount, 100)}},
    {"dépasse un dixième de son salaire net",
     {typed(8600, amount, 500)},
     {typed(8600, amount, 50)}},
    {"à partir de trois SMIC", {salaryIs(6000), typed(555, amount, 500)}, {typed(555, amount, 0)}},
    {"il gagne plus de 1,6 SMIC",
     {salaryIs(3000), typed(8070, amount, 50)},
     {typed(8070, amount, 0)}},
    {"il gagne plus de 1,6 SMIC",
     {salaryIs(2000), typed(bonus, amount, 1500), typed(8070, amount, 50)},
     {typed(bonus, amount, 900)}},
    {"va avec « CSG déductible, partage valeur »",
     {typed(profitShare, amount, 600)},
     {typed(profitShare, amount, 0)}},
    {"va avec « CSG et CRDS, somme placée » et « Versement au plan d'épargne »",
     {typed(559, amount, 600)},
     {has(profitShare), has(7150), has(7160), has(7180), has(8660)}},
    {"« Dont intéressement placé (PEE) » dépasse « Intéressement, participation »",
     {typed(profitShare, amount, 600), typed(559, amount, 900)},
     {typed(profitShare, amount, 900), has(7150), has(7160), has(7180), has(8660)}},
    {"fait 3 400,00 dans l'année",
     {typed(555, amount, 3400)},
     {typed(555, amount, 3000), typed(bonus, amount, 400)}},
    {"une participation doit le forfait social",
     {staffIs(60), typed(profitShare, amount, 600), has(7150), has(7160)},
     {has(6310)}},
    {"au-delà de 546,91 par an",
     {typed(558, amount, 600), has(7170)},
     {typed(558, amount, 500), typed(606, amount, 100)}},
    {"(230,00 h) dépassent le contingent de 220,00 h : tapez 5,00 h de repos",
     {typed(overtime, 40), typed(overtimeBeyond, 190)},
     {typed(Cumul::ReposAcquis, 5)}},
    {"dépassent le contingent de 220,00 h",
     {typed(overtime, 40), typed(overtimeBeyond, 190)},
     {worksInAHotel}},
    // eight of each week, and four with a contract of 39 hours
    {"Ses 45,00 heures supplémentaires à 25 % dépassent les 40,00",
     {typed(overtime, 45)},
     {typed(overtime, 40), typed(overtimeBeyond, 5)}},
    {"dépassent les 20,00 que cinq semaines",
     {hoursAre(169, 3000), typed(overtime, 21)},
     {typed(overtime, 20)}},
    {"Son forfait est en jours, et sa fiche a 169,00 heures",
     {hoursAre(169, 4000), hasAForfait(218)},
     {hoursAre(151.67, 4000)}},
    // for half of a year's days
    {"Un salaire de 800,00 pour 75,8", {salaryIs(800), hasAForfait(109)}, {salaryIs(911.54)}},
    {"n'a pas de date de départ : ouvrez", {fixedTermUntil(day(31))}, {leavesOn(day(31), "FIN")}},
    // It was prolonged since.
    {"Il part le 31/01/2026 à la fin de son contrat, qui va jusqu'au 28/02/2026",
     {fixedTermUntil(day(31)), leavesOn(day(31), "FIN"), fixedTermUntil(day(28, 2))},
     {leavesOn(0)}},
    {"Son contrat d'apprentissage finit le 31/01/2026",
     {modelIs(3), fixedTermUntil(day(31)), contractIs("APPRENTI")},
     {leavesOn(day(31), "FIN")}},
    // a Saturday and a Sunday
    {"planning n'a aucune heure du 10/01/2026 au 11/01/2026",
     {hireDateIs(day(10)), leavesOn(day(11), "FIN")},
     {typed(100, amount, 200)}},
    {"personne n'a tapé les siennes",
     {isPaidByTheHour(151.67, 13), hireDateIs(day(10)), leavesOn(day(11), "FIN")},
     {typed(Cumul::HeuresPeriode, 12)}},
    // a replacement whose clock sheet is missing
    {"payé à l'heure : personne n'a tapé ses heures",
     {isPaidByTheHour(151.67, 13), hireDateIs(day(12)), fixedTermUntil(day(16)),
      leavesOn(day(16), "FIN")},
     {typed(Cumul::HeuresPeriode, 35)}},
    // a Saturday
    {"Il arrive le 10/01/2026, un jour où son planning n'a aucune heure",
     {hireDateIs(day(10))},
     {hireDateIs(day(12))}},
    {"sans motif de départ",
     {fixedTermUntil(day(31)), leavesOn(day(31), "")},
     {leavesOn(day(31), "FIN")}},
    {"solde ses congés sans les payer",
     {leavesOn(day(31)), lacks(untakenLeave)},
     {has(untakenLeave)}},
    {"dépasse de 5,00 jours ses droits",
     {leavesOn(day(31)), typed(untakenLeave, Element::Nombre, 8)},
     {typed(untakenLeave, Element::Nombre, 3)}},
    {"est payé avant son départ",
     {leavesOn(day(28, 2)), typed(dismissal, amount, 1000)},
     {typed(dismissal, amount, 0)}},
    {"est payé, et il n'a pas de date de départ",
     {typed(dismissal, amount, 1000)},
     {leavesOn(day(31), "LIC")}},
    {"ne va pas avec son motif",
     {leavesOn(day(31), "DEM"), typed(dismissal, amount, 1000)},
     {leavesOn(day(31), "LIC")}},
    {"tapez-la sur « Indemnité de licenciement »",
     {seniorityIs(day(31, 5) - 365), leavesOn(day(31), "LIC")},
     {typed(dismissal, amount, 450)}},
    // He had nine years when he told that he would retire, and has ten when he does.
    {"tapez-la sur « Indemnité de départ retraite »",
     {isThereSince(day(20) - 3653),
      edited([](SaisieSalarie& saisie) { saisie.fiche.FP_DateNotificationRupture = day(5); }),
      leavesOn(day(31), "RET")},
     {typed(retirement, amount, 1250)}},
    // The month that he works to its end is the last one before it (article D1237-2).
    {"la loi donne au moins 1 550,00",
     {isThereSince(day(20) - 3653), typed(variablePay, amount, 600), leavesOn(day(31), "RET"),
      typed(retirement, amount, 1250)},
     {typed(retirement, amount, 1550)}},
    // With the 164,83 of rest that this payslip is still to pay.
    {"la loi donne au moins 1 332,42",
     {isThereSince(day(20) - 3653),
      edited([](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_SoldeRCReel = 10; }),
      leavesOn(day(31), "RET")},
     {typed(retirement, amount, 1332.42), typed(110, amount, 164.83), typed(Cumul::ReposPris, 10)}},
    // eight months at a quarter of 2 500 a year
    {"paie 400,00. Pour son salaire et son ancienneté, la loi donne au moins 416,67",
     {isThereSince(day(31, 5) - 365), leavesOn(day(31), "LIC"), typed(dismissal, amount, 400)},
     {typed(dismissal, amount, 416.67)}},
    // Unfit after an accident: twice that, and the month of a notice, which earns no leave
    {"au moins 833,33, le double de l'indemnité légale, et 2 500,00 sur « Indemnité de préavis »",
     {isThereSince(day(31, 5) - 365), leavesOn(day(31), "INA")},
     {typed(dismissal, amount, 833.33)}},
    // and of 1 352, by the hour
    {"la loi donne au moins 225,33",
     {isPaidByTheHour(104, 13), typed(Cumul::HeuresPeriode, 104), isThereSince(day(31, 5) - 365),
      leavesOn(day(31), "LIC"), typed(dismissal, amount, 200)},
     {typed(dismissal, amount, 225.33)}},
    // What is above the legal one owes the CSG, on its own line.
    {"paie 1 000,00, et la loi donne environ 416,67",
     {isThereSince(day(31, 5) - 365), leavesOn(day(31), "RUP"), typed(540, amount, 1000)},
     {has(7190), typed(7190, Element::Base, 583.33)}},
    {"tapez-la sur « Ind. rupture conventionnelle »",
     {leavesOn(day(31), "RUP")},
     {leavesOn(day(31), "ESS")}},
    {"dit que son préavis ne l'est pas",
     {leavesOn(day(31)), typed(notice, amount, 900), noticeIs(2, 0)},
     {typed(notice, amount, 0)}},
    {"jusqu'au 28/02/2026, après son départ : tapez 2 500,00 sur",
     {leavesOn(day(31)), noticeIs(1, day(28, 2)), typed(notice, amount, 0)},
     {typed(notice, amount, 2500)}},
    {"il aurait eu 2 500,00 en travaillant",
     {leavesOn(day(31)), noticeIs(1, day(28, 2)), typed(notice, amount, 2400)},
     {typed(notice, amount, 2500)}},
    {"dit payé son préavis non travaillé : tapez-le",
     {leavesOn(day(31)), noticeIs(1, 0)},
     {typed(notice, amount, 900)}},
    {"reste 10,00 heures de repos, qu'il ne prendra plus",
     {typed(Cumul::ReposAcquis, 10), leavesOn(day(31))},
     {typed(110, amount, 131.87), typed(Cumul::ReposPris, 10)}},
    // He was paid one of his days of rest.
    // They don't make a day yet.
    {"reste 4,00 heures de repos, qu'il ne prendra plus",
     {edited([](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_SoldeRCReel = 4; }),
      leavesOn(day(31))},
     {typed(110, amount, 52.75), typed(Cumul::ReposPris, 4)}},
    {"reste 3,00 heures de repos, qu'il ne prendra plus",
     {typed(Cumul::ReposAcquis, 10), has(240), typed(240, Element::Nombre, 1), leavesOn(day(31))},
     {typed(110, amount, 39.56), typed(Cumul::ReposPris, 3)}},
    {"2,00 heures de repos compensateur de plus",
     {typed(Cumul::ReposAcquis, 5), typed(Cumul::ReposPris, 7)},
     {typed(Cumul::ReposPris, 5)}},
    {"dépassent de 3 880,00 deux plafonds",
     {leavesOn(day(31), "LIC"), typed(dismissal, amount, 100000)},
     {typed(dismissal, amount, 96120), typed(taxedPart, amount, 3880)}},
    {"s'ajoutent à", {absent("0100", 12, 7), typed(absentHours, 7)}, {typed(absentHours, 0)}},
    {"dépassent de", {typed(absentHours, 200)}, {typed(absentHours, 100)}},
    // 4.92 days are five
    {"Il prend 13,00 jours de congé de plus qu'il n'en a jamais acquis",
     {typed(Cumul::CongesAcquis, 2.42), typed(Cumul::CongesPris, 18)},
     {typed(Cumul::CongesPris, 5)},
     1},
    {"son contrat n'est pas un apprentissage",
     {modelIs(3), contractIs("CDI")},
     {contractIs("APPRENTI")}},
    {"Son contrat est un apprentissage", {contractIs("APPRENTI")}, {modelIs(3)}},
    {"est négatif dans « Variables du mois »",
     {absent("0100", 12, 7), typed(absentHours, -10)},
     {typed(absentHours, 0)}},
    {"sans effet sur la paie", {lacks(400), absent("0100", 12, 7)}, {has(400)}},
    {"les heures saisies par jour donnent des heures supplémentaires",
     {works(8), typed(overtime, 5)},
     {typed(overtime, 0)}},
    {"6,00 heures au-delà de son contrat",
     {hoursAre(104, 1300), works(6), typed(complementaryHours, 0)},
     {typed(complementaryHours, 6)}},
    {"comprend 6,00 heures complémentaires",
     {isPaidByTheHour(104, 13), works(6), typed(Cumul::HeuresPeriode, 111.6)},
     {typed(Cumul::HeuresPeriode, 105.6), typed(complementaryHours, 6)}},
    // The month has 10.4 hours at 10 %, a week 2.4.
    {"3,60 dépassent le dixième de son contrat",
     {hasAnOlderPlan, hoursAre(104, 1300), works(6)},
     {typed(220, Element::Nombre, 2.4), typed(230, Element::Nombre, 3.6)}},
    {"paient 9,00 heures, et il en a 6,00 de complémentaires",
     {hoursAre(104, 1300), works(6), typed(220, Element::Nombre, 5.4)},
     {typed(230, Element::Nombre, 0.6)}},
    {"à temps plein, par un accord",
     {hoursAre(145.6, 1820), isFullTime, typed(complementaryHours, 6)},
     {typed(complementaryHours, 0), typed(beyondPlanning, Element::Nombre, 6)}},
    {"autant qu'un temps plein",
     {hoursAre(104, 1300), works(7), typed(complementaryHours, 11)},
     {hoursAre(151.67, 1895.88), typed(complementaryHours, 0)}},
    // January has 24 hours a week, and some more.
    {"dépassent le tiers de l'horaire de son contrat (104,00)",
     {hoursAre(104, 1300), typed(complementaryHours, 40)},
     {typed(complementaryHours, 35)}},
    {"font un temps plein",
     {hoursAre(138.67, 1733.38), typed(complementaryHours, 14)},
     {typed(complementaryHours, 13)}},
    {"moins que le SMIC", {salaryIs(1500)}, {salaryIs(1823.03)}},
    {"sous le SMIC du mois, 1 823,03", {salaryIs(1822.61)}, {salaryIs(1823.03)}},
    // What he sells is the pay of the hours that he works, and may be too little.
    {"moins que le SMIC", {salaryIs(1000), typed(results, amount, 800)}, {absent("0100", 12, 7)}},
    {"ajoutez 323,03 à « Prime de rendement »",
     {salaryIs(1000), typed(results, amount, 500)},
     {typed(results, amount, 823.03)}},
    // The pay of other hours is none of these, whereas his meals are.
    {"moins que le SMIC",
     {salaryIs(1700), typed(overtime, 20)},
     {typed(meals, Element::Nombre, 23)}},
    {"Un salaire de 1 800,00",
     {salaryIs(1800), typed(beyondPlanning, Element::Nombre, 4)},
     {salaryIs(1823.03)}},
    {"Un salaire de 1 750,00",
     {worksInAHotel, salaryIs(1750), typed(meals, Element::Nombre, 44)},
     {salaryIs(1823.03)}},
    {"Un salaire de 1 750,00",
     {salaryIs(1750), typed(wayToTheSites, amount, 100)},
     {salaryIs(1823.03)}},
    {"Un salaire de 1 750,00",
     {salaryIs(1750), typed(conditionsOfWork, amount, 100)},
     {salaryIs(1823.03)}},
    {"plus de dix fois le SMIC", {salaryIs(20000)}, {salaryIs(2000)}, 1},
    {"Un jour de congé y est payé", {earnedLastYear(1), leavesOn(day(31))}, {earnedLastYear(30)}},
    {"moins que le SMIC",
     {salaryIs(1500)},
     {contractIs("PRO"), isBornOn(JourDepuisDate(12, 5, 2004))}},
    {"moins que le SMIC", {salaryIs(1500)}, {isARepresentative}},
    {"moins que le SMIC", {salaryIs(1500), absent("0100", 12, 7)}, {salaryIs(1823.03)}},
    {"Un salaire de 1 500,00", {salaryIs(1500), leavesOn(day(31))}, {salaryIs(1823.03)}},
    // What other months owed is no pay for this one.
    {"Un salaire de 1 750,00",
     {salaryIs(1750), typed(110, amount, 100)},
     {salaryIs(1823.03), typed(110, amount, -60)}},
    {"Un salaire de 1 750,00", {salaryIs(1750), typed(bonus, amount, -200)}, {salaryIs(1823.03)}},
    // A month that he doesn't work whole has the wage of his contract.
    {"Un salaire de 1 700,00 pour 151,67 h",
     {hireDateIs(day(12)), salaryIs(1700)},
     {salaryIs(1823.03)}},
    {"Il n'a pas de salaire", {salaryIs(0), lacks(6200)}, {typed(100, amount, 2000)}},
    {"Un salaire horaire de 2 000,00",
     {isPaidByTheHour(151.67, 2000)},
     {isPaidByTheHour(151.67, 13)}},
    {"Son contrat est à temps plein : ses 5,00 heures",
     {typed(complementaryHours, 5)},
     {typed(complementaryHours, 0), typed(overtime, 5)}},
    {"ses 5,00 heures supplémentaires sont des heures complémentaires",
     {hoursAre(104, 1300), typed(overtime, 5)},
     {typed(complementaryHours, 5), typed(overtime, 0)}},
    {"ses 5,00 heures supplémentaires sont des heures complémentaires",
     {hoursAre(104, 1300), absent("0300", 12, 5)},
     {hoursAre(151.67, 1895.88)}},
    {"156,67 h tapées dans « Heures de la période » changent son salaire",
     {typed(Cumul::HeuresPeriode, 156.67)},
     {typed(Cumul::HeuresPeriode, 151.67), typed(overtime, 5)}},
    // 22 days of 7 hours
    {"154,00 h tapées dans « Heures de la période » changent son salaire",
     {typed(Cumul::HeuresPeriode, 154)},
     {typed(Cumul::HeuresPeriode, 151.67)}},
    {"« Heures complémentaires à 10 % » : un montant est tapé sans ses heures",
     {hoursAre(104, 1300), typed(220, amount, 55)},
     {typed(complementaryHours, 4)}},
    {"Il a travaillé 7,00 h le 1er mai",
     {lacks(307), isAway("1000", {day(1, 5), day(1, 5)}, 7)},
     {has(307)},
     4},
    {"Il a travaillé 5,00 h le 1er mai",
     {lacks(307), knowsItsHolidays, worksFromNineToFiveInTheNightOfMay},
     {has(307)},
     4},
    {"Son planning a 7,00 h le 1er mai", {worksOnHolidays}, {typed(307, Element::Nombre, 7)}, 4},
    {"Son planning a 7,00 h le 1er mai", {worksOnHolidays}, {isClosedOnTheFirstOfMay}, 4},
    {"doivent comprendre celles des jours fériés de ce mois",
     {knowsItsHolidays, isPaidByTheHour(151.67, 13), typed(Cumul::HeuresPeriode, 119)},
     {typed(Cumul::HeuresPeriode, 147)},
     4},
    {"heures tapées dans sa semaine sont 5,00 de moins que son planning (05/01/2026, ",
     {works(6)},
     {absent("0100", 5, 5)}},
    {"5,00 de moins que son planning", {works(6)}, {absent("0510", 5, 5)}},
    {"« Heures supplémentaires à 25 % » (5,00) est sans effet",
     {lacks(200), typed(overtime, 5)},
     {has(200)}},
    {"« Heures complémentaires » (4,00) est sans effet",
     {hoursAre(104, 1300), lacks(220), lacks(230), typed(complementaryHours, 4)},
     {has(220), has(230)}},
    {"s'ajoute à son salaire entier", {lacks(500), absent("0200", 5, 1)}, {has(500)}},
    // Typed as a total of the month, which has days off and weeks as planned.
    {"5,00 de moins que son planning", {works(6)}, {isAway("0510", {day(1), day(31)}, 5)}},
    // His contract begins after that week.
    {"de moins que son planning", {works(6)}, {hireDateIs(day(12))}},
    {"les heures saisies par jour donnent des heures supplémentaires",
     {works(8), typed(overtime, 5)},
     {hireDateIs(day(12))}},
    // from 18 to 20, in the first year
    {"a droit à 783,90, soit 43,00 % du SMIC",
     {contractIs("APPRENTI"), modelIs(3), isBornOn(JourDepuisDate(12, 5, 2006)), salaryIs(492.22)},
     {salaryIs(783.9)}},
    {"soit 43,00 % du SMIC",
     {contractIs("APPRENTI"), modelIs(3), isBornOn(JourDepuisDate(12, 5, 2006)), salaryIs(492.22)},
     {isBornOn(JourDepuisDate(12, 5, 2008))}},
    // since the December in which he turned 26
    {"soit 100,00 % du SMIC",
     {contractIs("APPRENTI"), modelIs(3), isBornOn(JourDepuisDate(12, 12, 1999)),
      contractStarts(JourDepuisDate(1, 9, 2025)), salaryIs(966.21)},
     {salaryIs(1823.03)}},
    {"un mandat social, et « Assurance chômage »", {contractIs("MANDATAIRE")}, {modelIs(4)}},
    {"et « Assurance chômage » manque à son bulletin",
     {contractIs("CDI"), modelIs(4)},
     {contractIs("MANDATAIRE")}},
    {"un apprenti dont la date de naissance manque",
     {contractIs("APPRENTI"), modelIs(3), isBornOn(0), salaryIs(783.9)},
     {isBornOn(JourDepuisDate(12, 5, 2006))}},
    // A quarter of his meals can't be taken off his wage.
    {"donnez-lui 9,90 de plus",
     {contractIs("APPRENTI"), modelIs(3), isBornOn(JourDepuisDate(12, 5, 2006)), salaryIs(741),
      typed(meals, Element::Nombre, 8)},
     {salaryIs(750.9)}},
    // 17 of the month's 31 days are of his second year.
    {"passe de 43,00 à 51,00 % du SMIC, le 15/01/2026",
     {contractIs("APPRENTI"), modelIs(3), isBornOn(JourDepuisDate(12, 5, 2006)),
      contractStarts(JourDepuisDate(15, 1, 2025)), salaryIs(783.9)},
     {typed(100, amount, 863.88)}},
    {"passe de 90,00 à 100,00 % du SMIC, le 20/01/2026",
     {isBornOn(JourDepuisDate(20, 1, 2008)), salaryIs(1640.73)},
     {typed(100, amount, 1711.3)}},
    {"soit 70,00 % du SMIC, le minimum à son âge",
     {contractIs("PRO"), isBornOn(JourDepuisDate(12, 5, 2004)), salaryIs(1002.67)},
     {salaryIs(1276.12)}},
    {"« Titres-restaurant » en compte 200,00, pour un mois de 31 jours",
     {typed(vouchers, Element::Nombre, 200)},
     {typed(vouchers, Element::Nombre, 20)}},
    {"Son salaire de 240,00 est payé comme celui d'un mois",
     {salaryIs(240), isPaidByTheDay},
     {isPaidByTheHour(151.67, 30), typed(Cumul::HeuresPeriode, 24)}},
    {"4,00 heures au-delà de son planning, du 06/04/2026 au 12/04/2026",
     {lacks(beyondPlanning), worksAfterEaster(8)},
     {typed(110, amount, 65.93)},
     3},
    {"moins de 35 heures), ne sont ni payées, ni supplémentaires : ajoutez 45,93 sur",
     {lacks(beyondPlanning), worksAfterEaster(8), typed(110, amount, 20)},
     {typed(110, amount, 65.93)},
     3},
    // absent on Monday, and two hours more on each of the other days
    {"7,00 heures au-delà de son planning, du 05/01/2026 au 11/01/2026",
     {lacks(beyondPlanning), works(9), isAway("0100", {day(5), day(5)}, 7), absent("1000", 5, 0),
      overtimeIsWorkedOut},
     {typed(110, amount, 115.38)}},
    // He worked on Saturday for Tuesday; or the clock knows that he is on leave.
    {"Ses congés comptent le 13/01/2026, noté à 0 h, et il a travaillé le 10/01/2026",
     {isAway("0200", {day(13), day(16)}, 4), absent("1000", 13, 0), absent("1000", 10, 7)},
     {absent("1000", 14, 0), absent("1000", 15, 0), absent("1000", 16, 0)}},
    // hired on Tuesday
    {"7,00 heures au-delà de son planning, du 05/01/2026 au 11/01/2026",
     {lacks(beyondPlanning), hireDateIs(day(6)), works(9), absent("1000", 5, 0),
      overtimeIsWorkedOut},
     {typed(110, amount, 115.38)}},
    {"dépassent de 200,00 le salaire maintenu : tapez celui-ci sur « Maintien de salaire »",
     {absent("0110", 12, 7), typed(keptInPart, amount, 200), has(netOfIt)},
     {typed(420, amount, 250)}},
    {"va avec « IJ nettes, maintien partiel »",
     {absent("0110", 12, 7), typed(keptInPart, amount, 200), typed(420, amount, 250)},
     {has(netOfIt)}},
    // eight days of illness, after a year
    {"Arrêt du 12/01/2026 sans « Maintien de salaire »",
     {isThereSince(JourDepuisDate(12, 1, 2025)), isAway("0110", {day(12), day(19)}, 42)},
     {typed(420, amount, 100)}},
    // A few hours a week give no daily allowances, and then the employer owes nothing.
    {"il n'a pas 150 heures en trois mois",
     {isThereSince(JourDepuisDate(12, 1, 2025)), hoursAre(43.33, 600),
      isAway("0110", {day(12), day(25)}, 20)},
     {hoursAre(65, 900)}},
    // The same, learnt a month later
    {"Arrêt du 12/01/2026 sans « Maintien de salaire »",
     {isThereSince(JourDepuisDate(12, 1, 2025)), isAway("0110", {day(12), day(19)}, 42)},
     {typed(420, amount, 100)},
     1},
    // Seasonal workers have no right to it.
    {"Arrêt du 12/01/2026 sans « Maintien de salaire »",
     {isThereSince(JourDepuisDate(12, 1, 2025)), isAway("0110", {day(12), day(19)}, 42)},
     {contractIs("SAISON")}},
    // Hours without dates; the plan counts the leave of the others.
    {"il acquiert 2,50 jours de congés : tapez 0",
     {typed(bonus, amount, 200), typed(absentHours, 154)},
     {isAway("0100", {day(1), day(31)}, 154), typed(absentHours, 0)}},
    // Short-time work earns leave.
    {"il acquiert 2,50 jours de congés",
     {typed(bonus, amount, 200), typed(absentHours, 154)},
     {has(shortTime), has(7130), has(7140), typed(shortTime, Element::Nombre, 154)}},
    {"il a été payé depuis le 01/01/2026", {hireDateIs(day(12))}, {hireDateIs(day(1))}, 1},
    // Somebody has begun to take those days back by hand.
    {"en dehors de son contrat",
     {hireDateIs(day(12)), typed(Cumul::CongesAcquis, 1.61)},
     {takesDaysBack(1680, 102, 1.6), typed(Cumul::PlafondSalarie, 2583.87)},
     1},
    {"relèvent encore son plafond",
     {hireDateIs(day(12)), takesDaysBack(1680, 102, 1.6)},
     {typed(Cumul::PlafondSalarie, 2583.87)},
     1},
    // with a week's absence of that month
    {"ceux que son absence n'a pas acquis : tapez 1,08",
     {hireDateIs(day(12)), isAway("0100", {day(19), day(23)}, 35), takesDaysBack(1680, 102, 1.61),
      typed(Cumul::PlafondSalarie, 1937.9)},
     {typed(Cumul::CongesAcquis, 1.08)},
     1},
    // A wedding's week, from Monday to Saturday (L3121-36)
    {"dépassent 35,00 par semaine : ôtez-en 13,00",
     {isPaidByTheHour(151.67, 13), hireDateIs(day(5)), leavesOn(day(10), "FIN"),
      typed(Cumul::HeuresPeriode, 48)},
     {typed(Cumul::HeuresPeriode, 35)}},
    // Thursday to Wednesday, and the hours of the whole month
    {"Ses 140,00 heures de la période dépassent les 84,00 que peuvent avoir ses seuls jours",
     {isPaidByTheHour(151.67, 13), leavesOn(day(7), "FIN"), typed(Cumul::HeuresPeriode, 140)},
     {typed(Cumul::HeuresPeriode, 35)}},
    {"Il a moins de 18 ans, et 5,00 heures supplémentaires",
     {isBornOn(JourDepuisDate(15, 11, 2008)), typed(overtime, 5)},
     {typed(overtime, 0)}},
    {"heures de la période dépassent",
     {isPaidByTheHour(104, 13), typed(Cumul::HeuresPeriode, 130)},
     {typed(Cumul::HeuresPeriode, 104), typed(complementaryHours, 26)}},
    {"dépassent de 20,00 son contrat, ou de 10,75",
     {isPaidByTheHour(60, 13), typed(Cumul::HeuresPeriode, 80)},
     {typed(Cumul::HeuresPeriode, 60), typed(complementaryHours, 20)}},
    {"dépassent de 20,00 son contrat, ou de 10,75",
     {isPaidByTheHour(60, 13), typed(Cumul::HeuresPeriode, 80)},
     {isIntermittent}},
    {"il précède le début de la période",
     {absent("0100", 5, 7), periodIs({day(10), day(31)})},
     {periodIs({day(1), day(31)})}},
    // 7 of January's 22 working days, and 11 of its 31 days off the ceiling
    {"Soit 795,45 de salaire pour 48,26 h, et 0,89 jours de congés",
     {hireDateIs(day(12)), typed(Cumul::CongesAcquis, 1.61)},
     {typed(100, amount, 1704.55), typed(Cumul::HeuresPeriode, 103.41),
      typed(Cumul::PlafondSalarie, 2583.87)},
     1},
    {"les 151,67 h de son contrat sont payées",
     {contractIs("SAISON"), isPaidByTheHour(151.67, 13)},
     {typed(Cumul::HeuresPeriode, 151.67)}},
    // Commissions of sales that were cancelled: no more is known than that it may be too little.
    {"SMIC (12,02) : vérifiez ses heures et son salaire",
     {salaryIs(1929), typed(results, amount, -180)},
     {typed(results, amount, 0)}},
    {"Son planning a 28,00 heures par semaine, et son contrat 35,00 (151,67 par mois) : une "
     "absence",
     {planningIs("0001")},
     {planningIs("")}},
    {"s'il devient permanent, clôturez ce mois, puis changez sa nature",
     {contractIs("CDD"), fixedTermUntil(day(31))},
     {fixedTermUntil(day(28, 2))}},
    {"s'il devient permanent, changez la nature",
     {contractIs("CDD"), fixedTermUntil(day(31))},
     {fixedTermUntil(day(31, 3))},
     1},
    // 12.02 an hour, and 25 % more for those beyond 151.67 (L3121-36)
    {"majoration de ses heures", {hoursAre(169, 2031.38)}, {hoursAre(169, 2083.45)}},
    {"a des heures d'équivalence",
     {hoursAre(186.33, 2590), drivesALorryOfARemover},
     {has(equivalentHours)}},
};

class Remarks : public ::testing::TestWithParam<Remark> {
protected:
    std::string said() { return company.remarksOfAll().toStdString(); }

    RecordedInteraction user;
    MonthCompany company;
};

TEST_P(Remarks, AreGoneOnceTheirWayOutIsTaken)
{
    const Remark& remark = GetParam();
    hired(day(1))(him);
    company.runMonths(remark.monthsBefore);
    EXPECT_EQ(said(), "");
    for (const Geste& geste : remark.life)
        geste(him);
    EXPECT_THAT(said(), HasSubstr(remark.text));
    for (const Geste& geste : remark.wayOut)
        geste(him);
    EXPECT_EQ(said(), "");
}

INSTANTIATE_TEST_SUITE_P(OfThePayslip, Remarks, ::testing::ValuesIn(remarks));

class PayslipRemarks : public MonthTest {
protected:
    std::string said() { return remarksOfAll().toStdString(); }

    // An hour more a day, in February alone. Answers his usual planning.
    QString hasAnAmendment()
    {
        const auto days = {Lundi, Mardi, Mercredi, Jeudi, Vendredi};
        const QString usual = weekOf(41, days, 4), longer = weekOf(42, days, 5);
        hired(day(1))(him);
        hoursAre(86.67, 1200)(him);
        planningIs(usual)(him);
        runMonths(1);
        hoursAre(108.33, 1500)(him);
        edited([](SaisieSalarie& saisie) { saisie.finAvenant = day(28, 2); })(him);
        planningIs(longer)(him);
        return usual;
    }
};

// Whoever clocks them all the same.
TEST_F(PayslipRemarks, AnOfficerIsOwedNoHours)
{
    for (const Geste& geste :
         {hired(day(6)), Geste(works(9)), Geste(absent("1000", 5, 0)), Geste(overtimeIsWorkedOut)})
        geste(him);
    lacks(beyondPlanning)(him);
    EXPECT_THAT(said(), HasSubstr("heures au-delà de son planning"));
    contractIs("MANDATAIRE")(him);
    modelIs(4)(him);
    EXPECT_THAT(said(), testing::Not(HasSubstr("planning")));
}

// His typed hours hold those of this month alone.
TEST_F(PayslipRemarks, AHourLearntLateOfAnHourlyPartTimerIsNamed)
{
    hired(day(1))(him);
    isPaidByTheHour(47.67, 13)(him);
    works(2.2)(him);
    typed(Cumul::HeuresPeriode, 47.67)(him);
    EXPECT_EQ(said(), "");
    runMonths(1);
    typed(Cumul::HeuresPeriode, 44)(him);
    EXPECT_EQ(said(), "");
    works(2.4)(him);
    EXPECT_THAT(said(), HasSubstr("1,00 heures au-delà de son contrat, du 05/01/2026"));
    typed(complementaryHours, 1)(him);
    EXPECT_EQ(said(), "");
    select(him);
    EXPECT_EQ(value(220, Element::Nombre), 1);
}

// Those typed for each day are paid, and a correction is followed.
TEST_F(PayslipRemarks, TheOvertimeOfAWeekNeedsNoRunOfItsOwn)
{
    hired(day(1))(him);
    for (const auto& [hoursADay, paid] : {std::pair(8, 5), {9, 10}, {7, 0}, {8, 5}}) {
        works(hoursADay)(him);
        EXPECT_EQ(remarksOfAll(), "");
        select(him);
        EXPECT_EQ(value(200, Element::Nombre) + value(210, Element::Nombre), paid) << hoursADay;
    }
}

// Each has the clauses that a day off needs in data/plan/natures.txt, also once its month is paid.
TEST_F(PayslipRemarks, AnUnpaidDayCostsTheSameWhateverItsKind)
{
    DonneesDePaie donnees;
    std::vector<std::string> kinds;
    for (const F_GHR& nature : donnees.natures()) {
        const bool isLeave = nature.NE_ImprimableBulletin;
        if (nature.NE_TypeNombre == TypeNature::Absences && !isLeave &&
            !estPayeeCommeTravail(donnees, nature) &&
            !nature.NE_BaseDeCalcul.test(OptionNature::DansLaGrille))
            kinds.push_back(nature.NE_Code.text().toStdString());
    }
    constexpr double salary = 2500;
    ASSERT_GT(kinds.size(), 1u);
    for (const std::string& kind : kinds)
        hired(day(1), std::nullopt, salary)(kind.c_str());
    for (const int jour : {12, 13}) {
        for (const std::string& kind : kinds)
            absent(kind.c_str(), jour, 7)(kind.c_str());
        calculateAll();
        std::optional<std::pair<double, double>> usual;
        for (const std::string& kind : kinds) {
            select(kind.c_str());
            const std::pair pay{cumul(Cumul::Brut), cumul(Cumul::PlafondSalarie)};
            EXPECT_LT(pay.first, salary);
            EXPECT_EQ(pay, usual.value_or(pay)) << "nature " << kind << ", January " << jour;
            usual = usual.value_or(pay);
        }
        runMonths(1);
    }
}

TEST_F(PayslipRemarks, AMonthOfReserveDutyIsUnpaidAndCountsAsWorkForHisLeave)
{
    constexpr int healthCover = 6200;
    constexpr double salary = 2500;
    hired(day(1), std::nullopt, salary)(him);
    lacks(healthCover)(him);
    isAbsent(him, "0170", {day(1), day(31)}, std::nullopt);
    EXPECT_EQ(remarksOfAll(), "");
    select(him);
    EXPECT_EQ(cumul(Cumul::Brut), 0);
    EXPECT_EQ(cumul(Cumul::CongesAcquis), 2.5);
    EXPECT_EQ(cumul(Cumul::BrutConges), salary);
}

// From Thursday to Sunday; Ascension Day is a Thursday.
TEST(AnIntermittentContract, IsOwedTheHolidaysOfItsWeeksOfWorkAlone)
{
    const auto works = [](std::initializer_list<int> days) {
        std::vector<ClockedLine> lines;
        for (const int jour : days)
            lines.push_back({day(jour, 5), 9 * 60, 16 * 60});
        return clocked(lines);
    };
    MonthCompany company;
    hired(day(1))(him);
    isIntermittent(him);
    isPaidByTheHour(60.67, 13)(him);
    knowsItsHolidays(him);
    for (int month = 0; month < 4; ++month) {
        typed(Cumul::HeuresPeriode, 56)(him);
        company.runMonths(1);
    }
    works({21, 22, 23, 24})(him);
    typed(Cumul::HeuresPeriode, 28)(him);
    EXPECT_EQ(company.remarksOfAll(), "");
    works({15, 16, 17})(him);
    typed(Cumul::HeuresPeriode, 49)(him);
    EXPECT_THAT(company.remarksOfAll().toStdString(), HasSubstr("56,00"));
    typed(Cumul::HeuresPeriode, 56)(him);
    EXPECT_EQ(company.remarksOfAll(), "");
}

// Who is paid by the hour has them typed, with the hours of that day or without. They may be taken
// off those of the open month instead.
TEST(HoursOfAPaidMonth, AreTakenBackWhenThePayslipHadPaidThem)
{
    constexpr int withheld = 400;
    for (const auto& [typedThen, typedNow, taken] :
         {std::tuple(154, 140, 7), {147, 140, 0}, {154, 133, 0}}) {
        MonthCompany company;
        hired(day(1))(him);
        isPaidByTheHour(151.67, 13)(him);
        typed(Cumul::HeuresPeriode, typedThen)(him);
        company.runMonths(1);
        typed(Cumul::HeuresPeriode, typedNow)(him);
        isAway("0100", {day(30), day(30)}, 7)(him);
        EXPECT_EQ(company.remarksOfAll(), "");
        company.select(him);
        EXPECT_NEAR(company.value(withheld, amount), 13 * taken, 0.001) << typedThen << typedNow;
    }
}

// Also where the other public holidays aren't counted.
TEST(TheFirstOfMay, IsPaidDoubleByItselfAlsoWhenItIsLearntLate)
{
    MonthCompany company;
    hired(day(1))(him);
    company.runMonths(5);
    isAway("1000", {day(1, 5), day(1, 5)}, 7)(him);
    EXPECT_EQ(company.remarksOfAll(), "");
    company.select(him);
    EXPECT_EQ(company.value(307, Element::Nombre), 7);
    company.runMonths(1);
    company.remarksOfAll();
    company.select(him);
    EXPECT_EQ(company.value(307, Element::Nombre), 0);
}

TEST_F(PayslipRemarks, TheValueSharingBonusIsNamedOnceItsExemptionHasEnded)
{
    hired(day(1))(him);
    typed(555, amount, 500)(him);
    EXPECT_EQ(said(), "");
    defineConstant("PPV_FIN", ConstanteValeur,
                   [](F_CST& fin) { fin.CT_Constante1 = Operand::ofValue(20260131); });
    EXPECT_EQ(said(), "");
    calculateAll({.jourDePaie = day(5, 2)}); // it is paid after that day
    EXPECT_THAT(said(), HasSubstr("depuis la fin de son exonération"));
}

// It changes each January; the plan knows that of 2026.
TEST(ASeizure, NeedsTheScaleOfItsYear)
{
    for (const int year : {2026, 2027}) {
        MonthCompany company(year, 1);
        company.hirePaid(him, 2000);
        typed(seizure, amount, 20)(him);
        const auto isSaid = [&] {
            return company.remarksOfAll().contains("encore le barème de l'an passé");
        };
        EXPECT_EQ(isSaid(), year == 2027);
        const auto constantes = openFile<F_CST>();
        BSEL_D_PoseCleConstante(*constantes, "SAISIE_TX", 0);
        ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
        constantes->CT_DateModification = JourDepuisDate(4, 1, year);
        ASSERT_TRUE(written(SMODIFIER(constantes)));
        EXPECT_FALSE(isSaid());
    }
}

// The parts of 373.33, 354.17, 355.83 and 352.50 of his pay, and what is left of it at a third, are
// seized at the rates of the scale.
TEST_F(PayslipRemarks, ASeizureTakesThePartOfThePayThatMayBeSeizedAndSaysIt)
{
    hired(day(1), 0, 2000)(him);
    typed(seizure, amount, 20)(him);
    EXPECT_EQ(said(), "");
    const auto paid = [this] { return totalsOf(him, Cumul::NetAPayer).Intermediaire.get(); };
    const double net = paid() + 20;
    ASSERT_GT(net, 1435.83);
    ASSERT_LT(net, 1790);
    const double part =
        ArrondiDecimales(2, 18.6665 + 35.417 + 71.166 + 88.125 + (net - 1435.83) * 0.333333);
    const std::string permitted = formatAmount(part).toStdString();
    typed(seizure, amount, 900)(him);
    EXPECT_THAT(said(), HasSubstr("retient ce mois " + permitted + " des 900,00"));
    EXPECT_NEAR(paid(), net - part, 0.001);
    typed(8100, amount, 300)(him); // a refund is no pay
    EXPECT_THAT(said(), HasSubstr("retient ce mois " + permitted + " des 900,00"));
    typed(seizure, amount, part)(him);
    EXPECT_EQ(said(), "");

    // A plan from before has no such limit.
    const auto items = openFile<F_RUB>();
    PrepareCleRubrique(*items, seizure);
    ASSERT_TRUE(found(SCHERCHER(items, 2)));
    items->RU_plafond = {};
    ASSERT_TRUE(written(SMODIFIER(items)));
    typed(seizure, amount, part + 1)(him);
    EXPECT_THAT(said(), HasSubstr("est de " + permitted));
    EXPECT_NEAR(paid(), net + 300 - part - 1, 0.001);
}

// Whoever stays will pay it back, and is told so only on a payslip that pays him.
TEST_F(PayslipRemarks, ANegativeNetThatTheLastPayslipCantTakeBackIsNamed)
{
    hired(day(1), 0, 2000)(him);
    typed(8500, amount, 4000)(him);
    runMonths(1);
    EXPECT_THAT(said(), HasSubstr("sur les prochains bulletins"));
    test::isAbsent(him, "0100", {day(1, 2), day(28, 2)}, 160);
    EXPECT_THAT(said(), Not(HasSubstr("net négatif")));
    runMonths(1);
    leavesOn(day(20, 3))(him);
    EXPECT_THAT(said(), HasSubstr("que son dernier bulletin ne retient pas"));
}

// Five months at a quarter of 2 400 a year: his payslips leave no doubt.
TEST_F(PayslipRemarks, AnAgreedIndemnityJustAboveTheLegalOneOwesTheCsgOfTheRest)
{
    constexpr int agreed = 540, csg = 7190;
    constexpr auto named = "paie 260,00, et la loi donne environ 250,00";
    hired(day(1), 0, 2400)(him);
    runMonths(4);
    leavesOn(day(31, 5), "RUP")(him);
    typed(agreed, amount, 250.5)(him);
    EXPECT_THAT(said(), Not(HasSubstr("la loi donne")));
    typed(agreed, amount, 260)(him);
    EXPECT_THAT(said(), HasSubstr(named));
    const double net = totalsOf(him, Cumul::NetAPayer).Intermediaire;
    has(csg)(him);
    EXPECT_THAT(said(), Not(HasSubstr(named)));
    EXPECT_NEAR(totalsOf(him, Cumul::NetAPayer).Intermediaire, net - 0.97, 0.001);
    typed(csg, Element::Base, 0)(him); // his collective agreement gives as much
    EXPECT_THAT(said(), Not(HasSubstr(named)));
}

// Six years and five months at 2 400, but for what each of them has.
TEST_F(PayslipRemarks, TheLegalIndemnityCountsTheNoticeAndNoUnpaidLeaveNorALaterRaise)
{
    constexpr int bonus = 300;
    constexpr auto notice = "0002", onLeave = "0003", ill = "0004", raised = "0005",
                   wasIll = "0006";
    const std::map<QString, double> due{{him, 3850},    {notice, 3950}, {onLeave, 3700},
                                        {ill, 4170.83}, {raised, 3850}, {wasIll, 4170.83}};
    for (const auto& [matricule, montant] : due)
        hired(JourDepuisDate(1, 1, 2020), 0, 2400)(matricule);
    typed(bonus, Element::Base, 200)(wasIll);
    for (int month = 1; month <= 4; ++month) {
        if (month == 3) {
            isAbsent(onLeave, "0100", {day(1, 3), day(31, 5)}, std::nullopt);
            isAbsent(wasIll, "0110", {day(9, 3), day(27, 3)}, std::nullopt);
        }
        if (month == 4)
            isAbsent(ill, "0110", {day(13, 4), day(31, 5)}, std::nullopt);
        else
            typed(bonus, amount, 200)(ill);
        runMonths(1);
    }
    for (const auto& [matricule, montant] : due)
        leavesOn(day(31, 5), "LIC")(matricule);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_TypeReaEtPaiementPreavis = Byte(Preavis::NonEffectuePaye);
        saisie.fiche.FP_DateDebutTypeDePreavis = day(1, 6);
        saisie.fiche.FP_DateFinTypeDePreavis = day(31, 7);
    })(notice);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_DateNotificationRupture = day(30, 4); })(
        raised);
    salaryIs(2600)(raised);
    said();
    for (const auto& [matricule, montant] : due) {
        select(matricule);
        ContexteEvaluation contexte(owner());
        EXPECT_EQ(indemniteDeLaLoi(contexte).montant, montant) << matricule.toStdString();
    }
}

// January was closed before anybody knew of it, or of its reason.
TEST_F(PayslipRemarks, WhatADepartureGivesIsPaidOrAskedForWheneverItIsLearnt)
{
    constexpr auto dismissed = "0002", resigned = "0003";
    constexpr auto missing = "lui donne une indemnité, que rien ne paie", undue = "ne donne pas";
    hired(JourDepuisDate(1, 1, 2020), 0, 2400)(dismissed);
    hired(day(1), 0, 2400)(resigned);
    fixedTermUntil(day(31, 3))(resigned);
    leavesOn(day(31), "ACC")(resigned);
    runMonths(1);
    leavesOn(day(23), "LIC")(dismissed);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_TypeReaEtPaiementPreavis = Byte(Preavis::NonEffectuePaye);
        saisie.fiche.FP_DateDebutTypeDePreavis = day(24);
        saisie.fiche.FP_DateFinTypeDePreavis = day(23, 3);
    })(dismissed);
    leavesOn(day(31), "DEM")(resigned);
    for (const char* matricule : {dismissed, resigned})
        furtherPayslip(true)(matricule);
    EXPECT_THAT(said(), AllOf(HasSubstr(missing), HasSubstr(undue)));
    select(dismissed);
    EXPECT_NEAR(value(Rubrique::Preavis), 2 * 2400, 0.05 * 2400); // by its days
    // Paid once.
    typed(Rubrique::Licenciement, amount, 4000)(dismissed);
    typed(610, amount, -240)(resigned);
    EXPECT_THAT(said(), AllOf(Not(HasSubstr(missing)), Not(HasSubstr(undue))));
    runMonths(1);
    EXPECT_THAT(said(), AllOf(Not(HasSubstr(missing)), Not(HasSubstr(undue))));
    select(dismissed);
    EXPECT_EQ(value(Rubrique::Preavis), 0);
}

// The salary of his last months is then higher.
TEST_F(PayslipRemarks, HoursLearntAfterAnIndemnityRaiseIt)
{
    constexpr auto missing = "tapez-y les 263,67 qui manquent",
                   raised = "Avec ce que ses derniers mois ont eu depuis";
    hired(JourDepuisDate(4, 9, 1995), 0, 2400)(him);
    runMonths(2);
    leavesOn(day(31, 3), "RET")(him);
    typed(Rubrique::DepartEnRetraite, amount, 4800)(him);
    said();
    runMonths(1);
    furtherPayslip(true)(him);
    EXPECT_THAT(said(), Not(HasSubstr(raised)));
    typed(Rubrique::HeuresSup25, Element::Nombre, 20)(him);
    EXPECT_THAT(said(), HasSubstr(missing));
    typed(Rubrique::DepartEnRetraite, amount, 263.67)(him);
    EXPECT_THAT(said(), Not(HasSubstr(raised)));
}

TEST_F(PayslipRemarks, WhoHasHisHoursBackAfterAnAmendmentHasTheirPlanningToo)
{
    const QString usual = hasAnAmendment();
    EXPECT_EQ(said(), "");
    runMonths(1);
    EXPECT_THAT(said(), HasSubstr("Son avenant a pris fin"));
    constantIs("SMIC", 14); // it rose meanwhile
    EXPECT_THAT(said(), HasSubstr("son salaire de " + formatAmount(1213.38).toStdString()));
    constantIs("SMIC", 12.02);
    hoursAre(86.67, 1200)(him);
    EXPECT_EQ(said(), "");
    select(him);
    EXPECT_EQ(fiche().FP_GHR_CodePAM.text().trimmed(), usual);
    ContexteEvaluation contexte(owner());
    const HeuresPrevues planned(contexte, {day(1, 2), day(31, 3)});
    EXPECT_EQ(planned(day(27, 2)), 5);
    EXPECT_EQ(planned(day(2, 3)), 4);
}

// Nobody has agreed on them again.
TEST_F(PayslipRemarks, WhoComesBackLeavesTheHoursOfHisAmendmentBehind)
{
    const QString usual = hasAnAmendment();
    leavesOn(day(27, 2), "FIN")(him);
    runMonths(1);
    hireDateIs(day(2, 3))(him);
    EXPECT_EQ(said(), "");
    select(him);
    EXPECT_NEAR(cumul(Cumul::HoraireContrat), 86.67, 0.005);
    EXPECT_NEAR(cumul(Cumul::SalaireMensuel), 1200, 0.005);
    EXPECT_EQ(fiche().FP_GHR_CodePAM.text().trimmed(), usual);
}

TEST_F(PayslipRemarks, APaidAdvanceIsNamedUntilAPayslipHasTakenItBack)
{
    constexpr int advances = 8500;
    hired(day(1))(him);
    giveAdvance(him, 1, 200, EtatAcompte::Verse);
    EXPECT_THAT(said(), HasSubstr("Un acompte versé n'est pas retenu"));
    DonneesDePaie donnees;
    select(him);
    SalarieEnPaie salarie(owner(), donnees);
    EXPECT_EQ(integreAcomptes(salarie, itemOf(advances), 1, day(20)).total, 200);
    EXPECT_EQ(said(), "");
    typed(advances, amount, 50)(him);
    EXPECT_THAT(said(), HasSubstr("150,00 ne sont plus retenus"));
    typed(advances, amount, 0)(him);
    EXPECT_THAT(said(), HasSubstr("n'est plus retenu"));
    typed(advances, amount, 200)(him);
    EXPECT_EQ(said(), "");
}

// It is kept whole from January on. February has 20 days from Monday to Friday.
TEST_F(PayslipRemarks, AMonthlyBonusIsNamedWhenTheSalaryIsPaidInPart)
{
    constexpr int monthlyBonus = 300, arrears = 110;
    const struct {
        const char* text;
        Geste happens;
        double back;
    } cases[] = {
        {"celui de 50,00 % du mois, et ces primes sont payées en entier : Prime mensuelle "
         "(190,00). Si elles le suivent, tapez -95,00",
         leavesOn(day(13, 2)), -95},
        {"celui de 0,00 % du mois",
         [](const QString& matricule) {
             isAbsent(matricule, "0100", {day(1, 2), day(28, 2)}, std::nullopt);
         },
         -190},
        {"",
         [](const QString& matricule) {
             isAbsent(matricule, "0100", {day(2, 2), day(2, 2)}, 2);
         },
         0},
        {"", leavesOn(day(28, 2)), 0},
    };
    int matricule = 0;
    while (matricule < int(std::size(cases))) {
        const QString his = QString::number(++matricule);
        hired(day(1))(his);
        typed(monthlyBonus, amount, 190)(his);
    }
    runMonths(1);
    EXPECT_EQ(said(), "");
    matricule = 0;
    for (const auto& c : cases) {
        const QString his = QString::number(++matricule);
        c.happens(his);
        const std::string remark = said();
        EXPECT_EQ(remark.find("ces primes") != std::string::npos, c.back != 0) << remark;
        EXPECT_THAT(remark, HasSubstr(c.text));
        typed(arrears, amount, c.back)(his);
        EXPECT_THAT(said(), Not(HasSubstr("ces primes")));
    }
    typed(arrears, amount, 0)("1");
    typed(monthlyBonus, amount, 200)("1");
    EXPECT_THAT(said(), HasSubstr("Prime mensuelle (200,00)")) << "raised, and whole";
    typed(monthlyBonus, amount, 100)("1");
    EXPECT_THAT(said(), Not(HasSubstr("ces primes"))) << "lowered by the user";
    typed(monthlyBonus, amount, 190)("1");
    // Another month's pay keeps its line.
    typed(arrears, amount, 40)("1");
    EXPECT_THAT(said(), HasSubstr("tapez -95,00 sur « Rémunération variable »"));
    typed(variablePay, amount, -95)("1");
    EXPECT_THAT(said(), Not(HasSubstr("ces primes")));
}

// A car counts by the day, a flat by a quarter for each week that began.
TEST_F(PayslipRemarks, ACarAndAFlatAreNamedForAPartOfTheMonth)
{
    constexpr int car = 600, flat = 602;
    constexpr auto asked = "d'un mois entier";
    hired(day(1))(him);
    typed(car, amount, 280)(him);
    typed(flat, amount, 400)(him);
    runMonths(1);
    EXPECT_EQ(said(), "");
    leavesOn(day(15, 2))(him);
    EXPECT_THAT(said(), AllOf(HasSubstr("voiture » est de 280,00, et il n'est là que 15 jours"),
                              HasSubstr("sera de 150,00"), HasSubstr("sera de 300,00")));
    typed(car, amount, 150)(him);
    typed(flat, amount, 300)(him);
    EXPECT_THAT(said(), Not(HasSubstr(asked)));
    hired(day(16, 2))("0002");
    EXPECT_THAT(said(), Not(HasSubstr(asked)));
    typed(car, amount, 280)("0002");
    EXPECT_THAT(said(), HasSubstr("sera de 130,00"));
}

TEST_F(PayslipRemarks, WhatWasTypedAsZeroForAnAbsenceIsNamedInTheMonthOfTheReturn)
{
    constexpr int monthlyBonus = 300, healthCover = 6200;
    constexpr auto asked = "encore à 0";
    const auto switchesOff = [](const QString& matricule) {
        typed(healthCover, amount, 0)(matricule);
        typed(healthCover, Element::MontantPatronal, 0)(matricule);
    };
    constexpr auto exempted = "0002";
    for (const char* matricule : {him, exempted}) {
        hired(day(1))(matricule);
        typed(monthlyBonus, amount, 190)(matricule);
    }
    switchesOff(exempted);
    runMonths(1);
    for (const char* matricule : {him, exempted})
        isAbsent(matricule, "0100", {day(9, 2), day(3, 4)}, std::nullopt);
    switchesOff(him);
    typed(monthlyBonus, amount, 0)(him);
    EXPECT_THAT(said(), Not(HasSubstr(asked)));
    runMonths(1);
    EXPECT_THAT(said(), Not(HasSubstr(asked)));
    runMonths(1);
    EXPECT_THAT(said(), HasSubstr("Prime mensuelle (190,00), Mutuelle (20,00). Si"));
    typed(healthCover, amount, 20)(him);
    typed(monthlyBonus, amount, 190)(him);
    EXPECT_THAT(said(), Not(HasSubstr(asked))) << "nor of who never had it";
}

TEST_F(PayslipRemarks, WhatWasTakenOffForAnAbsenceIsNamedInTheMonthOfTheReturn)
{
    constexpr int healthCover = 6200, december = 12;
    constexpr auto asked = "y manquent encore : Mutuelle (20,00). Si";
    hired(day(1))(him);
    for (const int month : {2, december}) { // the year has nothing of an absence before it
        runMonths(month == december ? december - 3 : 1);
        isAbsent(him, "0100", {day(1, month), DonneFinDeMois(day(1, month))}, std::nullopt);
        lacks(healthCover)(him);
        EXPECT_THAT(said(), Not(HasSubstr("y manquent")));
        runMonths(1);
        EXPECT_THAT(said(), HasSubstr(asked));
        enterPayslip(him, [](BulletinEnSaisie& saisie) {
            EXPECT_TRUE(saisie.addRubrique(itemOf(healthCover)));
        });
        EXPECT_THAT(said(), Not(HasSubstr("y manquent")));
    }
}

// A teacher without lessons, and employees on maternity leave and on paid leave.
TEST_F(PayslipRemarks, AMonthlyPassIsNotPaidForAMonthWithoutJourneys)
{
    constexpr int pass = 8110, yearly = 8115;
    constexpr auto absente = "0002", enConge = "0003";
    for (const char* matricule : {him, absente, enConge}) {
        hired(day(1))(matricule);
        for (const int item : {pass, yearly}) {
            has(item)(matricule);
            typed(item, amount, 45.4)(matricule);
        }
    }
    const auto paid = [&](int item) {
        std::array<double, 3> amounts{};
        for (double* each = amounts.data(); const char* matricule : {him, absente, enConge}) {
            select(matricule);
            *each++ = value(item, amount);
        }
        return amounts;
    };
    isPaidByTheHour(52, 25)(him);
    typed(Cumul::HeuresPeriode, 48)(him);
    EXPECT_EQ(said(), "");
    runMonths(1);
    typed(Cumul::HeuresPeriode, 0)(him);
    isAbsent(absente, "0130", {day(1, 2), day(28, 2)}, std::nullopt);
    isAbsent(enConge, "0200", {day(2, 2), day(26, 2)}, std::nullopt);
    said();
    EXPECT_EQ(paid(pass), (std::array{0.0, 0.0, 45.4})) << "one of them worked on Friday";
    isAbsent(enConge, "0200", {day(27, 2), day(28, 2)}, std::nullopt);
    EXPECT_EQ(QString::fromStdString(said()).count("paie 0,00 au lieu de 45,40"), 3);
    EXPECT_EQ(paid(pass), (std::array{0.0, 0.0, 0.0}));
    EXPECT_EQ(paid(yearly), (std::array{45.4, 45.4, 45.4}));
    runMonths(1);
    typed(Cumul::HeuresPeriode, 48)(him);
    isAbsent(absente, "0130", {day(1, 3), day(31, 3)}, std::nullopt);
    EXPECT_THAT(said(), Not(HasSubstr("transport"))) << "it was told when her leave began";
    EXPECT_EQ(paid(pass), (std::array{45.4, 0.0, 45.4}));
}

// Each month of an illness is told in the next one, and its end turns out to be earlier.
TEST_F(PayslipRemarks, APassGoesBackForAMonthWithoutJourneysThatIsLearntLate)
{
    constexpr int pass = 8110;
    hired(day(1))(him);
    has(pass)(him);
    typed(pass, amount, 45.4)(him);
    const auto paid = [&] {
        said();
        select(him);
        return value(pass, amount);
    };
    runMonths(2);
    EXPECT_EQ(paid(), 45.4);
    isAbsent(him, "0130", {day(2, 2), day(26, 2)}, std::nullopt);
    EXPECT_EQ(paid(), 45.4) << "he worked on Friday";
    isAbsent(him, "0130", {day(27, 2), day(28, 2)}, std::nullopt);
    EXPECT_EQ(paid(), 0);
    EXPECT_THAT(said(), HasSubstr("« Frais de transport » compte -45,40 pour un mois déjà payé"));
    runMonths(1);
    isAbsent(him, "0130", {day(1, 3), day(31, 3)}, std::nullopt);
    EXPECT_EQ(paid(), 0);
    runMonths(1);
    EXPECT_EQ(paid(), 45.4);
    isAbsent(him, "0130", {day(31, 3), day(31, 3)}, -7);
    EXPECT_EQ(paid(), 90.8);
    runMonths(1);
    EXPECT_EQ(paid(), 45.4);
}

// The same three, until somebody types 0.
TEST_F(PayslipRemarks, AnOlderPlanIsToldAPassWithoutJourneysAndAgainAtTheReturn)
{
    constexpr int pass = 8110;
    const auto items = openFile<F_RUB>();
    PrepareCleRubrique(*items, pass);
    ASSERT_TRUE(found(SCHERCHER(items, 2)));
    items->RU_plafond = {};
    ASSERT_TRUE(written(SMODIFIER(items)));
    constexpr auto unused = "« Frais de transport » lui paie 45,40";
    constexpr auto absente = "0002", enConge = "0003";
    for (const char* matricule : {him, absente, enConge}) {
        hired(day(1))(matricule);
        has(pass)(matricule);
        typed(pass, amount, 45.4)(matricule);
    }
    isPaidByTheHour(52, 25)(him);
    typed(Cumul::HeuresPeriode, 48)(him);
    EXPECT_THAT(said(), Not(HasSubstr(unused)));
    runMonths(1);
    typed(Cumul::HeuresPeriode, 0)(him);
    EXPECT_THAT(said(), HasSubstr(unused));
    typed(pass, amount, 0)(him);
    EXPECT_THAT(said(), Not(HasSubstr(unused)));
    isAbsent(absente, "0130", {day(1, 2), day(28, 2)}, std::nullopt);
    EXPECT_THAT(said(), HasSubstr(unused));
    typed(pass, amount, 0)(absente);
    isAbsent(enConge, "0200", {day(2, 2), day(26, 2)}, std::nullopt);
    EXPECT_THAT(said(), Not(HasSubstr(unused))) << "he worked on Friday";
    isAbsent(enConge, "0200", {day(27, 2), day(28, 2)}, std::nullopt);
    EXPECT_THAT(said(), HasSubstr(unused));
    typed(pass, amount, 0)(enConge);
    EXPECT_THAT(said(), Not(HasSubstr(unused)));
    runMonths(1);
    typed(Cumul::HeuresPeriode, 48)(him);
    constexpr auto back = "encore à 0, comme pendant son absence : Frais de transport (45,40)";
    EXPECT_EQ(QString::fromStdString(said()).count(back), 3);
}

TEST_F(PayslipRemarks, ACarOfAnArrivalIsNamedUntilItIsThatOfItsMonth)
{
    constexpr int car = 600;
    hired(day(13))(him);
    typed(car, amount, 250)(him);
    EXPECT_THAT(said(), HasSubstr("sera de 153,23"));
    typed(car, amount, 153.23)(him);
    EXPECT_EQ(said(), "");
    runMonths(1);
    EXPECT_THAT(said(), HasSubstr("est encore de 153,23"));
    typed(car, amount, 250)(him);
    EXPECT_EQ(said(), "");
}

TEST_F(PayslipRemarks, AFlatTypedForAWholeMonthIsThatOfWhoComesBackToo)
{
    constexpr int flat = 602;
    const auto gives = [&](double due) {
        EXPECT_EQ(said(), "");
        select(him);
        EXPECT_TRUE(calculate());
        EXPECT_NEAR(value(flat), due, 0.006);
    };
    hired(day(1))(him);
    hired(day(1))("0002");
    typed(flat, Element::Base, 92.10)(him);
    gives(92.10);
    runMonths(1);
    leavesOn(day(12, 2), "FIN")(him);
    gives(46.05);
    runMonths(2);
    hireDateIs(day(15, 4))(him);
    gives(69.08);
    runMonths(1);
    gives(92.10);
}

TEST_F(PayslipRemarks, WhatBothPayslipsOfAMonthPayMakesItsMinimumWage)
{
    const auto tooLittle = HasSubstr("SMIC");
    hired(day(1), 5, 1000)(him);
    periodIs({day(1), day(15)})(him);
    typed(results, amount, 500)(him);
    closesAloneOn(him, 0);
    typed(results, amount, 320)(him);
    EXPECT_THAT(said(), HasSubstr("ajoutez 3,03 à « Prime de rendement »"));
    typed(results, amount, 323.03)(him);
    EXPECT_THAT(said(), Not(tooLittle));
}

TEST_F(PayslipRemarks, ASecondApprenticeshipGivesNoLessThanTheFirst)
{
    hired(JourDepuisDate(1, 9, 2024))(him);
    contractIs("APPRENTI")(him);
    modelIs(3)(him);
    isBornOn(JourDepuisDate(12, 5, 2006))(him);
    contractStarts(day(1))(him);
    salaryIs(783.9)(him);
    EXPECT_THAT(said(), HasSubstr("a droit à 929,75, soit 51,00 % du SMIC"));
    salaryIs(929.75)(him);
    EXPECT_THAT(said(), Not(HasSubstr("du SMIC")));
}

TEST_F(PayslipRemarks, AFormerApprenticeIsAskedForTheStartOfHisNewContract)
{
    constexpr auto colleague = "0002";
    const auto asked = HasSubstr("Il n'est plus apprenti");
    hired(JourDepuisDate(1, 9, 2024))(him);
    hired(day(1))(colleague);
    for (const auto* matricule : {him, colleague}) {
        contractIs("APPRENTI")(matricule);
        modelIs(3)(matricule);
    }
    runMonths(1);
    EXPECT_THAT(said(), Not(asked));
    for (const auto* matricule : {him, colleague}) {
        contractIs("CDI")(matricule);
        modelIs(1)(matricule);
        EXPECT_THAT(said(), asked) << matricule;
        contractStarts(day(1, 2))(matricule);
        EXPECT_THAT(said(), Not(asked)) << matricule;
    }
}

// His contract ends on the eve of its third year.
TEST_F(PayslipRemarks, AnApprenticeshipHasNoYearAfterItsEnd)
{
    hired(day(1))(him);
    contractIs("APPRENTI")(him);
    modelIs(3)(him);
    isBornOn(JourDepuisDate(12, 5, 2003))(him);
    contractStarts(JourDepuisDate(15, 1, 2024))(him);
    salaryIs(1112.05)(him);
    EXPECT_THAT(said(), HasSubstr("passe de 61,00 à 78,00 % du SMIC"));
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Contrat_.DateFint = day(14); })(him);
    EXPECT_THAT(said(), Not(HasSubstr("SMIC")));
    runMonths(1);
    EXPECT_THAT(said(), Not(HasSubstr("SMIC")));
}

// January was closed as that of another kind of employee. What the remark asks for makes him equal
// to a colleague who was recorded well at once.
TEST_F(PayslipRemarks, AClosedMonthOfAnotherKindOfContractIsPutRight)
{
    constexpr auto colleague = "0002";
    constexpr int taxRate = 58, exemption = 2220, pensionExemption = 5350;
    for (const auto* matricule : {him, colleague}) {
        hired(day(5))(matricule);
        contractIs("APPRENTI")(matricule);
        isBornOn(JourDepuisDate(12, 5, 2003))(matricule);
        salaryIs(1250)(matricule);
        typed(taxRate, 0)(matricule);
    }
    modelIs(3)(colleague);
    runMonths(1);
    modelIs(3)(him);
    EXPECT_THAT(said(), HasSubstr("tapez dans « À déduire » -200,16 sur cette ligne, et -68,39"));
    typed(exemption, amount, -200.16)(him);
    typed(pensionExemption, amount, -68.39)(him);
    EXPECT_EQ(said(), "");
    runMonths(1);
    EXPECT_EQ(said(), "");
    for (const int total : {Cumul::NetAPayer, Cumul::NetImposable})
        EXPECT_NEAR(totalsOf(him, total).Annee, totalsOf(colleague, total).Annee, 0.001) << total;
}

TEST_F(PayslipRemarks, AnOfficerWhoWasAnEmployeeAllAlongHasHisLeaveBack)
{
    hired(day(1))(him);
    contractIs("MANDATAIRE")(him);
    modelIs(4)(him);
    runMonths(1);
    EXPECT_EQ(said(), "");
    contractIs("CDI")(him);
    modelIs(2)(him);
    EXPECT_THAT(said(), AllOf(HasSubstr("tapez 5,00 dans « Jours de congés acquis »"),
                              HasSubstr("tapez 5 000,00 dans « Base »")));
    typed(Cumul::CongesAcquis, 5)(him);
    EXPECT_EQ(said(), "");
    typed(Cumul::CongesAcquis, 2.5)(him);
    runMonths(1);
    EXPECT_EQ(said(), "") << "it was said once";
}

TEST_F(PayslipRemarks, WhatAnEmployeeWhoBecomesAnOfficerLeavesIsNamedOnce)
{
    hired(day(1))(him);
    runMonths(1);
    contractIs("MANDATAIRE")(him);
    modelIs(4)(him);
    // He was one all along: 4.25 % of his 2,500.
    EXPECT_THAT(said(), HasSubstr("demandez à l'Urssaf 106,25 d'assurance chômage"));
    contractStarts(day(1, 2))(him);
    EXPECT_THAT(said(), HasSubstr("Il lui reste 2,50 jours de congés d'un contrat de travail"));
    runMonths(1);
    EXPECT_EQ(said(), "");
}

// From 12 January to 12 March the employer withholds it: 20 days of March are left.
TEST_F(PayslipRemarks, AnOlderPlanIsToldTheTaxOnAdvancedBenefitsAfterTwoMonthsOfAStoppage)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, "PAS_IJ_2M", 0);
    ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
    constantes->CT_TypeCst = ConstanteValeur;
    constantes->CT_Constante1 = Operand::ofValue(1);
    ASSERT_TRUE(written(SMODIFIER(constantes)));
    constexpr int keptSalary = 420, benefits = 430, taxRate = 58;
    constexpr double notTaxed = 900 * 0.962 * 20 / 31;
    constexpr auto named = "l'impôt sur ses indemnités journalières n'est plus à retenir";
    hired(day(1))(him);
    const Periode months[] = {{day(12), day(31)}, {day(1, 2), day(28, 2)}, {day(1, 3), day(31, 3)}};
    for (const Periode& jours : months) {
        isAbsent(him, "0110", jours, std::nullopt);
        typed(taxRate, 5)(him);
        typed(keptSalary, amount, 1500)(him);
        typed(benefits, amount, 900)(him);
        if (jours.debut == months[2].debut)
            break;
        EXPECT_THAT(said(), Not(HasSubstr(named)));
        runMonths(1);
    }
    EXPECT_THAT(said(), HasSubstr(named));
    select(him);
    typed(incomeTax, Element::Base, value(incomeTax, Element::Base) - notTaxed)(him);
    EXPECT_THAT(said(), Not(HasSubstr(named)));
}

// The law doesn't ask for it after a birth, and asks for a part of it after an accident.
TEST_F(PayslipRemarks, ASalaryThatTheLastMonthKeptIsMissedWhileTheStoppageGoesOn)
{
    constexpr int keptSalary = 420;
    constexpr auto hurt = "0002";
    constexpr auto missed = "était payé le mois dernier pour cet arrêt";
    constexpr auto orNothing = "ou 0 sur cette ligne", orTheLaws = "Sinon, la loi";
    hired(day(1))(him);
    isAbsent(him, "0130", {day(12), day(15, 2)}, 175);
    EXPECT_THAT(said(), Not(HasSubstr(missed)));
    typed(keptSalary, amount, 1000)(him);
    hired(JourDepuisDate(1, 3, 2024))(hurt);
    isAbsent(hurt, "0120", {day(19), day(31)}, std::nullopt);
    has(keptSalary)(hurt);
    runMonths(1);
    EXPECT_THAT(said(), AllOf(HasSubstr(missed), HasSubstr(orNothing)));
    typed(keptSalary, amount, 0)(him);
    EXPECT_THAT(said(), Not(HasSubstr(missed)));
    isAbsent(hurt, "0120", {day(1, 2), day(13, 2)}, std::nullopt);
    EXPECT_THAT(said(), AllOf(HasSubstr(missed), HasSubstr(orTheLaws), Not(HasSubstr(orNothing))));
}

// What was typed for a month has no week, so no payslip settles it.
TEST_F(PayslipRemarks, HoursLearntLateAreNamedWhereTheyChangeOvertimeThatWasTyped)
{
    constexpr auto changed = "Ses heures du 05/01/2026 au 11/01/2026 ont changé";
    hired(day(1))(him);
    typed(overtime, 3)(him);
    runMonths(1);
    works(7)(him);
    EXPECT_THAT(said(), Not(HasSubstr(changed)));
    isAbsent(him, "1000", {day(7), day(7)}, 9);
    EXPECT_THAT(said(), AllOf(HasSubstr(changed), HasSubstr("2,00 h de « Heures suppl")));
    absent("0300", 7, 2)(him);
    EXPECT_THAT(said(), Not(HasSubstr(changed)));
}

// After thirty days it is two thirds of his salary, and his allowances are more.
TEST_F(PayslipRemarks, ASalaryThatTheLawKeptIsNotMissedOnceTheLawAsksForNothing)
{
    hired(JourDepuisDate(1, 3, 2024))(him);
    isAbsent(him, "0120", {day(1), day(31)}, std::nullopt);
    for (const int item : {420, 435, 8210})
        has(item)(him);
    runMonths(1);
    isAbsent(him, "0120", {day(1, 2), day(28, 2)}, std::nullopt);
    EXPECT_THAT(said(), Not(HasSubstr("était payé le mois dernier")));
}

// With what he is paid up to his departure, it makes two months of salary and bonus.
TEST_F(PayslipRemarks, ANoticeThatIsNotWorkedIsPaidAsIfItWere)
{
    hired(day(1), 0)(him);
    typed(300, Element::Base, 120)(him);
    leavesOn(day(16))(him);
    noticeIs(1, day(28, 2))(him);
    EXPECT_THAT(said(), Not(HasSubstr("préavis")));
    select(him);
    EXPECT_NEAR(value(100) + value(300) + value(notice), 2 * 2620, 0.001);
}

// The lines of his first stoppage have stayed. What the law asks for is worked out anew. A
// half-time for which nothing was kept lies between.
TEST_F(PayslipRemarks, ASalaryThatWasKeptWholeIsMissedAtTheNextStoppage)
{
    constexpr int keptSalary = 420;
    constexpr auto whole = "0001", inPart = "0002", afterAnAccident = "0003";
    constexpr auto missed = "gardait tout son salaire pour son arrêt du 12/01/2026";
    for (const char* who : {whole, inPart, afterAnAccident}) {
        hired(day(1), 5, 1860)(who);
        isAbsent(who, who == afterAnAccident ? "0120" : "0110", {day(12), day(16)}, std::nullopt);
        has(keptSalary)(who);
    }
    typed(keptSalary, amount, 300)(inPart);
    runMonths(1);
    isAbsent(whole, "0110", {day(2, 2), day(13, 2)}, 35);
    runMonths(2);
    const auto isIll = [](const char* who) {
        isAbsent(who, "0110", {day(6, 4), day(10, 4)}, std::nullopt);
    };
    isIll(inPart);
    EXPECT_THAT(said(), Not(HasSubstr(missed)));
    for (const char* who : {whole, afterAnAccident}) {
        isIll(who);
        EXPECT_THAT(said(), HasSubstr(missed));
        typed(keptSalary, amount, 0)(who);
        EXPECT_THAT(said(), Not(HasSubstr(missed)));
    }
}

// He left, came back for a Saturday, and it is learnt once the month is closed.
TEST_F(PayslipRemarks, AStayOfAWeekendIsNamedUntilAPayslipHasItsDay)
{
    hired(day(1))(him);
    leavesOn(day(14), "FIN")(him);
    runMonths(1);
    hireDateIs(day(31))(him);
    leavesOn(day(31), "FIN")(him);
    furtherPayslip(true)(him);
    EXPECT_THAT(said(), HasSubstr("Aucun bulletin ne le paie du 31/01/2026 au 31/01/2026"));
    periodIs({day(31), day(31)})(him);
    EXPECT_THAT(said(), Not(HasSubstr("Aucun bulletin")));
}

// The 31st is a Saturday, and a day of work for who has it in his planning.
TEST_F(PayslipRemarks, TheDaysBesideAContractAreThoseOfHisOwnWeek)
{
    constexpr auto clerk = "0001", baker = "0002", late = "0003";
    const Geste worksAtWeekends =
        planningIs(weekOf(41, {Mercredi, Jeudi, Vendredi, Samedi, Dimanche}, 7));
    for (const char* who : {clerk, baker})
        hired(day(1))(who);
    worksAtWeekends(baker);
    runMonths(1);
    const auto salaryOnceHeLeftOnFriday = [this](const char* who) {
        leavesOn(day(30))(who);
        furtherPayslip(true)(who);
        said();
        select(who);
        return value(100);
    };
    EXPECT_EQ(salaryOnceHeLeftOnFriday(clerk), 0);
    EXPECT_LT(salaryOnceHeLeftOnFriday(baker), 0);

    constexpr auto unpaid = "Aucun bulletin ne le paie du 31/01/2026 au 31/01/2026";
    hired(day(31))(late);
    EXPECT_THAT(said(), AllOf(HasSubstr("Il arrive le 31/01/2026, un jour où son planning"),
                              Not(HasSubstr(unpaid))));
    worksAtWeekends(late);
    EXPECT_THAT(said(), AllOf(HasSubstr(unpaid), Not(HasSubstr("Il arrive le 31/01/2026"))));
    periodIs({day(31), day(31)})(late);
    EXPECT_THAT(said(), Not(HasSubstr(unpaid)));
}

TEST_F(PayslipRemarks, TheDaysBeforeAWholeMonthAreNamedUntilTheyHaveAPayslip)
{
    constexpr auto late = "0002";
    hired(day(1))(him);
    runMonths(1);
    hired(day(23), 5, 2200)(late);
    constexpr auto named = "Aucun bulletin ne le paie du 23/01/2026 au 31/01/2026";
    EXPECT_THAT(said(), HasSubstr(named));
    periodIs({day(23), day(28, 2)})(late);
    EXPECT_THAT(said(), HasSubstr(named));
    periodIs({day(23), day(31)})(late);
    EXPECT_EQ(said(), "");
    closesAloneOn(late, 0);
    EXPECT_EQ(said(), "");
    select(late);
    EXPECT_EQ(cumul(Cumul::Brut), 2200);
}

TEST_F(PayslipRemarks, WhatIsOwedOfTheHealthCoverIsToldOnceAndTakenBackAtTheReturn)
{
    hired(day(1), 0)(him);
    runMonths(1);
    const auto isAwayIn = [&](int mois) {
        const Periode jours{day(1, mois), DonneFinDeMois(day(1, mois))};
        test::isAbsent(him, "0100", jours, 7 * 22);
        select(him);
        enterCumul(Cumul::CongesAcquis, 0);
        save();
    };
    isAwayIn(2);
    EXPECT_THAT(said(), HasSubstr("le bulletin de son retour les retiendra de lui-même"));
    runMonths(1);
    isAwayIn(3);
    EXPECT_THAT(said(), Not(HasSubstr("il doit")));
    runMonths(1);
    EXPECT_EQ(said(), "");
    select(him);
    EXPECT_GT(value(8550), 0);
}

// He has been there for years, and nobody gave the days that he had.
TEST_F(PayslipRemarks, LeaveBeyondThatOfThisCompanyAsksForTheDaysOfBefore)
{
    hired(JourDepuisDate(1, 3, 2015))(him);
    runMonths(1);
    isAbsent(him, "0200", {day(9, 2), day(14, 2)}, 6);
    EXPECT_THAT(said(), HasSubstr("donnez les jours qui lui restaient avant le premier mois"));
}

// Her hours were typed: only her leave has days too many.
TEST_F(PayslipRemarks, WhoIsPaidByTheHourHasNoSalaryToGiveBackForDaysAfterSheLeft)
{
    hired(day(1))(him);
    isPaidByTheHour(86.67, 12.5)(him);
    typed(Cumul::HeuresPeriode, 20)(him);
    runMonths(1);
    leavesOn(day(28))(him);
    furtherPayslip(true)(him);
    EXPECT_EQ(said(), "");
    select(him);
    EXPECT_EQ(value(100), 0);
    EXPECT_NEAR(cumul(Cumul::CongesAcquis), -0.24, 0.005);
}

// He didn't come back, and his resignation was learnt later. Of 28 to 30 January, the absence has
// withheld two days: one of the month's 22 is taken back.
TEST_F(PayslipRemarks, DaysAfterHeLeftHaveNoSalaryWhereHeWasAbsent)
{
    hired(day(1), 0, 2200)(him);
    isAbsent(him, "0100", {day(26), day(29)}, std::nullopt);
    runMonths(1);
    leavesOn(day(27))(him);
    furtherPayslip(true)(him);
    EXPECT_EQ(said(), "");
    select(him);
    EXPECT_EQ(value(100), -100);
    EXPECT_EQ(cumul(Cumul::HeuresPeriode), -6.89);
}

// Ill over the end of a season, he is back after it: no payslip counts the days between.
TEST_F(PayslipRemarks, SeveralSeasonsAreNamedOnlyForWhatThisOneHas)
{
    const DayNumber retour = day(9, 2);
    hired(day(1))(him);
    leavesOn(day(31), "FIN")(him);
    isAbsent(him, "0110", {day(26), day(8, 2)}, std::nullopt);
    runMonths(1);
    hireDateIs(retour)(him);
    EXPECT_EQ(said(), "");

    // He came two days later.
    runMonths(1);
    hireDateIs(addDays(retour, 2))(him);
    EXPECT_THAT(said(), HasSubstr("Payé du 09/02/2026 au 10/02/2026, en dehors de son contrat"));
}

// The days of leave that the remark gives are typed, and the first season stays settled.
TEST(ASecondSeason, ThatEndedEarlierPaysNoLeaveOfTheFirstAgain)
{
    MonthCompany company(2026, 4);
    hired(day(1, 4))(him);
    company.runMonths(2);
    leavesOn(day(30, 6), "FIN")(him);
    company.runMonths(3);
    hireDateIs(day(14, 9))(him);
    company.runMonths(1);
    leavesOn(day(31, 10), "FIN")(him);
    company.runMonths(1);
    leavesOn(day(23, 10))(him);
    furtherPayslip(true)(him);
    const auto leavePaid = [&] {
        company.remarksOfAll();
        company.select(him);
        return company.value(520, Element::Nombre);
    };
    EXPECT_EQ(leavePaid(), 0);
    typed(Cumul::CongesAcquis, -0.65)(him);
    EXPECT_EQ(leavePaid(), 0);
}

// Its first days were earned in another program, and no payslip here has them.
TEST_F(PayslipRemarks, ACorrectedSeasonThatBeganElsewherePaysNoLeaveAgain)
{
    constexpr auto leftEarlier = "0001", ill = "0002", same = "0003";
    for (const char* who : {leftEarlier, ill, same}) {
        hired(JourDepuisDate(19, 12, 2025), 5, 1994)(who);
        edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.AcquisEnCours = 1.08; })(who);
    }
    runMonths(3);
    for (const char* who : {leftEarlier, ill, same})
        leavesOn(day(15, 4), "FIN")(who);
    runMonths(1);
    leavesOn(day(13, 4), "FIN")(leftEarlier);
    for (const char* who : {leftEarlier, ill, same})
        furtherPayslip(true)(who);
    isAbsent(ill, "0110", {day(9, 4), day(12, 4)}, std::nullopt);
    typed(Cumul::CongesAcquis, -0.17)(leftEarlier);
    said();
    for (const char* who : {leftEarlier, ill, same}) {
        select(who);
        EXPECT_EQ(value(520, Element::Nombre), 0) << who;
    }
}

// The end of the month cuts his leave, and its last days there are given back with the next
// payslip.
TEST_F(PayslipRemarks, DaysOfLeaveGivenBackDontJoinThoseThatFollowThem)
{
    hired(JourDepuisDate(1, 1, 2020))(him);
    isAbsent(him, "0200", {day(26), day(7, 2)}, std::nullopt);
    runMonths(1);
    const auto taken = [&] {
        EXPECT_THAT(said(), Not(HasSubstr("ont des jours communs")));
        select(him);
        return cumul(Cumul::CongesPris);
    };
    const double before = taken();
    isAbsent(him, "0200", {day(30), day(31)}, -2);
    EXPECT_EQ(taken(), before - 2);
}

// Nothing will take it back from somebody who has left with his last payslip.
TEST_F(PayslipRemarks, AnIllnessLearntAfterTheLastPayslipIsNamed)
{
    hired(day(1))(him);
    leavesOn(day(31), "FIN")(him);
    runMonths(1);
    onTime(him, [](ContexteEvaluation& contexte) {
        F_GHRSAL arret;
        arret.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
        giveNatureTo(arret, *contexte.donnees->nature("0110"));
        arret.EV_PeriodeDebut = day(26);
        arret.EV_PeriodeFin = day(31);
        arret.CT_Nombre = Operand::ofValue(35, Operand::Entered);
        EXPECT_THAT(
            textesDesDoutes(doutesSurLesAbsences(contexte, {&arret, 1})).join(' ').toStdString(),
            HasSubstr("son dernier bulletin est clôturé, et aucun ne la compte"));
        return true;
    });
}

// Leave takes the Saturday too, and gives it back.
TEST_F(PayslipRemarks, AllDaysOfAPaidLeaveThatHeWasIllAreNamedUntilTheyAreGivenBack)
{
    const Periode week{day(12), day(17)};
    hired(day(1))(him);
    isAbsent(him, "0200", week, 6);
    runMonths(1);
    isAbsent(him, "0110", week, 35);
    EXPECT_THAT(said(), HasSubstr("du 12/01/2026 au 17/01/2026"));
    isAbsent(him, "0200", week, -6);
    EXPECT_THAT(said(), testing::Not(HasSubstr("jours communs")));
}

double givenBackOn(DayNumber jour)
{
    double days = 0;
    onTime(him, [&](ContexteEvaluation& contexte) {
        for (const F_GHRSAL& e : evenementsDeLaPeriode(
                 contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, {jour, jour}))
            days -= valeurEvenement(e);
        return true;
    });
    return days;
}

// Of a Friday it takes the Saturday too, which the payslip gives back by itself if he has left.
TEST_F(PayslipRemarks, LeaveCountedAfterADepartureIsNamedUntilItIsGivenBack)
{
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    const Periode friday{day(30), day(30)};
    const auto named = HasSubstr("du 30/01/2026 au 30/01/2026 compte 1,00 jour après son départ");
    hired(day(1))(him);
    isAbsent(him, "0200", friday, std::nullopt);
    runMonths(1);
    EXPECT_THAT(said(), Not(named));
    leavesOn(day(30))(him);
    furtherPayslip(true)(him);
    EXPECT_THAT(said(), Not(named));
    EXPECT_EQ(givenBackOn(day(31)), 1);
    isAbsent(him, "0200", {day(31), day(31)}, -1); // who types it too doesn't give two
    EXPECT_THAT(said(), AllOf(Not(named), Not(HasSubstr("rien n'est retenu"))));
    EXPECT_EQ(givenBackOn(day(31)), 1);
    leavesOn(day(28))(him); // before all of it
    EXPECT_THAT(said(), named);
    isAbsent(him, "0200", friday, -1);
    EXPECT_THAT(said(), Not(named));
}

TEST_F(PayslipRemarks, TheSaturdayOfADepartureThatIsTakenBackIsOfHisLeaveAgain)
{
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    hired(day(1))(him);
    isAbsent(him, "0200", {day(30), day(30)}, std::nullopt);
    runMonths(1);
    leavesOn(day(30))(him);
    furtherPayslip(true)(him);
    runMonths(1);
    EXPECT_EQ(givenBackOn(day(31)), 1);
    select(him);
    EXPECT_EQ(fiche().FP_EtatPaieComplementaire, EtatComplementaire::Aucun);
    leavesOn(0)(him);
    said();
    said();
    EXPECT_EQ(givenBackOn(day(31)), 0);
}

// He had resigned on a Friday, and was entered as absent from the Monday on: the weekend between
// paid him nothing, and with his leave he leaves the payroll.
TEST_F(PayslipRemarks, WhoWasAwaySinceADepartureThatIsLearntLateLeavesThePayroll)
{
    hired(day(1))(him);
    isAbsent(him, "0100", {day(12), day(31)}, std::nullopt);
    runMonths(1);
    leavesOn(day(9))(him);
    furtherPayslip(true)(him);
    EXPECT_THAT(said(), Not(HasSubstr("en dehors de son contrat")));
    runMonths(1);
    select(him);
    EXPECT_EQ(fiche().FP_EtatPaieComplementaire, EtatComplementaire::Aucun);
}

// Two days for 6 of the winter, whether he takes them at once or not, and until he gives them back.
TEST_F(PayslipRemarks, TheWinterGivesItsDaysOfLeaveOnce)
{
    const auto left = [this] {
        runMonths(1);
        select(him);
        return fiche().FP_Conges_.ResteAPrendre.get();
    };
    const auto named = HasSubstr("congé principal");
    hired(JourDepuisDate(1, 1, 2020))(him);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.ResteAPrendre = 25; })(him);
    typed(Cumul::CongesPris, 4)(him);
    EXPECT_THAT(said(), HasSubstr("il a 1 jour"));
    EXPECT_EQ(left(), 25 - 4 + 1);
    typed(Cumul::CongesPris, 2)(him);
    EXPECT_THAT(said(), HasSubstr("il a 1 jour"));
    closesAloneOn(him, day(14, 2));
    typed(Cumul::CongesPris, 3)(him);
    EXPECT_THAT(said(), Not(named));
    EXPECT_EQ(left(), 25 - 9 + 2);
    typed(Cumul::CongesPris, -5)(him);
    EXPECT_THAT(said(), HasSubstr("supplément qu'il avait reçu, 1 jour : il est repris"));
    EXPECT_EQ(left(), 25 - 4 + 1);
    typed(Cumul::CongesPris, 2)(him);
    typed(Cumul::CongesSupplementaires, 0)(him);
    EXPECT_THAT(said(), Not(named));
    EXPECT_EQ(left(), 25 - 6 + 1);
}

// Leave is of the winter by its own days, whichever payslip learns it.
TEST_F(PayslipRemarks, TheWinterHasTheLeaveThatIsLearntLate)
{
    const Periode aprilWeek{day(13, 4), day(18, 4)}, octoberWeek{day(26, 10), day(31, 10)},
        novemberWeek{day(2, 11), day(7, 11)};
    const auto given = HasSubstr("il a 2 jour");
    hired(JourDepuisDate(1, 1, 2020))(him);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.ResteAPrendre = 30; })(him);
    runMonths(4);
    isAway("0200", {day(18, 5), day(23, 5)}, 6)(him);
    EXPECT_THAT(said(), Not(given));
    isAway("0200", aprilWeek, 6)(him);
    EXPECT_THAT(said(), given);
    runMonths(6);
    isAway("0200", octoberWeek, 6)(him);
    EXPECT_THAT(said(), Not(HasSubstr("congé principal")));
    isAway("0200", novemberWeek, 6)(him);
    EXPECT_THAT(said(), given);
    isAway("0200", octoberWeek, -6)(him); // the same week, put off
    EXPECT_THAT(said(), given);
}

// From Thursday to the eve of the next one, three of them in November.
TEST_F(PayslipRemarks, TheWinterHasTheDaysOffOfALeaveThatIsLearntLate)
{
    hired(JourDepuisDate(1, 1, 2020))(him);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.ResteAPrendre = 30; })(him);
    planningIs(weekOf(7, {Jeudi, Vendredi, Samedi, Dimanche}, 8.75))(him);
    runMonths(10);
    isAbsent(him, "0200", {day(26, 10), day(1, 11)}, std::nullopt);
    EXPECT_THAT(said(), HasSubstr("il a 1 jour"));
}

// They are in the price of what is left, and his balance ends at 0.
TEST_F(PayslipRemarks, TheDaysOfTheWinterArePaidToALeaver)
{
    constexpr auto number = Element::Nombre;
    hired(JourDepuisDate(1, 1, 2020))(him);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Conges_.ResteAPrendre = 25;
        saisie.fiche.FP_Conges_.AcquisEnCours = 17.5;
    })(him);
    typed(Cumul::CongesPris, 12)(him);
    leavesOn(day(31))(him);
    EXPECT_THAT(said(), HasSubstr("il a 2 jour"));
    select(him);
    EXPECT_EQ(value(untakenLeave, number), 25 + 20 - 12 + 2);
    runMonths(1);
    select(him);
    EXPECT_EQ(fiche().FP_Conges_.ResteAPrendre + fiche().FP_Conges_.AcquisEnCours, 0);

    // He was back at work instead.
    furtherPayslip(true)(him);
    typed(Cumul::CongesPris, -8)(him);
    said();
    select(him);
    EXPECT_EQ(value(untakenLeave, number), 8 - 1);
}

// Its clerk gives them, or not.
TEST_F(PayslipRemarks, AnOlderPlanIsToldTheDaysOfTheWinter)
{
    const auto constants = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constants, "CP_HIVER", 0);
    ASSERT_TRUE(found(SCHERCHER(constants, 1)) && written(SDETRUIRE(constants)));
    constexpr auto asked = "donnez-lui 2 jours de plus";
    hired(JourDepuisDate(1, 1, 2020))(him);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.ResteAPrendre = 25; })(him);
    typed(Cumul::CongesPris, 6)(him);
    EXPECT_THAT(said(), HasSubstr(asked));
    typed(Cumul::CongesSupplementaires, 2)(him);
    EXPECT_THAT(said(), Not(HasSubstr(asked)));
}

// Eight months of four weeks earn a day more than the calendar does (article L3141-4), on a later
// payslip too.
TEST_F(PayslipRemarks, ABonusAfterADepartureTakesNoLeaveBack)
{
    hired(JourDepuisDate(1, 1, 2020))(him);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.AcquisEnCours = 17.5; })(him);
    leavesOn(day(16))(him);
    runMonths(1);
    furtherPayslip(true)(him);
    typed(bonus, amount, 300)(him);
    EXPECT_THAT(said(), Not(HasSubstr("congés qu'il n'a pas acquis")));
    runMonths(1);
    constexpr auto paysNothing = "Son bulletin complémentaire ne paie rien";
    EXPECT_THAT(said(), HasSubstr(paysNothing));
    // He has paid back a net below 0.
    typed(8550, amount, 167.71)(him);
    typed(8500, amount, -167.71)(him);
    EXPECT_THAT(said(), Not(HasSubstr(paysNothing)));
    typed(8550, amount, 0)(him);
    typed(8500, amount, 0)(him);
    furtherPayslip(false)(him);
    EXPECT_EQ(said(), "");
}

// What two months of notice would have paid: it is no pay for them (article L1226-14).
TEST_F(PayslipRemarks, WhoIsUnfitAfterAnAccidentHasANoticeWithoutItsLeave)
{
    constexpr int notice = 530, leaveOfTheNotice = 525;
    hired(JourDepuisDate(1, 1, 2020))(him);
    for (const bool accident : {true, false}) {
        leavesOn(day(31), accident ? "INA" : "LIC")(him);
        if (!accident)
            typed(notice, amount, 5000)(him);
        calculateAll();
        select(him);
        EXPECT_EQ(value(notice), 5000);
        EXPECT_EQ(value(leaveOfTheNotice), accident ? 0 : 500);
    }
}

// One that a late departure asked for pays his leave, and no other follows; nor does any follow an
// empty one. Two others were paid for days after theirs, which nobody has taken back yet from one.
TEST_F(PayslipRemarks, AFurtherPayslipThatSettlesADepartureIsTheLast)
{
    constexpr auto her = "0002";
    const auto isExpected = [this](const char* matricule) {
        select(matricule);
        return fiche().FP_EtatPaieComplementaire != EtatComplementaire::Aucun;
    };
    for (const char* matricule : {him, her}) {
        hired(JourDepuisDate(1, 1, 2020))(matricule);
        edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.AcquisEnCours = 17.5; })(
            matricule);
    }
    runMonths(1);
    for (const auto& [matricule, left] : {std::pair(him, day(31)), {her, day(16)}}) {
        leavesOn(left)(matricule);
        furtherPayslip(true)(matricule);
    }
    runMonths(1);
    EXPECT_FALSE(isExpected(him));
    EXPECT_FALSE(isExpected(her));
    furtherPayslip(true)(him);
    typed(bonus, amount, 300)(him);
    runMonths(1);
    EXPECT_TRUE(isExpected(him));
    runMonths(1);
    EXPECT_FALSE(isExpected(him));
}

// A day of absence is learnt late: what he owes is said at once, and no empty payslip follows. One
// that books what he pays back may be asked for.
TEST_F(PayslipRemarks, AFurtherPayslipThatLeavesADebtIsTheLastToo)
{
    constexpr int takenBack = 8550, advance = 8500;
    hired(day(1), 0, 2200)(him);
    leavesOn(day(28))(him);
    runMonths(1);
    isAbsent(him, "0100", {day(27), day(27)}, std::nullopt);
    furtherPayslip(true)(him);
    EXPECT_THAT(said(), HasSubstr("convenez avec lui du remboursement"));
    EXPECT_THAT(said(), Not(HasSubstr("Le net à payer est négatif")));
    select(him);
    const double owed = -cumul(Cumul::NetAPayer);
    EXPECT_GT(owed, 0);
    runMonths(1);
    select(him);
    EXPECT_EQ(fiche().FP_EtatPaieComplementaire, EtatComplementaire::Aucun);
    furtherPayslip(true)(him);
    EXPECT_THAT(said(), HasSubstr("convenez avec lui du remboursement"));
    typed(takenBack, amount, owed)(him);
    typed(advance, amount, -owed)(him);
    EXPECT_EQ(said(), "");
}

TEST_F(PayslipRemarks, WhoHasNoModelHasNoPayslip)
{
    hire(him);
    EXPECT_THAT(said(), HasSubstr("n'a aucune rubrique"));
    modelIs(1)(him);
    hoursAre(151.67, 2500)(him);
    edited([](SaisieSalarie& saisie) {
        *saisie.valeurs.operande(Cumul::PeriodesPayees) = Operand::ofValue(1, Operand::Entered);
    })(him);
    EXPECT_EQ(said(), "");
}

// One thing after the other, as each depends on those before. The default scale gives its own back
// to nobody, and has withheld nothing from the third.
TEST_F(PayslipRemarks, DaysThatAreTakenBackGiveTheirTaxBack)
{
    constexpr auto her = "0002", poorer = "0003";
    hired(day(1))(him);
    hired(day(1), std::nullopt)(her);
    hired(day(1), std::nullopt, 1000)(poorer);
    calculateAll();
    select(her);
    const double withheld = value(incomeTax);
    runMonths(1);
    for (const char* matricule : {him, her, poorer}) {
        leavesOn(day(15))(matricule);
        furtherPayslip(true)(matricule);
    }
    const QString remarks = QString::fromStdString(said());
    EXPECT_EQ(remarks.count("Ces jours en trop ont payé un impôt"), 1) << remarks.toStdString();
    EXPECT_TRUE(remarks.contains(" tapez " + formatAmount(ArrondiDecimales(2, -0.45 * withheld))))
        << withheld << '\n'
        << remarks.toStdString();
    select(him);
    EXPECT_LT(value(incomeTax), -40);
    typed(incomeTax, amount, -20)(her);
    EXPECT_THAT(said(), Not(HasSubstr("Ces jours en trop")));
}

// As an import may store it.
TEST_F(PayslipRemarks, AnEventThatEndsAfterThePeriodWaitsForTheNextPayslip)
{
    hired(day(1))(him);
    select(him);
    addEvent("0300", {day(29), day(3, 2)}, 2, [](F_GHRSAL& e) { e.EV_DateValidite = day(31); });
    EXPECT_THAT(said(), HasSubstr("il finit après la période de paie"));
    eventIsValidOn(day(3, 2))(him);
    EXPECT_EQ(said(), "");
}

// 8 hours in each whole week: the 29th is the end of July, 12 beyond 220.
TEST_F(PayslipRemarks, TheOvertimeOfAContractUsesUpTheQuotaOfTheYear)
{
    hired(day(1))(him);
    hoursAre(186.33, 2590)(him);
    runMonths(6);
    EXPECT_THAT(said(), AllOf(HasSubstr("(232,00 h)"), HasSubstr("6,00 h de repos")));
}

TEST_F(PayslipRemarks, HoursPaidAfterADepartureHadTheMinimumWageOfThen)
{
    hired(day(1))(him);
    isPaidByTheHour(151.67, 12.02)(him);
    typed(Cumul::HeuresPeriode, 151.67)(him);
    leavesOn(day(31))(him);
    runMonths(1);
    constantIs("SMIC", 12.31);
    furtherPayslip(true)(him);
    typed(Cumul::HeuresPeriode, 3)(him);
    EXPECT_THAT(said(), Not(HasSubstr("moins que le SMIC")));
}

// As its own record has it, with no dates.
void adds(const char* code, double value, DayNumber jour)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, code, 0);
    ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
    const double before = constantes->CT_Constante1.value();
    constantes->CT_Constante1.setValue(before + value);
    constantes->CT_DateModification = jour;
    ASSERT_TRUE(written(SMODIFIER(constantes)));
}

const auto atFormerRates = HasSubstr("aux taux d'aujourd'hui");

// Whoever is hired in December, and is known in January. Older companies have no dates for the
// ceiling.
TEST_F(PayslipRemarks, AMonthOfLastYearIsPaidAtItsOwnRates)
{
    constexpr auto late = "0002";
    hasNoDates("PLAFOND", 4005);
    hired(day(1))(him);
    runMonths(12);
    hired(day(1, 12))(late);
    periodIs({day(1, 12), day(31, 12)})(late);
    EXPECT_THAT(said(), Not(atFormerRates));
    for (const char* code : {"PLAFOND", "SMIC_REDUC", "TP_VIEIL_D"}) {
        adds(code, 0.1, JourDepuisDate(4, 1, 2027));
        EXPECT_THAT(said(), AllOf(atFormerRates, HasSubstr(code)));
        adds(code, -0.1, JourDepuisDate(5, 1, 2027));
        EXPECT_THAT(said(), Not(atFormerRates));
    }
}

// A new company types what it needs when it first pays, often once that month is over.
TEST_F(PayslipRemarks, TheFirstMonthHadTheRatesThatWereTypedBeforeItsClosing)
{
    constexpr auto late = "0002";
    const DayNumber today = DonneDateDuJour();
    hired(day(1))(him);
    adds("TX_NUIT", 10, today);
    runMonths(1);
    hired(day(25))(late);
    leavesOn(day(28))(late);
    furtherPayslip(true)(late);
    periodIs({day(25), day(28)})(late);
    EXPECT_THAT(said(), Not(atFormerRates));
    adds("TX_NUIT", 5, addDays(today, 1));
    EXPECT_THAT(said(), AllOf(atFormerRates, HasSubstr("TX_NUIT")));
}

// --- Those of the company

class CompanyRemarks : public MonthTest {
protected:
    CompanyRemarks() { hired(day(1))(him); }

    QString declarations() { return declarationsDepassees(calculateAll().cotisationsChangees); }

    // As the funds' screen notes it.
    void declare(int trimestre, int mois, DayNumber jusquAu)
    {
        const auto declarations = openFile<F_DUCS1>();
        *declarations = {};
        declarations->D1_Annee = 26;
        declarations->D1_Trimestre = Byte(trimestre);
        declarations->D1_Mois = Byte(mois);
        declarations->D1_BulletinsJusquAu = jusquAu;
        ASSERT_TRUE(written(SCREER(declarations)));
    }
};

// A quarter that was declared in January says nothing of February.
TEST_F(CompanyRemarks, ADeclarationIsPassedOnlyByPayslipsThatItCounted)
{
    EXPECT_EQ(declarations(), "");
    declare(1, 0, day(31));
    EXPECT_EQ(declarations(), "") << "the same again";
    typed(bonus, amount, 100)(him);
    EXPECT_THAT(declarations().toStdString(), HasSubstr("comptent déjà la paie du 31/01/2026"));
    EXPECT_EQ(declarations(), "");
    runMonths(1);
    for (int pass = 0; pass < 2; ++pass) {
        EXPECT_EQ(declarations(), "");
        typed(bonus, amount, 50)(him);
    }
}

TEST_F(CompanyRemarks, TheFirstMonthNeedsWhatThePlanCannotKnow)
{
    const auto said = [] {
        DonneesDePaie donnees;
        return etapesOubliees(donnees, 1).toStdString();
    };
    const auto isActive = [](const char* activite, bool exempte) {
        const auto sites = openFile<F_ETA>();
        ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
        sites->ET_Adr.CodePostal = exempte ? "" : "49000";
        sites->ET_CodeNAF2008 = activite;
        sites->ET_TaxeSurSalaire = exempte;
        ASSERT_TRUE(written(SMODIFIER(sites)));
    };
    const auto mutuelle = HasSubstr("la mutuelle"), mobilite = HasSubstr("versement mobilité"),
               taxe = HasSubstr("taxe sur les salaires"), adresse = HasSubstr("code postal"),
               repas = HasSubstr("prix d'un repas");
    isActive("4771Z", true);
    EXPECT_THAT(said(), AllOf(mutuelle, adresse, Not(mobilite), Not(taxe), Not(repas)));
    constexpr int health = 6200;
    changeItem(health, [](F_RUB& rubrique) { rubrique.RU_activite = 0; });
    EXPECT_THAT(said(), Not(mutuelle));
    changeItem(health, [](F_RUB& rubrique) { rubrique.RU_activite = 1; });
    isActive("5610A", true);
    EXPECT_THAT(said(), repas);
    typesAConstant("PRIX_REPAS", 4.25);
    EXPECT_THAT(said(), Not(repas));
    typesAConstant("EFFECTIF", 12);
    EXPECT_THAT(said(), AllOf(Not(mutuelle), mobilite));
    for (const float townsRate : {2.F, 0.F}) {
        const auto sites = openFile<F_ETA>();
        ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
        sites->ET_VersementMobilite = townsRate;
        ASSERT_TRUE(written(SMODIFIER(sites)));
        EXPECT_EQ(said().find("versement mobilité") != std::string::npos, townsRate == 0);
    }
    typesAConstant("TP_MOBILIT", 2);
    EXPECT_THAT(said(), Not(mobilite));

    isActive("8621Z", true);
    EXPECT_THAT(said(), taxe);
    isActive("8621Z", false);
    EXPECT_THAT(said(), AllOf(Not(taxe), Not(adresse)));
}

// A liberal practice and an association owe none, unless they pay corporation tax.
TEST_F(CompanyRemarks, TheApprenticeshipTaxIsAskedAboutWhereItMayNotBeOwed)
{
    const struct {
        const char *forme, *activite;
        bool counted, asked;
    } companies[] = {{"", "4771Z", true, false},
                     {"", "8621Z", true, true},
                     {"", "8621Z", false, false},
                     {"S.E.L.A.R.L.", "8621Z", true, false},
                     {"Société d'exercice libéral", "6910Z", true, false},
                     {"Société civile professionnelle", "6910Z", true, true},
                     {"Profession libérale", "7111Z", true, true},
                     {"Association loi 1901", "9312Z", true, true},
                     {"ASSO", "9312Z", true, true}};
    for (const auto& [forme, activite, counted, asked] : companies) {
        const auto sites = openFile<F_ETA>();
        ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
        sites->ET_CodeNAF2008 = activite;
        sites->ET_AssujTaxeProf = counted;
        ASSERT_TRUE(written(SMODIFIER(sites)));
        SocieteCourante->DonnePSC().FixeFormeJuridique(forme);
        DonneesDePaie donnees;
        EXPECT_EQ(etapesOubliees(donnees, 1).contains("taxe d'apprentissage"), asked)
            << forme << activite;
    }
}

// One calculation is enough, whichever payslips it is for.
TEST_F(CompanyRemarks, WithAnApprenticeTheTaxIsOwedAboveSixMinimumWages)
{
    constexpr auto apprentice = "0002", other = "0003";
    constexpr double low = 3000, high = 9000;
    const auto tax = [this](const char* matricule) {
        select(matricule);
        return value(4310, Element::MontantPatronal);
    };
    const auto computes = [](const char* matricule) {
        enterPayslip(matricule, [](BulletinEnSaisie& b) { EXPECT_TRUE(b.compute()); });
    };
    hired(day(1), 5, low)(other);
    salaryIs(low)(him);
    EXPECT_EQ(calculateAll().taxe, "");
    EXPECT_EQ(tax(him), 20.4) << "there is no apprentice";
    for (const Geste& gesture :
         {hired(day(1)), modelIs(3), contractIs("APPRENTI"), salaryIs(783.9)})
        gesture(apprentice);

    // Whoever is closed before the others are calculated owes what the month will.
    computes(him);
    EXPECT_EQ(tax(him), 0);
    EXPECT_EQ(tax(other), 20.4);
    const BilanCalcul bilan = calculateAll();
    EXPECT_EQ(bilan.calcules, 3);
    EXPECT_EQ(bilan.taxe, "");
    for (const auto* matricule : {him, apprentice, other})
        EXPECT_EQ(tax(matricule), 0) << matricule;

    for (int month = 1; month <= 2; ++month) {
        typed(bonus, amount, high)(other);
        EXPECT_EQ(calculateAll().taxe, "");
        EXPECT_EQ(tax(him), 20.4);
        EXPECT_EQ(tax(other), 81.6);
        EXPECT_EQ(tax(apprentice), 0);
        runMonths(1);
        EXPECT_EQ(calculateAll().taxe, "");
        EXPECT_EQ(tax(him) + tax(other), 0);
    }
}

TEST_F(CompanyRemarks, ANewYearNeedsItsCeilingAndItsMinimumWage)
{
    const auto said = [] {
        DonneesDePaie donnees;
        return valeursDeLAnPasse(donnees).toStdString();
    };
    const auto isDated = [](const char* code, Day F_CST::*date, DayNumber jour) {
        const auto constantes = openFile<F_CST>();
        BSEL_D_PoseCleConstante(*constantes, code, 0);
        ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
        (*constantes).*date = jour;
        ASSERT_TRUE(written(SMODIFIER(constantes)));
    };
    const auto changedOn = [&](const char* code, DayNumber jour) {
        isDated(code, &F_CST::CT_DateModification, jour);
    };
    hired(day(1), std::nullopt)("0002"); // he has the default scale of income tax
    hasNoDates("PLAFOND", 4005);
    hasNoDates("SMIC", 12.02);
    for (const char* code : {"PLAFOND", "SMIC"})
        changedOn(code, day(5));
    runMonths(11);
    EXPECT_EQ(said(), "");
    runMonths(1);
    EXPECT_THAT(said(), AllOf(HasSubstr("Plafond"), HasSubstr("Barème par défaut")));
    // The scale of income tax stays until the finance law changes it.
    isDated("PAS_BAREME", &F_CST::CT_DateDeDebutDApplication, JourDepuisDate(1, 1, 2027));
    changedOn("PLAFOND", day(20, 12));
    EXPECT_THAT(said(), AllOf(HasSubstr("SMIC"), Not(HasSubstr("Plafond"))));
    changedOn("SMIC", JourDepuisDate(4, 1, 2027));
    EXPECT_EQ(said(), "");

    const auto sites = openFile<F_ETA>();
    ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
    sites->ET_TaxeSurSalaire = 0; // it owes the tax on wages
    ASSERT_TRUE(written(SMODIFIER(sites)));
    EXPECT_THAT(said(), AllOf(HasSubstr("premier seuil"), HasSubstr("second seuil")));
    for (const char* code : {"TXS_SEUIL1", "TXS_SEUIL2"})
        constantIs(code, 10000);
    EXPECT_EQ(said(), "");
}

// Every other week of the year has 22 hours; next year has only the usual one, of 48.
// Nobody typed the one that the plan brings.
TEST_F(CompanyRemarks, TheFirstHeadcountIsAskedAboutNoMore)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, "EFFECTIF", 0);
    ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
    F_CST effectif = *constantes;
    const auto isAskedAbout = [&](double former, double number) {
        return !ecartSuspect(effectif, Operand::ofValue(former), Operand::ofValue(number))
                    .isEmpty();
    };
    EXPECT_FALSE(isAskedAbout(effectifDuPlan, 27));
    effectif.CT_DateModification = day(5);
    EXPECT_TRUE(isAskedAbout(effectifDuPlan, 27));
    EXPECT_TRUE(isAskedAbout(27, 2));
}

// They were kept as his contract had them: no rotation is missing.
TEST_F(CompanyRemarks, TheWeeksBeforeAPlanningThatHasEndedAreNoneOfANewYear)
{
    planningIs("")(him);
    runMonths(8);
    planningIs("0001")(him);
    runMonths(3);
    planningIs("")(him);
    runMonths(1);
    EXPECT_EQ(semainesDeLAnPasse(), "");
}

// She replaces people of two teams, for some weeks in each quarter.
TEST_F(CompanyRemarks, WhoeverCameBackToOtherTeamsLacksNoWeeks)
{
    const QString teams[] = {weekOf(41, {Lundi}, 12), weekOf(42, {Mardi}, 12)};
    planningIs(teams[0])(him);
    runMonths(1);
    for (int quarter = 1; quarter <= 4; ++quarter) {
        leavesOn(day(20, 3 * quarter - 1))(him);
        runMonths(2);
        const DayNumber back = AjouteMois(day(quarter < 4 ? 19 : 4), 3 * quarter);
        edited([=](SaisieSalarie& saisie) {
            saisie.changeDepart(0);
            saisie.changeEmbauche(back);
        })(him);
        const QString& team = teams[quarter % 2];
        select(him);
        ASSERT_TRUE(gardeSesSemainesAvant(fiche(), back, team));
        planningIs(team)(him);
        if (quarter < 4)
            runMonths(1);
    }
    EXPECT_EQ(semainesDeLAnPasse(), "");
}

TEST_F(CompanyRemarks, ANewYearNeedsTheWeeksOfItsPlannings)
{
    constexpr int usual = 41, other = 42;
    planningIs(weekOf(usual, {Lundi}, 12))(him);
    weekOf(other, {Lundi}, 5);
    const PlanningAnnuel planning{TypeCalendrier::PlanningModele, usual, codeDuPlanning(usual)};
    const auto types = [&](int first, int last) {
        const auto calendriers = openFile<F_GHRCAL>();
        CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, planning);
        for (int rang = first; rang <= last; rang += 2) {
            semaines[rang].modele = other;
            semaines[rang].saisie = true;
        }
        ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, planning, semaines));
    };
    types(0, 52);
    // A workbook gives every week, also those that are like the default.
    constexpr int given = 43;
    hired(day(1))("0002");
    planningIs(weekOf(given, {Lundi}, 12))("0002");
    const auto gives = [&](int first, int last) {
        const PlanningAnnuel its{TypeCalendrier::PlanningModele, given, codeDuPlanning(given)};
        const auto calendriers = openFile<F_GHRCAL>();
        CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, its);
        for (int rang = first; rang <= last; ++rang) {
            semaines[rang].modele = rang % 2 ? other : given;
            semaines[rang].saisie = true;
        }
        ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, its, semaines));
    };
    gives(0, 52);
    runMonths(11);
    EXPECT_EQ(semainesDeLAnPasse(), "");
    // The notice of somebody who leaves in December goes on after it.
    select(him);
    EXPECT_EQ(debutDesSemainesInconnues(fiche(), day(31, 12)), 0);
    EXPECT_EQ(debutDesSemainesInconnues(fiche(), JourDepuisDate(20, 1, 2027)),
              JourDepuisDate(4, 1, 2027));
    runMonths(1);
    EXPECT_THAT(semainesDeLAnPasse().toStdString(),
                AllOf(HasSubstr("Semaine 41"), HasSubstr("Semaine 43")));
    gives(2, 2);
    EXPECT_THAT(semainesDeLAnPasse().toStdString(), Not(HasSubstr("Semaine 43")));
    types(1, 51);
    EXPECT_EQ(semainesDeLAnPasse(), "");
}

// Somebody typed one week in two up to September, and some weeks of a summer.
TEST_F(CompanyRemarks, ARotaThatHasRunOutIsNamedInItsMonth)
{
    constexpr int usual = 44, other = 45, summer = 46;
    planningIs(weekOf(usual, {Lundi}, 12))(him);
    weekOf(other, {Lundi}, 5);
    hired(day(1))("0002");
    planningIs(weekOf(summer, {Lundi}, 12))("0002");
    const auto types = [](int planning, int first, int last, int step) {
        const PlanningAnnuel its{TypeCalendrier::PlanningModele, planning,
                                 codeDuPlanning(planning)};
        const auto calendriers = openFile<F_GHRCAL>();
        CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, its);
        for (int rang = first; rang <= last; rang += step) {
            semaines[rang].modele = other;
            semaines[rang].saisie = true;
        }
        ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, its, semaines));
    };
    types(usual, 0, 36, 2); // up to Sunday the 13th
    types(summer, 27, 35, 1);
    runMonths(7);
    EXPECT_EQ(roulementsQuiFinissent(), "");
    runMonths(1);
    EXPECT_THAT(roulementsQuiFinissent().toStdString(),
                AllOf(HasSubstr("Semaine 44 (21/09/2026)"), Not(HasSubstr("Semaine 46"))));
    types(usual, 38, 52, 2);
    EXPECT_EQ(roulementsQuiFinissent(), "");
}

// The week that ends on 1 February changes, but for whoever was paid its first days.
TEST_F(CompanyRemarks, WeeksThatPayslipsWerePaidByStayAsTheyWere)
{
    constexpr int usual = 41, other = 42;
    planningIs(weekOf(usual, {Lundi}, 12))(him);
    weekOf(other, {Lundi}, 5);
    runMonths(1);
    const auto calendriers = openFile<F_GHRCAL>();
    const PlanningAnnuel planning{TypeCalendrier::PlanningModele, usual, codeDuPlanning(usual)};
    const CalendrierAnnuel connues = GHR_ConstruitCalendrierAnnuel(calendriers, planning);
    std::vector<SemaineCalendrier> semaines(connues.begin() + 1, connues.begin() + 6);
    EXPECT_TRUE(retireSemainesPayees(calendriers, planning, semaines)->empty()) << "the same again";
    for (SemaineCalendrier& semaine : semaines) {
        semaine.modele = other;
        semaine.saisie = true;
    }
    const auto payees = retireSemainesPayees(calendriers, planning, semaines);
    ASSERT_TRUE(payees);
    ASSERT_EQ(payees->size(), 4u);
    EXPECT_EQ(payees->back().fin, day(31));
    EXPECT_EQ(semaines.size(), 2u);
    ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, planning, semaines));
    onTime(him, [](ContexteEvaluation& contexte) {
        EXPECT_EQ(heuresPrevues(contexte, day(26)), 12);
        EXPECT_EQ(heuresPrevues(contexte, day(2, 2)), 5);
        return true;
    });
}

TEST_F(CompanyRemarks, AGridNamesWhatWasTypedAndNotCreated)
{
    constexpr int number = 7;
    const F_PARFOR_GHR_PGRI grille = create<F_PARFOR_GHR_PGRI>([](F_PARFOR_GHR_PGRI& fiche) {
        PARFOR_PrepareCleGHRPGRI(fiche, number);
        fiche.GG_.Gril_.Intitule = "Absences de l'atelier";
    });
    select(him);
    const auto type = [&](DayNumber jour, double nombre) {
        LigneDeGrille ligne{.matricule = him};
        ligne.evenement.SA_No_Salarie = fiche().SA_No_Salarie;
        ligne.evenement.NE_CodeNature = "0100";
        ligne.evenement.EV_PeriodeDebut = ligne.evenement.EV_PeriodeFin = jour;
        ligne.evenement.CT_Nombre = Operand::ofValue(nombre, Operand::Entered);
        EXPECT_TRUE(LignesDeGrille(grille).add(ligne));
    };
    type(day(12), 0);   // not complete
    type(day(2, 2), 7); // of the next month
    EXPECT_EQ(grillesAValider(day(31)), "");
    type(day(13), 7);
    EXPECT_THAT(grillesAValider(day(31)).toStdString(), HasSubstr("Absences de l'atelier"));
    LignesDeGrille::Bilan bilan;
    EXPECT_TRUE(LignesDeGrille(grille).validate(0, bilan));
    EXPECT_EQ(bilan.evenements, 2);
    EXPECT_EQ(grillesAValider(day(28, 2)), "");
}

TEST_F(CompanyRemarks, ALoanThatNobodyReleasedIsNamedOnceItIsDue)
{
    create<F_PRET>([](F_PRET& pret) {
        pret.PR_NoPret = 99;
        pret.SA_Matricule = him;
        pret.PR_DatePremierEcheance = day(28, 2);
        pret.RU_RubriqueRembourse = 8600;
    });
    EXPECT_EQ(pretsADebloquer(day(31)), "");
    EXPECT_THAT(pretsADebloquer(day(28, 2)).toStdString(), HasSubstr("n° 99"));
    leavesOn(JourDepuisDate(31, 12, 2025))(him);
    EXPECT_EQ(pretsADebloquer(day(28, 2)), ""); // nothing is lent to him any more
    leavesOn(0)(him);
    const auto prets = openFile<F_PRET>();
    PrepareClePretNumero(*prets, 99);
    ASSERT_TRUE(found(SCHERCHER(prets, 1)));
    prets->PR_Pretdebloque = 1;
    ASSERT_TRUE(written(SMODIFIER(prets)));
    EXPECT_EQ(pretsADebloquer(day(28, 2)), "");
}

// An office in the week, and twelve hours at weekends, for one employer.
TEST_F(CompanyRemarks, TheOvertimeOfTwoRecordsTogetherIsNamedUntilItIsPaid)
{
    constexpr auto second = "0002";
    constexpr int rappel = 110;
    hired(day(1))(second);
    hoursAre(52, 700)(second);
    const auto named = [&] {
        calculateAll();
        return deuxEmplois(donneesDePaie(owner())).toStdString();
    };
    EXPECT_EQ(named(), "");
    for (const char* matricule : {him, second})
        edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Secu_.Numero = "1681272997148"; })(
            matricule);
    EXPECT_THAT(named(), HasSubstr("heures au-delà de 35"));
    typed(rappel, amount, 500)(second);
    EXPECT_EQ(named(), "");
}

// Without the departure they would have a payslip.
TEST_F(CompanyRemarks, AContractThatIsProlongedOnceItsEndIsPaidIsNamed)
{
    constexpr auto resigned = "0002";
    hired(day(1))(resigned);
    fixedTermUntil(day(31))(him);
    leavesOn(day(31), "FIN")(him);
    fixedTermUntil(day(28, 2))(resigned);
    leavesOn(day(31), "DEM")(resigned);
    runMonths(1);
    EXPECT_EQ(contratsProlonges(), "");
    fixedTermUntil(day(28, 2))(him);
    select(him);
    EXPECT_THAT(contratsProlonges().toStdString(),
                HasSubstr((" : " + nomComplet(fiche()) + ". ").toStdString()));
    leavesOn(0)(him);
    EXPECT_EQ(contratsProlonges(), "");
    calculateAll();
    select(him);
    EXPECT_EQ(cumul(Cumul::Brut), 2500);
}

// Until a further payslip pays it.
TEST_F(CompanyRemarks, TheLeaveOfADepartureThatIsLearntLateIsNamed)
{
    constexpr auto transferred = "0002", inTime = "0003";
    for (const char* matricule : {transferred, inTime})
        hired(day(1))(matricule);
    leavesOn(day(20))(inTime);
    runMonths(1);
    const auto named = [&] {
        const auto donnees = donneesDePaie(owner());
        return departsASolder(*donnees);
    };
    EXPECT_EQ(named(), "");
    leavesOn(day(31), "TRA")(transferred);
    EXPECT_EQ(named(), "") << "his new employer has it";
    leavesOn(day(20))(him);
    EXPECT_THAT(named().toStdString(), HasSubstr("2,50 jours"));
    runMonths(1);
    EXPECT_NE(named(), "");
    furtherPayslip(true)(him);
    EXPECT_EQ(named(), "");
    runMonths(1);
    furtherPayslip(false)(him);
    EXPECT_EQ(named(), "");
}

// Whoever is on another model than the others, or has left.
TEST_F(CompanyRemarks, AShareOfTheProfitThatNoPayslipPaysIsNamed)
{
    constexpr auto paid = "0002", gone = "0003";
    for (const char* matricule : {paid, gone})
        hired(day(1))(matricule);
    leavesOn(day(20))(gone);
    const auto givesShare = [&](const QString& matricule, double part) {
        select(matricule);
        Participation his{};
        his.ValeurRepartition = part;
        ASSERT_TRUE(SAL_L_EcritCumul271(files(), his));
        save();
    };
    const auto named = [&] {
        const auto donnees = donneesDePaie(owner());
        return partsSansLigne(*donnees).toStdString();
    };
    givesShare(him, 350);
    givesShare(paid, 350);
    EXPECT_EQ(named(), "") << "a company may pay them outside its payslips";
    has(557)(paid);
    select(him);
    EXPECT_THAT(named(), HasSubstr(nomComplet(fiche()).toStdString()));
    has(557)(him);
    EXPECT_EQ(named(), "");
    runMonths(1);
    EXPECT_EQ(named(), "");
    givesShare(paid, 100);
    givesShare(gone, 120);
    EXPECT_NE(named(), "");
    givesShare(gone, 0);
    EXPECT_EQ(named(), "");
}

// The certificate that prolongs it may be late, and no payslip waits for it.
TEST_F(CompanyRemarks, AStoppageThatEndsIsNamedAsTheMonthOpens)
{
    absent("0110", 30, 7)(him);
    isAbsent(him, "0110", {day(12), day(29)}, {});
    hired(day(1))("0002");
    isAbsent("0002", "0110", {day(12), day(28, 2)}, {});
    runMonths(1);
    EXPECT_THAT(arretsQuiFinissent().toStdString(),
                AllOf(HasSubstr("(30/01/2026)"), Not(HasSubstr("(28/02/2026)"))));
    isAbsent(him, "0110", {day(31), day(20, 3)}, {});
    EXPECT_EQ(arretsQuiFinissent(), "");
    runMonths(1);
    EXPECT_THAT(arretsQuiFinissent().toStdString(),
                AllOf(HasSubstr("(20/03/2026)"), HasSubstr("(28/02/2026)")));
}

// Each closing leaves the rest of it, whose hours aren't counted yet.
TEST_F(CompanyRemarks, AnUnpaidLeaveThatGoesOnIsNamedInItsLastMonth)
{
    isAbsent(him, "0100", {day(12), day(15, 5)}, {});
    for (int month = 2; month <= 4; ++month) {
        runMonths(1);
        EXPECT_EQ(arretsQuiFinissent(), "") << month;
    }
    runMonths(1);
    EXPECT_THAT(arretsQuiFinissent().toStdString(), HasSubstr("(15/05/2026)"));
}

// Without one of them, the remark that reads it is never made.
TEST_F(CompanyRemarks, ThePlanHasTheConstantsThatTheyReadByName)
{
    static const QRegularExpression name(R"re((?<!u)"([A-Z][A-Z0-9_]{3,9})")re");
    const QStringList ofFormerPlans{"ABS_ARRON"};
    const QString sources = QFileInfo(QFileInfo(dataFolder() + "messages").canonicalPath()).path() +
                            "/src/core/payroll/";
    DonneesDePaie donnees;
    std::set<QString> read;
    QStringList files{"calculation/split_leave.cpp", "calculation/month_away.cpp",
                      "calculation/former_rates.cpp"};
    for (const QString& remarks : QDir(sources + "remarks").entryList({"*.cpp"}))
        files << "remarks/" + remarks;
    for (const QString& file : files) {
        const QString code = QString::fromUtf8(contentOf(sources + file));
        for (const QRegularExpressionMatch& match : name.globalMatch(code)) {
            if (ofFormerPlans.contains(match.captured(1)))
                continue;
            read.insert(match.captured(1));
            EXPECT_TRUE(donnees.BSEL_D_LitConstante(match.captured(1)))
                << file.toStdString() << ' ' << match.captured(1).toStdString();
        }
    }
    EXPECT_GT(read.size(), 20);
}

// From January to May he earned 12.5 days, which the closing made 13.
TEST_F(MonthTest, AnAbsenceOfMayLearntInJuneNamesTheLeaveThatIsLeftOfLastYear)
{
    const auto june = [](int day) { return JourDepuisDate(day, 6, 2026); };
    for (const char* matricule : {"1", "2"}) {
        hirePaid(matricule, 2100);
        hireDateIs(JourDepuisDate(1, 3, 2021))(matricule);
    }
    runMonths(5);
    isAbsent("1", "0100", {JourDepuisDate(25, 5, 2026), june(5)}, std::nullopt);
    isAbsent("2", "0100", {june(1), june(5)}, std::nullopt);
    const QString remarks = remarksOfAll();
    EXPECT_EQ(remarks.count("congés de l'an passé"), 1);
    EXPECT_THAT(remarks.toStdString(), HasSubstr("tapez 12,00 dans « Acquis l'année précédente »"));
    earnedLastYear(12)("1");
    EXPECT_EQ(remarksOfAll().count("congés de l'an passé"), 0);
}

} // namespace
} // namespace ravo::test
