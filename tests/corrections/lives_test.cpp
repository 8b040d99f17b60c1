// The same work is paid the same, however it is told: two employees of one company live the same
// life, which the user tells in two ways. At the end they have had the same pay, contributions, tax
// and leave, or a remark of the calculation has named the difference. A new life is a line of the
// table below.
#include "compared_lives.h"

#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/salary_arrears.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/instalments/debt.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/loans/decisions.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/payroll/loans/loan_entry.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"
#include "support/payroll/told_lives.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

constexpr int publicHolidays = 307;
constexpr int mutuelle = 6200;
constexpr int congesDuDepart = 520;
constexpr int voiture = 600, logement = 602;
constexpr int impot = 8700;
constexpr int extraHours = 92; // a cumul

struct Vie {
    const char* nom;
    Recit recit;
    Recit autreRecit;
    // What the calculation says in the second telling, and how often.
    const char* remarque = nullptr;
    int fois = 1;
    bool payeePareil = remarque == nullptr;
};

// What is said of a week of which a clocked season has told nothing yet.
constexpr const char* silentWeek = "il n'a ni heure ni absence";

// --- What the user does

constexpr std::optional<double> defaultScale;

// A change of his record, with the answer to what it asks.
Geste answered(const std::function<void(SaisieSalarie&)>& change,
               const std::function<void(SuiviSituation&)>& answer)
{
    return [=](const QString& matricule) {
        FileOwner owner;
        const auto salaries = owner.files().add<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
        SaisieSalarie saisie(owner);
        ASSERT_TRUE(saisie.load());
        change(saisie);
        ASSERT_FALSE(saisie.prepare());
        answer(*saisie.situation());
        ASSERT_TRUE(saisie.write(salaries.recordNumber()));
    };
}

// Another contract, saved « Sans historique ».
Geste returnsWithoutHistory(DayNumber date)
{
    return answered([=](SaisieSalarie& saisie) { saisie.changeEmbauche(date); },
                    [](SuiviSituation& situation) { situation.abandonne(); });
}

Geste salaryTypeIs(Byte type)
{
    return edited([=](SaisieSalarie& saisie) { saisie.changeTypeDeSalaire(type); });
}

Geste paidByTheHour(double rate)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(rate, Operand::Entered);
    });
}

Geste paidByTheMonth(double salary)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(0);
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salary, Operand::Entered);
    });
}

// It is prolonged to each next end once the payslip of the former one is closed.
Recit fixedTerm(DayNumber start, std::initializer_list<DayNumber> ends)
{
    const auto monthOf = [](DayNumber date) { return int(DateDepuisJour(date).mois); };
    int told = monthOf(start);
    Recit recit{{told, hired(start)}};
    for (const DayNumber end : ends) {
        recit.push_back({told, leavesOn(0)});
        recit.push_back({told, fixedTermUntil(end)});
        recit.push_back({monthOf(end), leavesOn(end, "FIN")});
        told = monthOf(end) + 1;
    }
    return recit;
}

// Whose tenth is due once, at the end of a fixed term (article L1242-16).
Recit withBonus(int month, Recit recit)
{
    const auto later =
        std::ranges::find_if(recit, [=](const auto& step) { return step.mois > month; });
    recit.insert(later, {month, typed(310, Element::MontantSalarial, 1500)});
    return recit;
}

// One that follows the salary, as that of seniority. He has days left of the years before.
Recit withMonthlyBonus(Recit recit)
{
    const int hired = recit.front().mois;
    recit.insert(recit.begin() + 1, {{hired, typed(300, Element::Base, 238)},
                                     {hired, edited([](SaisieSalarie& saisie) {
                                          saisie.fiche.FP_Conges_.ResteAPrendre = 45;
                                      })}});
    return recit;
}

constexpr const char* otherSite = "   2";

Geste worksElsewhereFrom(DayNumber entree)
{
    return edited([=](SaisieSalarie& saisie) {
        const auto sites = openFile<F_ETA>();
        EXPECT_TRUE(ChercheEtablissement(sites, otherSite));
        followEtablissement(saisie.fiche, sites);
        saisie.fiche.FP_Etab_.Code = otherSite;
        saisie.fiche.FP_Etab_.DateDEntree = entree;
    });
}

Geste asleep(bool dormant)
{
    return edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_Etab_.MiseEnSommeil = dormant; });
}

Recit asleepInJuly(const Recit& since)
{
    Recit recit{{1, hired(day(1, 1))}, {7, asleep(true)}, {8, asleep(false)}};
    std::ranges::copy(since, std::back_inserter(recit));
    return recit;
}

Recit hourly(Recit recit)
{
    recit.insert(recit.begin() + 1, {1, paidByTheHour(15)});
    return recit;
}

// From 20 to 24 July.
Geste clockedWeek(int hoursADay)
{
    constexpr int start = 8 * 60;
    std::vector<ClockedLine> lines;
    for (const DayNumber date : joursDe({day(20, 7), day(24, 7)}))
        lines.push_back({date, start, start + hoursADay * 60});
    return clocked(lines);
}

Geste absentOn(DayNumber jour, double heures = 7)
{
    return [=](const QString& matricule) { isAbsent(matricule, "0100", {jour, jour}, heures); };
}

// Fewer hours than none put an absence right that a payslip has taken.
Geste illFor(Periode jours, double heures)
{
    return [=](const QString& matricule) { isAbsent(matricule, "0110", jours, heures); };
}

Geste illAsPlanned(Periode jours)
{
    return awayAsPlanned("0110", jours);
}

// 14 hours a week, more or less, which the user types.
Recit byTheHour(Recit events)
{
    events.insert(events.begin(),
                  {{1, hired(day(1, 1))}, {1, hoursAre(60.67, 788.71)}, {1, paidByTheHour(13)}});
    return events;
}

// Ill on some days of it, or away for another reason, which the user learns in that month.
Recit season(Periode jours, Periode absence, int told, const char* nature = "0110")
{
    const int last = DateDepuisJour(jours.fin).mois;
    Recit recit{{DateDepuisJour(jours.debut).mois, hired(jours.debut, 0)},
                {last, leavesOn(jours.fin, "FIN")}};
    if (told > last)
        recit.push_back({told, furtherPayslip(true)});
    recit.push_back({told, awayAsPlanned(nature, absence)});
    if (told > last)
        recit.push_back({told + 1, furtherPayslip(false)});
    return recit;
}

Recit apprentice(double salary, Recit events)
{
    events.insert(events.begin(), {{1, hired(day(1, 1), 5, salary)},
                                   {1, edited([](SaisieSalarie& saisie) {
                                        saisie.fiche.FP_Naissance_.Date = day(1, 3, 2008);
                                        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(
                                            TypeTable::NatureContrat, "APPRENTI");
                                        saisie.fiche.FP_Contrat_.DateDebutt = day(1, 1);
                                        saisie.fiche.FP_Salaire_.BulletinModele = ModeleApprenti;
                                    })}});
    return events;
}

// He leaves at the end of August, and was away before it.
Recit awayBeforeHeLeft(const char* nature, Periode absence, int told)
{
    constexpr int last = 8;
    Recit recit{{last, leavesOn(day(31, last))}};
    if (told > last)
        recit.push_back({told, furtherPayslip(true)});
    recit.push_back({told, awayAsPlanned(nature, absence)});
    if (told > last)
        recit.push_back({told + 1, furtherPayslip(false)});
    std::ranges::stable_sort(recit, {}, &Fait::mois);
    return recit;
}

Recit after(Recit before, const Recit& events)
{
    std::ranges::copy(events, std::back_inserter(before));
    return before;
}

// What a clock knows of somebody who is paid by the hour from January to May, and why he wasn't
// there on some days. The user learns it in that month.
struct ClockedSeason {
    const char* planning = nullptr;
    const char* nature = nullptr;
    Periode absence = {};
    int told = 0;
    DayNumber left = day(31, 5);
    int longerDays = 0; // in hours
    std::set<int> daysOff = {Samedi, Dimanche};
    int start = 9 * 60;
    double hours = 0; // of his contract, in a month; 0 for full time
};

// As a planning, which the company has under this code.
const std::set<int> startOfTheWeek{Lundi, Mardi}, endOfTheWeek{Jeudi, Vendredi};
constexpr const char *fromWednesday = "0010", *untilWednesday = "0011";
Recit clockedSeason(const ClockedSeason& season)
{
    constexpr int hour = 60, sevenHours = 7 * hour;
    const int last = DateDepuisJour(season.left).mois;
    Recit recit{{1, hired(day(1, 1), 0)},
                {1, paidByTheHour(13)},
                {1, edited([=](SaisieSalarie& s) {
                     s.fiche.FP_Contrat_.Nature =
                         codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
                     s.fiche.FP_Contrat_.DateFint = day(31, 5);
                     if (season.hours > 0)
                         s.valeurs.salaire.HoraireBase =
                             Operand::ofValue(season.hours, Operand::Entered);
                     s.fiche.FP_GHR_CodePAM = season.planning ? season.planning : "";
                 })}};
    const std::vector<DayNumber> holidays = joursFeries(2026);
    for (int month = 1; month <= last; ++month) {
        std::vector<ClockedLine> lines;
        for (const DayNumber date : joursDe({day(1, month), DonneFinDeMois(day(1, month))})) {
            if (!season.daysOff.contains(JourDeLaSemaine(date)) && date <= season.left &&
                !std::ranges::count(holidays, date) && !contient(season.absence, date))
                lines.push_back(
                    {date, season.start, season.start + sevenHours + season.longerDays * hour});
        }
        recit.push_back({month, clocked(lines, true)});
    }
    if (season.nature)
        recit.push_back({season.told, awayAsPlanned(season.nature, season.absence)});
    const int leaves = std::max(last, season.nature ? 0 : season.told);
    recit.push_back({leaves, leavesOn(season.left, "FIN")});
    if (leaves > last) {
        recit.push_back({leaves, furtherPayslip(true)});
        recit.push_back({leaves + 1, furtherPayslip(false)});
    }
    return recit;
}

// Five hours from Wednesday to Saturday.
Recit partTimeSeason(int start)
{
    constexpr double twentyHoursAWeek = 86.67;
    return clockedSeason({.longerDays = -2,
                          .daysOff = {Dimanche, Lundi, Mardi},
                          .start = start,
                          .hours = twentyHoursAWeek});
}

// Some overtime in May and June, and on a last day that the user learns in that month; in August
// some of the leave that he has earned by May.
Recit clockedSaturdays(DayNumber last, int told, DayNumber back = day(12, 8))
{
    constexpr int start = 8 * 60, end = 18 * 60;
    const auto works = [](DayNumber date) { return clocked({{date, start, end}}); };
    return {{1, hired(day(1, 1))},
            {5, works(day(23, 5))},
            {6, works(day(13, 6))},
            {told, works(last)},
            {8, awayAsPlanned("0200", {day(3, 8), back})}};
}

// Leave of which some is taken in advance, where each month's tenth differs.
Recit clockedBeforeLeave(DayNumber hire, double left, Periode leave, int told)
{
    constexpr int start = 8 * 60, end = 18 * 60;
    return {{DateDepuisJour(hire).mois, hired(hire)},
            {DateDepuisJour(hire).mois,
             edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.ResteAPrendre = left; })},
            {6, clocked({{day(13, 6), start, end}, {day(20, 6), start, end}})},
            {7, clocked({{day(4, 7), start, end}})},
            {told, awayAsPlanned("0200", leave)}};
}

void givesItsHoursBack(const QString& matricule)
{
    onTime(matricule, [](ContexteEvaluation& contexte) {
        for (const F_ArretDeTravail& arret : records(openFile<F_ArretDeTravail>(), 1)) {
            if (arret.SA_NumeroSal != contexte.salarie->SA_No_Salarie)
                continue;
            F_ArretRegul regularisation;
            regularisation.ARG_MontantDeLaRegul =
                -TotaliseEvenementsArret(arret, openFile<F_GHRSAL>(), arret.ARR_DateDeFin).valeur;
            return regulariseArret(contexte, arret, regularisation);
        }
        return false;
    });
}

constexpr const char *fiveDays = "0000", *shortWeeks = "0001";

Geste onLeave(Periode jours)
{
    return [=](const QString& matricule) { isAbsent(matricule, "0200", jours, 6); };
}

void closesAlone(const QString& matricule)
{
    closesAloneOn(matricule, 0);
}

Geste closedAloneOn(DayNumber date)
{
    return [=](const QString& matricule) { closesAloneOn(matricule, date); };
}

Geste paidAlone(Periode periode)
{
    return [=](const QString& matricule) {
        periodIs(periode)(matricule);
        closesAlone(matricule);
    };
}

// Typed in the list of advances, and noted as paid there.
Geste advanced(double montant)
{
    return [=](const QString& matricule) {
        constexpr int slot = NumeroCumul::PremierAcompte;
        FileOwner owner;
        TBaseF& set = owner.files();
        const auto salaries = set.add<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)) &&
                    LIRE_SAL(set, salaries->SA_No_Salarie, LireSal::Tout));
        Acompte acompte = acompteASaisir(set, slot);
        acompte.ElementAVerser = Operand::ofValue(montant, Operand::Entered);
        EXPECT_TRUE(SAL_L_EcritAcompte(set, slot, acompte) &&
                    payAcompte(set, slot, montant, day(10, 4)) && saveSalarie(set));
    };
}

void integratesAdvance(const QString& matricule)
{
    FileOwner owner;
    const auto rubriques = owner.files().add<F_RUB>();
    findRubriqueDesAcomptes(rubriques);
    const F_RUB rubrique = *rubriques;
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner, donnees);
    ASSERT_TRUE(found(ChercheSalarie(salarie.salarie, matricule)));
    EXPECT_EQ(integreAcomptes(salarie, rubrique, ChoixAcomptes().set(), day(30, 4)).issue,
              AcomptesIntegres::Integres);
}

Geste loanIs(DecisionPret decision, DayNumber effet, double montant = 0)
{
    return [=](const QString& matricule) {
        for (const F_PRET& pret : loansOf(matricule))
            EXPECT_THAT(
                decidePrets(
                    {pret.PR_NoPret},
                    {.decision = decision, .effet = effet, .motif = "DEPART", .montant = montant}),
                ::testing::IsEmpty());
    };
}

// 600 in six instalments, from January on.
void borrows(const QString& matricule)
{
    F_PRET pret;
    pret.SA_Matricule = matricule;
    pret.TG_TypeDePret = "AVANCE";
    pret.PR_MontantPret = 600;
    pret.PR_DureePret = 6;
    pret.PR_DatePremierEcheance = day(31, 1);
    pret.RU_RubriqueRembourse = 8600;
    compteEcheances(pret);
    proposeMontantEcheance(pret);
    EXPECT_TRUE(createPret(pret));
    loanIs(DecisionPret::Deblocage, day(5, 1))(matricule);
}

Recit endsOn(DayNumber start, DayNumber end)
{
    return {{DateDepuisJour(start).mois, hired(start)},
            {DateDepuisJour(start).mois, fixedTermUntil(end)},
            {DateDepuisJour(end).mois, leavesOn(end, "FIN")}};
}

// It was put off within a month that is closed.
Recit endsLater(DayNumber start, DayNumber first, DayNumber end)
{
    const int next = DateDepuisJour(end).mois + 1;
    Recit recit = endsOn(start, first);
    std::ranges::copy(Recit{{next, fixedTermUntil(end)},
                            {next, leavesOn(end, "FIN")},
                            {next, furtherPayslip(true)},
                            {next, paidAlone({addDays(first, 1), end})},
                            {next + 1, furtherPayslip(false)}},
                      std::back_inserter(recit));
    return recit;
}

// Their premium is in his leave.
Recit worksOnHolidays(Recit recit)
{
    recit.insert(recit.begin(),
                 {{1, hired(day(1, 1))}, {1, followsAnotherPlanning(onHolidaysToo)}});
    return recit;
}

// Some overtime in each of the three months before a leave, and an illness within it.
Recit illInLeaveAfterOvertime(int told)
{
    constexpr int start = 8 * 60, end = 12 * 60;
    Recit recit{{1, hired(day(1, 1))}};
    for (const DayNumber saturday : {day(16, 5), day(13, 6), day(11, 7)})
        recit.push_back({DateDepuisJour(saturday).mois, clocked({{saturday, start, end}})});
    recit.push_back({8, awayAsPlanned("0200", {day(3, 8), day(22, 8)})});
    recit.push_back({told, stopped({day(10, 8), day(16, 8)})});
    return recit;
}

Recit resigns(DayNumber depart)
{
    return {{1, hired(day(1, 1))}, {DateDepuisJour(depart).mois, leavesOn(depart)}};
}

void longDays(const QString& matricule)
{
    std::vector<ClockedLine> lines;
    for (int jour = 7; jour <= 10; ++jour)
        lines.push_back({day(jour, 4), 8 * 60, 18 * 60});
    clocked(lines)(matricule);
}

// He leaves in July, and has a raise from that day on which the user learns in time or
// once he has left: then he types what the calculation names.
Recit raisedBeforeHisEnd(DayNumber depuis, std::optional<double> rappel = {},
                         Recit recit = endsOn(day(1, 6), day(31, 7)))
{
    const Geste raised = edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = depuis;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2600, Operand::Entered);
    });
    if (!rappel) {
        recit.insert(recit.end() - (depuis < day(1, 7) ? 1 : 0),
                     {int(DateDepuisJour(depuis).mois), raised});
        return recit;
    }
    std::ranges::copy(Recit{{8, furtherPayslip(true)},
                            {8, raised},
                            {8, typed(110, Element::MontantSalarial, *rappel), apresLeCalcul}},
                      std::back_inserter(recit));
    return recit;
}

// He resigns in the middle of August, of which he has worked no day. His leave has the price of its
// tenth.
Recit leavesWithinLeave(int told, DayNumber end = day(14, 8))
{
    constexpr int august = 8;
    const DayNumber depart = day(14, august);
    Recit recit{{1, hired(day(1, 1))},
                {1, edited([](SaisieSalarie& saisie) {
                     auto& conges = saisie.fiche.FP_Conges_;
                     conges.AcquisPrecedent = 30;
                     conges.ResteAPrendre = 45;
                     conges.CumulsBrutPrecedent = 36000;
                 })},
                {august, awayAsPlanned("0200", {day(3, august), end})},
                {told, leavesOn(depart)}};
    if (end > depart)
        recit.push_back({told, leaveGivenBack({day(17, august), end}, 6)});
    if (told > august)
        std::ranges::copy(Recit{{told, furtherPayslip(true)}, {told + 1, furtherPayslip(false)}},
                          std::back_inserter(recit));
    return recit;
}

// Until Friday 29 May, which takes the Saturday too unless he leaves.
Recit leavesAfterLeave(Recit recit)
{
    recit.insert(recit.begin(),
                 {{1, hired(day(1, 1))}, {5, awayAsPlanned("0200", {day(18, 5), day(29, 5)})}});
    return recit;
}

// The last payslip of a departure has paid the long day of its week. He stayed after all.
Recit staysAfterALongDay(Recit recit)
{
    constexpr int start = 8 * 60, end = 18 * 60;
    recit.insert(recit.begin(), {{2, hired(day(2, 2))}, {4, clocked({{day(27, 4), start, end}})}});
    return recit;
}

// Once he has left the payroll.
Recit isOwedABonusLater(Recit recit)
{
    std::ranges::copy(Recit{{10, furtherPayslip(true)},
                            {10, typed(310, Element::MontantSalarial, 50)},
                            {11, furtherPayslip(false)}},
                      std::back_inserter(recit));
    return recit;
}

// He is back for another season, whose salary the user learns with it or once it has been paid:
// then he types what the calculation names.
Recit secondSeason(std::optional<double> rappel = {})
{
    const DayNumber retour = day(1, 4);
    const Geste raised = answered(
        [](SaisieSalarie& saisie) {
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2600, Operand::Entered);
        },
        [=](SuiviSituation& situation) { situation.setDateEffet(addDays(retour, -1)); });
    Recit recit{{1, hired(day(1, 1))},
                {2, leavesOn(day(27, 2), "FIN")},
                {4, hireDateIs(retour)},
                {rappel ? 5 : 4, raised}};
    if (rappel)
        recit.push_back({5, typed(110, Element::MontantSalarial, *rappel), apresLeCalcul});
    return recit;
}

// Fewer hours and a departure in one month.
Recit worksLessAndLeaves(int told)
{
    Recit recit{{1, hired(day(1, 1))},
                {told, edited([](SaisieSalarie& saisie) {
                     saisie.fiche.FP_Affectation_.DateEntree = day(1, 4);
                     saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2000, Operand::Entered);
                     saisie.valeurs.salaire.HoraireBase =
                         Operand::ofValue(121.33, Operand::Entered);
                 })},
                {told, leavesOn(day(15, 4))}};
    if (told > 4)
        std::ranges::copy(Recit{{told, furtherPayslip(true)},
                                {told, typed(110, Element::MontantSalarial, -500), apresLeCalcul},
                                {told + 1, furtherPayslip(false)}},
                          std::back_inserter(recit));
    return recit;
}

// In April, of ten hours.
Geste longDay(int date)
{
    return clocked({{day(date, 4), 8 * 60, 18 * 60}});
}

// A departure of 24 April that a further payslip settled in May, and that he didn't have.
Recit hadNotLeft(Recit recit)
{
    std::ranges::copy(Recit{{5, leavesOn(day(24, 4))},
                            {5, furtherPayslip(true)},
                            {6, leavesOn(0)},
                            {6, furtherPayslip(false)},
                            {6, paidAlone({day(1, 5), day(31, 5)})}},
                      std::back_inserter(recit));
    return recit;
}

// One that his payslip of April paid. Nobody types anything: his leave comes back by itself.
Recit leavesInApril(DayNumber then, Recit recit = {})
{
    std::ranges::copy(Recit{{4, leavesOn(day(30, 4))}, {5, leavesOn(then)}},
                      std::inserter(recit, recit.begin()));
    recit.insert(recit.begin(), {1, hired(day(1, 1))});
    return recit;
}

Recit leftAfterAll()
{
    Recit recit = hadNotLeft({{1, hired(day(1, 1))}});
    std::ranges::copy(
        Recit{{7, leavesOn(day(24, 4))}, {7, furtherPayslip(true)}, {8, furtherPayslip(false)}},
        std::back_inserter(recit));
    return recit;
}

// --- The lives

const std::vector<Vie>& lives()
{
    static const std::vector<Vie> all{
        {"one payslip a month, or two",
         {{1, hired(day(1, 1))}},
         {{1, hired(day(1, 1))}, {4, paidAlone({day(1, 4), day(15, 4)})}}},
        {"a payslip of its month, or with a period that runs into the next one",
         {{1, hired(day(1, 1))}},
         {{1, hired(day(1, 1))}, {4, periodIs({day(1, 4), day(15, 5)})}},
         "La période finit le 15/05/2026",
         1,
         true},
        {"leave by its dates, or typed as a number too",
         {{1, hired(day(1, 1))}, {4, onLeave({day(13, 4), day(17, 4)})}},
         {{1, hired(day(1, 1))},
          {4, typed(Cumul::CongesPris, 5)},
          {4, onLeave({day(13, 4), day(17, 4)})}},
         "5,00 tapés dans « Variables du mois » s'ajoutent à 6,00"},
        {"a bonus with the month's payslip, or on one of its own",
         {{1, hired(day(1, 1))}, {4, typed(310, Element::MontantSalarial, 400)}},
         {{1, hired(day(1, 1))},
          {5, periodIs({day(1, 4), day(30, 4)})},
          {5, typed(310, Element::MontantSalarial, 400)},
          {5, closesAlone}}},
        {"hired on time, or learnt late",
         {{5, hired(day(18, 5))}},
         {{6, hired(day(18, 5))}, {6, paidAlone({day(18, 5), day(31, 5)})}}},
        {"hired in the last month of a year, or learnt in the next year",
         {{12, hired(day(1, 12), defaultScale)}},
         {{13, hired(day(1, 12), defaultScale)}, {13, paidAlone({day(1, 12), day(31, 12)})}}},
        {"the last month of a year on time, or forgotten until the next year",
         {{1, hired(day(1, 1), defaultScale, 3500)},
          {6, typed(310, Element::MontantSalarial, 4000)}},
         {{1, hired(day(1, 1), defaultScale, 3500)},
          {6, typed(310, Element::MontantSalarial, 4000)},
          {12, asleep(true)},
          {13, asleep(false)},
          {13, paidAlone({day(1, 12), day(31, 12)})}}},
        {"hired earlier than it was said",
         {{1, hired(day(5, 1))}},
         {{1, hired(day(12, 1))},
          {2, hireDateIs(day(5, 1))},
          {2, paidAlone({day(5, 1), day(11, 1)})}}},
        {"the same, without paying those days",
         {{1, hired(day(5, 1))}},
         {{1, hired(day(12, 1))}, {2, hireDateIs(day(5, 1))}},
         "du 05/01/2026 au 11/01/2026"},
        {"hired later than it was said",
         {{1, hired(day(12, 1))}},
         {{1, hired(day(5, 1))}, {2, hireDateIs(day(12, 1))}},
         "il a été payé depuis le 05/01/2026",
         1,
         true},
        {"the same in the next month",
         {{2, hired(day(2, 2))}},
         {{1, hired(day(5, 1))}, {2, hireDateIs(day(2, 2))}},
         "il a été payé depuis le 05/01/2026",
         1,
         true},
        {"a hiring that is put off, and taken back",
         {{1, hired(day(5, 1))}},
         {{1, hired(day(5, 1))}, {2, hireDateIs(day(2, 2))}, {2, hireDateIs(day(5, 1))}}},
        {"the same with a monthly bonus, and a week of his own",
         withMonthlyBonus({{3, hired(day(9, 3))}, {3, followsAnotherPlanning(untilWednesday)}}),
         withMonthlyBonus({{3, hired(day(2, 3))},
                           {3, followsAnotherPlanning(untilWednesday)},
                           {4, hireDateIs(day(9, 3))}}),
         "il a été payé depuis le 02/03/2026", 1, true},
        {"the same of a season that ends with the next payslip",
         endsOn(day(9, 3), day(24, 4)),
         {{3, hired(day(2, 3))},
          {3, fixedTermUntil(day(24, 4))},
          {4, hireDateIs(day(9, 3))},
          {4, leavesOn(day(24, 4), "FIN")}},
         "il a été payé depuis le 02/03/2026",
         1,
         true},
        {"a hiring that a payslip has put off, and that is taken back",
         withMonthlyBonus({{3, hired(day(2, 3))}, {3, followsAnotherPlanning(untilWednesday)}}),
         withMonthlyBonus({{3, hired(day(2, 3))},
                           {3, followsAnotherPlanning(untilWednesday)},
                           {4, hireDateIs(day(9, 3))},
                           {5, hireDateIs(day(2, 3))}}),
         "lui avait repris ses jours du 02/03/2026 au 08/03/2026", 1, true},
        {"the same after an illness on those days, of somebody paid by the hour",
         {{3, hired(day(2, 3))}, {3, paidByTheHour(13)}, {3, illAsPlanned({day(4, 3), day(5, 3)})}},
         {{3, hired(day(2, 3))},
          {3, paidByTheHour(13)},
          {3, illAsPlanned({day(4, 3), day(5, 3)})},
          {4, hireDateIs(day(9, 3))},
          {5, hireDateIs(day(2, 3))}},
         "lui avait repris ses jours du",
         2,
         true},
        {"the same when it was right",
         {{1, hired(day(12, 1))}},
         {{1, hired(day(5, 1))},
          {2, hireDateIs(day(12, 1))},
          {3, hireDateIs(day(5, 1))},
          {4, hireDateIs(day(12, 1))}},
         "il a été payé depuis le 05/01/2026",
         2,
         true},
        {"the same on a payslip whose salary is typed",
         {{3, hired(day(2, 3))}},
         {{3, hired(day(2, 3))},
          {4, hireDateIs(day(9, 3))},
          {5, hireDateIs(day(2, 3))},
          {5, typed(100, Element::MontantSalarial, 2500)}},
         "lui a repris ses jours du 02/03/2026 au 08/03/2026"},
        {"two forgotten months, of which the second is paid first",
         {{3, hired(day(2, 3))}},
         {{5, hired(day(2, 3))}, {5, paidAlone({day(1, 4), day(30, 4)})}},
         "du 02/03/2026 au 31/03/2026"},
        {"a departure that was settled late, and that he didn't have",
         {{1, hired(day(1, 1))}},
         hadNotLeft({{1, hired(day(1, 1))}})},
        {"the same after an illness on those days",
         {{1, hired(day(1, 1))}, {4, illAsPlanned({day(27, 4), day(28, 4)})}},
         hadNotLeft({{1, hired(day(1, 1))}, {4, illAsPlanned({day(27, 4), day(28, 4)})}})},
        {"a departure that was paid in time, and that he didn't have",
         {{1, hired(day(1, 1))}},
         leavesInApril(0),
         "Son départ du 30/04/2026 a changé : ce bulletin reprend 10,00 jours de congés",
         1,
         true},
        {"the same before leave, and another departure",
         {{1, hired(day(1, 1))}, {7, onLeave({day(6, 7), day(11, 7)})}, {9, leavesOn(day(18, 9))}},
         leavesInApril(0, {{7, onLeave({day(6, 7), day(11, 7)})}, {9, leavesOn(day(18, 9))}}),
         "Son départ du 30/04/2026 a changé",
         1,
         true},
        {"the same before leave on that payslip",
         {{1, hired(day(1, 1))}, {5, onLeave({day(18, 5), day(23, 5)})}},
         leavesInApril(0, {{5, onLeave({day(18, 5), day(23, 5)})}}),
         "Son départ du 30/04/2026 a changé"},
        {"a departure that was paid, and put off by months",
         {{1, hired(day(1, 1))}, {7, leavesOn(day(17, 7))}},
         leavesInApril(day(17, 7)),
         "Son départ du 30/04/2026 a changé",
         1,
         true},
        {"a departure that was settled late, and put off",
         {{1, hired(day(1, 1))},
          {4, longDay(13)},
          {4, leavesOn(day(24, 4))},
          {4, typed(310, Element::MontantSalarial, 1000)}},
         {{1, hired(day(1, 1))},
          {4, longDay(13)},
          {5, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {5, typed(310, Element::MontantSalarial, 1000)},
          {6, leavesOn(day(24, 4))},
          {6, furtherPayslip(true)},
          {7, furtherPayslip(false)}},
         "lui avait repris ses jours du 16/04/2026 au 24/04/2026",
         1,
         true},
        {"the same that was right",
         {{1, hired(day(1, 1))}, {4, leavesOn(day(24, 4))}},
         leftAfterAll(),
         "Le salaire brut est négatif : -4 493,01"},
        {"a departure in the week of a long day, learnt late",
         {{1, hired(day(1, 1))}, {4, longDay(13)}, {4, leavesOn(day(15, 4))}},
         {{1, hired(day(1, 1))},
          {4, longDay(13)},
          {5, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {6, furtherPayslip(false)}},
         "Le salaire brut est négatif",
         1,
         true},
        {"the same on time, with a long day of another week learnt late",
         {{1, hired(day(1, 1))}, {4, longDay(8)}, {4, longDay(13)}, {4, leavesOn(day(15, 4))}},
         {{1, hired(day(1, 1))},
          {4, longDay(13)},
          {4, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {5, longDay(8)},
          {6, furtherPayslip(false)}}},
        {"a hiring in the week of a long day, learnt late",
         {{4, hired(day(15, 4))}, {4, longDay(16)}},
         {{4, hired(day(13, 4))}, {4, longDay(16)}, {5, hireDateIs(day(15, 4))}},
         "il a été payé depuis le 13/04/2026",
         1,
         true},
        {"a departure on time, or learnt late",
         {{1, hired(day(1, 1))}, {4, leavesOn(day(15, 4))}},
         {{1, hired(day(1, 1))},
          {5, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {6, furtherPayslip(false)}},
         "du 16/04/2026 au 30/04/2026",
         0,
         true},
        {"the same with a car",
         {{1, hired(day(1, 1))}, {1, typed(voiture, Element::Base, 400)}, {4, leavesOn(day(2, 4))}},
         {{1, hired(day(1, 1))},
          {1, typed(voiture, Element::Base, 400)},
          {5, leavesOn(day(2, 4))},
          {5, furtherPayslip(true)},
          {6, furtherPayslip(false)}},
         "Le salaire brut est négatif",
         1,
         true},
        {"the same with a lodging, which counts by weeks",
         {{1, hired(day(1, 1))},
          {1, typed(logement, Element::Base, 180)},
          {4, leavesOn(day(8, 4))}},
         {{1, hired(day(1, 1))},
          {1, typed(logement, Element::Base, 180)},
          {6, leavesOn(day(8, 4))},
          {6, furtherPayslip(true)},
          {7, furtherPayslip(false)}},
         "Le salaire brut est négatif",
         1,
         true},
        {"the same with a bonus, from which those days are taken back",
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(15, 4))},
          {4, typed(310, Element::MontantSalarial, 1000)}},
         {{1, hired(day(1, 1))},
          {5, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {5, typed(310, Element::MontantSalarial, 1000)},
          {5, typed(100, Element::MontantSalarial, -1250)},
          {5, typed(Cumul::HeuresPeriode, -151.67 / 2)},
          {5, typed(Cumul::CongesAcquis, -1.25)},
          {5, typed(mutuelle, Element::MontantSalarial, -10)},
          {5, typed(mutuelle, Element::MontantPatronal, -10)},
          {6, furtherPayslip(false)}},
         "relèvent encore son plafond",
         1,
         true},
        {"the same after an illness on those days, which is given back too",
         {{1, hired(day(1, 1), 5, 5000)}, {4, leavesOn(day(15, 4))}, {4, salaryIs(2500)}},
         {{1, hired(day(1, 1), 5, 5000)},
          {4, salaryIs(2500)},
          {4, illFor({day(20, 4), day(24, 4)}, 35)},
          {5, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {5, illFor({day(20, 4), day(24, 4)}, -35)},
          {5, typed(100, Element::MontantSalarial, -1250)},
          {5, typed(Cumul::HeuresPeriode, -151.67 / 2)},
          {5, typed(Cumul::CongesAcquis, -1.14)},
          {5, typed(Cumul::PlafondSalarie, -1335), apresLeCalcul},
          {5, typed(mutuelle, Element::MontantSalarial, -10)},
          {5, typed(mutuelle, Element::MontantPatronal, -10)},
          {6, furtherPayslip(false)}},
         "relèvent encore son plafond",
         1,
         true},
        {"the same with a bonus that he gives back",
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(15, 4))},
          {4, typed(310, Element::MontantSalarial, -50)}},
         {{1, hired(day(1, 1))},
          {5, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {5, typed(310, Element::MontantSalarial, -50)},
          {6, furtherPayslip(false)}},
         "Le salaire brut est négatif",
         1,
         true},
        {"the same before unpaid days, with a further payslip that is closed before its month",
         {{1, hired(day(1, 1))}, {4, leavesOn(day(15, 4))}},
         {{1, hired(day(1, 1))},
          {4, awayAsPlanned("0100", {day(16, 4), day(30, 4)})},
          {5, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {5, closesAlone},
          {6, furtherPayslip(false)}}},
        {"the same that is brought forward once that payslip is closed",
         {{1, hired(day(1, 1))}, {4, leavesOn(day(10, 4))}},
         {{1, hired(day(1, 1))},
          {5, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {5, closesAlone},
          {5, leavesOn(day(10, 4))},
          {6, furtherPayslip(false)}},
         "Le salaire brut est négatif",
         1,
         true},
        {"the same with fewer hours, of which nobody knew either", worksLessAndLeaves(4),
         worksLessAndLeaves(5), "tapez -500,00", 1, true},
        {"the same above the ceiling",
         {{1, hired(day(1, 1), 5, 6000)}, {4, leavesOn(day(15, 4))}},
         {{1, hired(day(1, 1), 5, 6000)},
          {5, leavesOn(day(15, 4))},
          {5, furtherPayslip(true)},
          {5, typed(100, Element::MontantSalarial, -3000)},
          {5, typed(Cumul::HeuresPeriode, -151.67 / 2)},
          {5, typed(Cumul::CongesAcquis, -1.25)},
          {5, typed(mutuelle, Element::MontantSalarial, -10)},
          {5, typed(mutuelle, Element::MontantPatronal, -10)},
          {5, typed(Cumul::PlafondSalarie, -2002.5), apresLeCalcul},
          {5, typed(impot, Element::MontantSalarial, -36.15), apresLeCalcul},
          {6, furtherPayslip(false)}},
         "tapez -2 002,50 dans « Plafond retenu pour le salarié »",
         1,
         true},
        // He earns too much for the general reduction, of which each contract has its own.
        {"an illness on the last days of a season, on time or after its last payslip",
         season({day(5, 1), day(30, 1)}, {day(29, 1), day(30, 1)}, 1),
         season({day(5, 1), day(30, 1)}, {day(29, 1), day(30, 1)}, 2),
         "Le salaire brut est négatif", 1, true},
        {"the same after three months, for a week",
         season({day(2, 2), day(24, 4)}, {day(20, 4), day(24, 4)}, 4),
         season({day(2, 2), day(24, 4)}, {day(20, 4), day(24, 4)}, 5),
         "Le salaire brut est négatif", 1, true},
        {"an unpaid absence on the last day of a season, on time or after its last payslip",
         season({day(5, 1), day(30, 1)}, {day(30, 1), day(30, 1)}, 1, "0100"),
         season({day(5, 1), day(30, 1)}, {day(30, 1), day(30, 1)}, 2, "0100"),
         "Le salaire brut est négatif", 1, true},
        {"the same after three months",
         season({day(2, 2), day(24, 4)}, {day(24, 4), day(24, 4)}, 4, "0100"),
         season({day(2, 2), day(24, 4)}, {day(24, 4), day(24, 4)}, 5, "0100"),
         "Le salaire brut est négatif", 1, true},
        {"the same for a week of two months",
         season({day(7, 9), day(30, 10)}, {day(22, 10), day(30, 10)}, 10, "0100"),
         season({day(7, 9), day(30, 10)}, {day(22, 10), day(30, 10)}, 11, "0100"),
         "Le salaire brut est négatif", 1, true},
        {"leave in the last month of a season, on time or after its last payslip",
         season({day(5, 1), day(30, 1)}, {day(28, 1), day(29, 1)}, 1, "0200"),
         season({day(5, 1), day(30, 1)}, {day(28, 1), day(29, 1)}, 2, "0200"),
         "Le salaire brut est négatif", 1, true},
        {"leave of October on time, or once that of November has given days for the winter",
         {{1, hired(day(1, 1))},
          {10, awayAsPlanned("0200", {day(5, 10), day(24, 10)})},
          {11, awayAsPlanned("0200", {day(23, 11), day(28, 11)})}},
         {{1, hired(day(1, 1))},
          {11, awayAsPlanned("0200", {day(23, 11), day(28, 11)})},
          {12, awayAsPlanned("0200", {day(5, 10), day(24, 10)})}},
         "ne donnent plus droit au supplément",
         1,
         true},
        {"a monthly bonus and a departure within the first month, on time or learnt late",
         withMonthlyBonus({{1, hired(day(1, 1))}, {1, leavesOn(day(16, 1))}}),
         withMonthlyBonus({{1, hired(day(1, 1))},
                           {2, leavesOn(day(16, 1))},
                           {2, furtherPayslip(true)},
                           {3, furtherPayslip(false)}})},
        {"the same after an illness, which is learnt with the departure",
         withMonthlyBonus({{1, hired(day(1, 1))},
                           {4, illAsPlanned({day(13, 4), day(15, 4)})},
                           {4, leavesOn(day(16, 4))}}),
         withMonthlyBonus({{1, hired(day(1, 1))},
                           {5, leavesOn(day(16, 4))},
                           {5, furtherPayslip(true)},
                           {5, illAsPlanned({day(13, 4), day(15, 4)})},
                           {6, furtherPayslip(false)}})},
        {"a monthly bonus and an illness on the last days, on time or after the last payslip",
         withMonthlyBonus(season({day(1, 1), day(31, 1)}, {day(28, 1), day(31, 1)}, 1)),
         withMonthlyBonus(season({day(1, 1), day(31, 1)}, {day(28, 1), day(31, 1)}, 2)),
         "Le salaire brut est négatif", 1, true},
        {"the same for an unpaid day within a month of which he left",
         withMonthlyBonus(season({day(2, 2), day(17, 4)}, {day(16, 4), day(16, 4)}, 4, "0100")),
         withMonthlyBonus(season({day(2, 2), day(17, 4)}, {day(16, 4), day(16, 4)}, 5, "0100")),
         "Le salaire brut est négatif", 1, true},
        {"a second contract that follows, or a departure taken back whose leave stays paid",
         {{1, hired(day(1, 1), 5, 6000)},
          {4, leavesOn(day(15, 4))},
          {5, hireDateIs(day(16, 4))},
          {5, paidAlone({day(16, 4), day(30, 4)})}},
         {{1, hired(day(1, 1), 5, 6000)},
          {4, leavesOn(day(15, 4))},
          {5, leavesOn(0)},
          {5, typed(congesDuDepart, Element::Nombre, 0)},
          {5, paidAlone({day(16, 4), day(30, 4)})}}},
        {"a second contract in the same month, with or without a history of the first",
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(15, 4))},
          {4, closesAlone},
          {4, hireDateIs(day(16, 4))}},
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(15, 4))},
          {4, closesAlone},
          {4, returnsWithoutHistory(day(16, 4))}}},
        {"the salary of a second season, told with it or after its first payslip", secondSeason(),
         secondSeason(100), "tapez 100,00", 1, true},
        {"a departure in a period from the 26th, told before or after the period",
         {{1, hired(day(1, 1))},
          {4, periodIs({day(1, 4), day(25, 4)})},
          {5, leavesOn(day(20, 5))},
          {5, periodIs({day(26, 4), day(20, 5)})}},
         {{1, hired(day(1, 1))},
          {4, periodIs({day(1, 4), day(25, 4)})},
          {5, periodIs({day(26, 4), day(25, 5)})},
          {5, leavesOn(day(20, 5))}}},
        {"a departure taken back",
         {{1, hired(day(1, 1))}},
         {{1, hired(day(1, 1))}, {4, leavesOn(day(15, 4))}, {5, leavesOn(0)}},
         "du 16/04/2026 au 30/04/2026"},
        {"a departure put off",
         {{1, hired(day(1, 1))}, {5, leavesOn(day(22, 5))}},
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(15, 4))},
          {5, leavesOn(day(22, 5))},
          {5, paidAlone({day(16, 4), day(30, 4)})}}},
        {"a fixed-term contract, or one that was prolonged after its end was paid",
         fixedTerm(day(1, 1), {day(31, 5)}), fixedTerm(day(1, 1), {day(30, 4), day(31, 5)})},
        {"the same, with a bonus before the first end",
         withBonus(4, fixedTerm(day(1, 1), {day(31, 5)})),
         withBonus(4, fixedTerm(day(1, 1), {day(30, 4), day(31, 5)}))},
        {"the same, over the end of a leave year", fixedTerm(day(1, 1), {day(31, 12)}),
         fixedTerm(day(1, 1), {day(31, 3), day(31, 12)})},
        {"the same, whose leave year ends with whole days", fixedTerm(day(1, 2), {day(31, 12)}),
         fixedTerm(day(1, 2), {day(30, 4), day(31, 12)})},
        {"the same, whose first end came within a month", fixedTerm(day(16, 4), {day(16, 5)}),
         fixedTerm(day(16, 4), {day(30, 4), day(16, 5)})},
        {"the same, put off within a month that is closed",
         {{1, hired(day(1, 1))}, {1, fixedTermUntil(day(24, 4))}, {4, leavesOn(day(24, 4), "FIN")}},
         {{1, hired(day(1, 1))},
          {1, fixedTermUntil(day(15, 4))},
          {4, leavesOn(day(15, 4), "FIN")},
          {5, fixedTermUntil(day(24, 4))},
          {5, leavesOn(day(24, 4), "FIN")},
          {5, furtherPayslip(true)},
          {5, paidAlone({day(16, 4), day(24, 4)})},
          {5, furtherPayslip(false)}}},
        {"the same, whose further payslip stays open for the rest of the month",
         endsOn(day(1, 1), day(24, 4)), endsLater(day(1, 1), day(15, 4), day(24, 4))},
        {"the same for a contract of some weeks", endsOn(day(3, 4), day(24, 4)),
         endsLater(day(3, 4), day(15, 4), day(24, 4))},
        {"the same, over the end of a leave year", endsOn(day(4, 5), day(22, 5)),
         endsLater(day(4, 5), day(15, 5), day(22, 5))},
        {"a departure put off by a week that makes four months whole",
         {{1, hired(day(1, 1))}, {9, leavesOn(day(18, 9))}},
         {{1, hired(day(1, 1))},
          {9, leavesOn(day(11, 9))},
          {10, leavesOn(day(18, 9))},
          {10, furtherPayslip(true)},
          {10, paidAlone({day(12, 9), day(18, 9)})},
          {10, furtherPayslip(false)}}},
        {"the same in December, learnt in January",
         {{1, hired(day(1, 1))}, {12, leavesOn(day(22, 12))}},
         {{1, hired(day(1, 1))},
          {12, leavesOn(day(15, 12))},
          {13, leavesOn(day(22, 12))},
          {13, furtherPayslip(true)},
          {13, paidAlone({day(16, 12), day(22, 12)})},
          {13, furtherPayslip(false)}}},
        {"a departure that was paid some days after the start, as the leave year ended, and "
         "taken "
         "back",
         {{5, hired(day(28, 5))}, {12, leavesOn(day(31, 12))}},
         {{5, hired(day(28, 5))},
          {5, leavesOn(day(31, 5))},
          {6, leavesOn(0)},
          {12, leavesOn(day(31, 12))}},
         "Son départ du 31/05/2026 a changé",
         1,
         true},
        {"a contract of some days, or one that was prolonged after its end was paid",
         fixedTerm(day(20, 4), {day(8, 5)}), fixedTerm(day(20, 4), {day(30, 4), day(8, 5)})},
        {"a contract some weeks after another one, on time or learnt late",
         {{1, hired(day(1, 1))}, {3, leavesOn(day(31, 3))}, {4, hireDateIs(day(13, 4))}},
         {{1, hired(day(1, 1))},
          {3, leavesOn(day(31, 3))},
          {5, hireDateIs(day(13, 4))},
          {5, paidAlone({day(13, 4), day(30, 4)})}}},
        {"the default scale of income tax, on one payslip or on two",
         {{1, hired(day(1, 1), defaultScale)}},
         {{1, hired(day(1, 1), defaultScale)}, {4, paidAlone({day(1, 4), day(15, 4)})}}},
        {"a bonus with the last payslip, or on a further one",
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(30, 4))},
          {4, typed(310, Element::MontantSalarial, 400)}},
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(30, 4))},
          {5, furtherPayslip(true)},
          {5, typed(310, Element::MontantSalarial, 400)},
          {6, furtherPayslip(false)}}},
        {"the same, in the year after",
         {{1, hired(day(1, 1))},
          {12, leavesOn(day(31, 12))},
          {12, typed(310, Element::MontantSalarial, 400)}},
         {{1, hired(day(1, 1))},
          {12, leavesOn(day(31, 12))},
          {13, furtherPayslip(true)},
          {13, typed(310, Element::MontantSalarial, 400)},
          {14, furtherPayslip(false)}}},
        {"an absence on the month's payslip, or on the second of the month",
         {{1, hired(day(1, 1))}, {3, absentOn(day(20, 3))}},
         {{1, hired(day(1, 1))},
          {3, paidAlone({day(1, 3), day(15, 3)})},
          {3, absentOn(day(20, 3))}}},
        {"the same, learnt once the whole month was paid",
         {{1, hired(day(1, 1))}, {3, absentOn(day(20, 3))}},
         {{1, hired(day(1, 1))}, {3, closedAloneOn(day(15, 3))}, {3, absentOn(day(20, 3))}}},
        {"a stoppage, or a longer one whose second week is then given back",
         {{1, hired(day(1, 1), 5, 5000)}, {7, illFor({day(6, 7), day(10, 7)}, 35)}},
         {{1, hired(day(1, 1), 5, 5000)},
          {7, illFor({day(6, 7), day(17, 7)}, 70)},
          {7, paidAlone({day(1, 7), day(20, 7)})},
          {7, illFor({day(13, 7), day(17, 7)}, -35)}}},
        {"no stoppage, or one of a week that is then given back",
         {{1, hired(day(1, 1), 5, 5000)}},
         {{1, hired(day(1, 1), 5, 5000)},
          {7, illFor({day(6, 7), day(10, 7)}, 35)},
          {7, paidAlone({day(1, 7), day(20, 7)})},
          {7, illFor({day(6, 7), day(10, 7)}, -35)}}},
        {"no lateness, or an hour of it that is given back a month later",
         {{1, hired(day(1, 1), 5, 5000)}},
         {{1, hired(day(1, 1), 5, 5000)},
          {3, absentOn(day(10, 3), 1)},
          {4, absentOn(day(10, 3), -1)}}},
        {"a part-timer's extra hours on time, or a month late with the pay of both lines",
         {{1, hired(day(1, 1))},
          {1, hoursAre(104, 1352)},
          {3, typed(extraHours, 6)},
          {4, typed(extraHours, 8)}},
         {{1, hired(day(1, 1))},
          {1, hoursAre(104, 1352)},
          {4, typed(extraHours, 14)},
          {4, typed(220, Element::MontantSalarial, 200.2)},
          {4, typed(230, Element::MontantSalarial, 0)}}},
        {"a stoppage of two months on time, or learnt in the second, which also pays a bonus",
         {{1, hired(day(1, 1))},
          {2, illAsPlanned({day(3, 2), day(30, 3)})},
          {3, typed(310, Element::MontantSalarial, 3000)}},
         {{1, hired(day(1, 1))},
          {3, illAsPlanned({day(3, 2), day(30, 3)})},
          {3, typed(310, Element::MontantSalarial, 3000)}}},
        {"an absence, or one of February too that is given back beside it",
         {{1, hired(day(1, 1))}, {4, illFor({day(13, 4), day(17, 4)}, 35)}},
         {{1, hired(day(1, 1))},
          {2, illFor({day(16, 2), day(20, 2)}, 35)},
          {4, illFor({day(16, 2), day(20, 2)}, -35)},
          {4, illFor({day(13, 4), day(17, 4)}, 35)}}},
        {"no stoppage, or one of February that is regularised in April",
         {{1, hired(day(1, 1))}},
         {{1, hired(day(1, 1))}, {2, stopped({day(2, 2), day(13, 2)})}, {4, givesItsHoursBack}}},
        {"a stoppage learnt late, and another planning since or not",
         {{1, hired(day(1, 1), 5, 5000)}, {7, illAsPlanned({day(22, 6), day(30, 6)})}},
         {{1, hired(day(1, 1), 5, 5000)},
          {7, followsAnotherPlanning(shortWeeks)},
          {7, illAsPlanned({day(22, 6), day(30, 6)})}},
         "Son planning a 28,00 heures par semaine, et son contrat 35,00",
         8,
         true},
        {"a departure at the end of a month, on time or learnt late",
         {{1, hired(day(1, 1))}, {4, leavesOn(day(30, 4))}},
         {{1, hired(day(1, 1))},
          {5, leavesOn(day(30, 4))},
          {5, furtherPayslip(true)},
          {6, furtherPayslip(false)}}},
        {"a raise on time, or the month after",
         {{1, hired(day(1, 1))}, {4, salaryIs(2700)}},
         {{1, hired(day(1, 1))},
          {5, salaryIs(2700)},
          {5, typed(100, Element::MontantSalarial, 2900)}}},
        {"a raise, or one before the type of salary was changed by mistake",
         {{1, hired(day(1, 1))}, {4, salaryIs(2700)}},
         {{1, hired(day(1, 1))},
          {4, salaryIs(2700)},
          {4, salaryTypeIs(TypeSalaire::Horaire)},
          {4, salaryTypeIs(0)}}},
        {"leave before he was paid by the month, on time or late",
         {{1, hired(day(1, 1))},
          {1, paidByTheHour(15)},
          {4, onLeave({day(13, 4), day(18, 4)})},
          {5, paidByTheMonth(2800)}},
         {{1, hired(day(1, 1))},
          {1, paidByTheHour(15)},
          {5, paidByTheMonth(2800)},
          {5, onLeave({day(13, 4), day(18, 4)})}}},
        {"leave before he was paid by the hour, on time or late",
         {{1, hired(day(1, 1))}, {4, onLeave({day(13, 4), day(18, 4)})}, {5, paidByTheHour(18)}},
         {{1, hired(day(1, 1))}, {5, paidByTheHour(18)}, {5, onLeave({day(13, 4), day(18, 4)})}}},
        {"an absence before he was paid by the month, on time or late",
         {{1, hired(day(1, 1))},
          {1, paidByTheHour(15)},
          {4, awayAsPlanned("0100", {day(13, 4), day(15, 4)})},
          {5, paidByTheMonth(2800)}},
         {{1, hired(day(1, 1))},
          {1, paidByTheHour(15)},
          {5, paidByTheMonth(2800)},
          {5, awayAsPlanned("0100", {day(13, 4), day(15, 4)})}}},
        {"an absence before he was paid by the hour in mid-month, on time or late",
         {{1, hired(day(1, 1))},
          {4, awayAsPlanned("0100", {day(13, 4), day(15, 4)})},
          {4, paidAlone({day(1, 4), day(15, 4)})},
          {4, paidByTheHour(18)}},
         {{1, hired(day(1, 1))},
          {4, paidAlone({day(1, 4), day(15, 4)})},
          {4, paidByTheHour(18)},
          {4, awayAsPlanned("0100", {day(13, 4), day(15, 4)})}}},
        {"shorter hours on time, or the month after",
         {{1, hired(day(1, 1))}, {4, hoursAre(121.33, 2000)}},
         {{1, hired(day(1, 1))},
          {5, hoursAre(121.33, 2000)},
          {5, typed(100, Element::MontantSalarial, 1500)},
          {5, typed(Cumul::HeuresPeriode, 121.33 - (151.67 - 121.33))}}},
        {"the hours of a month typed before those of the contract, or after them",
         {{1, hired(day(1, 1))},
          {4, hoursAre(121.33, 2000)},
          {4, typed(Cumul::HeuresPeriode, 100)}},
         {{1, hired(day(1, 1))},
          {4, typed(Cumul::HeuresPeriode, 100)},
          {4, hoursAre(121.33, 2000)}}},
        {"another site on time, or the month after",
         {{1, hired(day(1, 1))}, {4, worksElsewhereFrom(day(1, 4))}},
         {{1, hired(day(1, 1))}, {5, worksElsewhereFrom(day(1, 4))}}},
        {"an advance that is taken back, or forgotten until the calculation names it",
         {{1, hired(day(1, 1))}, {4, advanced(300)}, {4, integratesAdvance}},
         {{1, hired(day(1, 1))}, {4, advanced(300)}, {4, integratesAdvance, apresLeCalcul}},
         "Un acompte versé n'est pas retenu",
         1,
         true},
        {"a loan that is stopped, or only once a payslip has missed its instalment",
         {{1, hired(day(1, 1))},
          {1, borrows},
          {4, asleep(true)},
          {4, loanIs(DecisionPret::Arret, day(1, 4))},
          {5, asleep(false)}},
         {{1, hired(day(1, 1))},
          {1, borrows},
          {4, asleep(true)},
          {5, asleep(false)},
          {5, loanIs(DecisionPret::Arret, day(1, 5))}}},
        {"a loan repaid in part, or stopped before that",
         {{1, hired(day(1, 1))},
          {1, borrows},
          {4, loanIs(DecisionPret::RemboursementPartiel, day(1, 4), 150)}},
         {{1, hired(day(1, 1))},
          {1, borrows},
          {4, loanIs(DecisionPret::Arret, day(1, 4))},
          {6, loanIs(DecisionPret::RemboursementPartiel, day(1, 6), 150)}}},
        {"asleep for two months, or asleep by mistake before",
         {{1, hired(day(1, 1))}, {4, asleep(true)}, {6, asleep(false)}},
         {{1, hired(day(1, 1))},
          {3, asleep(true)},
          {3, asleep(false)},
          {4, asleep(true)},
          {6, asleep(false)}}},
        {"away in a month without work, told then or later",
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {4, awayAsPlanned("0100", {day(13, 4), day(17, 4)})},
          {5, asleep(false)}},
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {5, asleep(false)},
          {5, awayAsPlanned("0100", {day(13, 4), day(17, 4)})}}},
        {"asleep for a month, or also away in it",
         {{1, hired(day(1, 1))}, {4, asleep(true)}, {5, asleep(false)}},
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {5, asleep(false)},
          {5, awayAsPlanned("0100", {day(13, 4), day(17, 4)})}}},
        {"the same since the month before",
         {{1, hired(day(1, 1))},
          {3, awayAsPlanned("0100", {day(30, 3), day(10, 4)})},
          {4, asleep(true)},
          {5, asleep(false)}},
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {5, asleep(false)},
          {5, awayAsPlanned("0100", {day(30, 3), day(10, 4)})}}},
        {"the same until the month after",
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {4, awayAsPlanned("0100", {day(20, 4), day(6, 5)})},
          {5, asleep(false)}},
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {5, asleep(false)},
          {5, awayAsPlanned("0100", {day(20, 4), day(6, 5)})}}},
        {"leave in a month without work, of which nobody withholds anything, or so by itself",
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {5, asleep(false)},
          {5, awayAsPlanned("0200", {day(13, 4), day(18, 4)})},
          {5, typed(500, Element::MontantSalarial, 0)}},
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {5, asleep(false)},
          {5, awayAsPlanned("0200", {day(13, 4), day(18, 4)})}}},
        {"the same told then",
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {4, awayAsPlanned("0200", {day(13, 4), day(18, 4)})},
          {5, asleep(false)}},
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {5, asleep(false)},
          {5, awayAsPlanned("0200", {day(13, 4), day(18, 4)})}}},
        {"a day that he worked in a month without work, typed or clocked",
         asleepInJuly({{8, typed(Rubrique::AuDelaDuPlanning, Element::Nombre, 7)}}),
         asleepInJuly({{8, clocked({{day(15, 7), 9 * 60, 16 * 60}})}})},
        {"two days of it, the second by another file",
         asleepInJuly({{8, typed(Rubrique::AuDelaDuPlanning, Element::Nombre, 14)}}),
         asleepInJuly({{8, clocked({{day(15, 7), 9 * 60, 16 * 60}})},
                       {8, clocked({{day(16, 7), 9 * 60, 16 * 60}})}})},
        {"its public holiday, which his team is paid twice",
         asleepInJuly({{8, followsAnotherPlanning(onHolidaysToo)},
                       {8, typed(Rubrique::AuDelaDuPlanning, Element::Nombre, 14)}}),
         asleepInJuly({{7, followsAnotherPlanning(onHolidaysToo)},
                       {8, clocked({{day(14, 7), 9 * 60, 16 * 60}})}})},
        {"the same of somebody whose team has it off",
         asleepInJuly({{8, typed(Rubrique::AuDelaDuPlanning, Element::Nombre, 18)}}),
         asleepInJuly({{8, clocked({{day(14, 7), 9 * 60, 18 * 60}})}})},
        {"a public holiday that he worked in an unpaid week, which is told in parts or at once",
         {{1, hired(day(1, 1))},
          {7, awayAsPlanned("0100", {day(13, 7), day(13, 7)})},
          {7, awayAsPlanned("0100", {day(15, 7), day(17, 7)})},
          {7, clocked({{day(14, 7), 9 * 60, 16 * 60}})}},
         {{1, hired(day(1, 1))},
          {7, awayAsPlanned("0100", {day(13, 7), day(17, 7)})},
          {7, clocked({{day(14, 7), 9 * 60, 16 * 60}})}},
         "7,00 h pointées ou tapées le 14/07/2026",
         1,
         true},
        {"one that he worked by the hour, clocked or typed",
         hourly({{1, hired(day(1, 1))}, {7, typed(publicHolidays, Element::Nombre, 7)}}),
         hourly({{1, hired(day(1, 1))}, {7, clocked({{day(14, 7), 9 * 60, 16 * 60}})}})},
        {"a week of short days, on its first payslip or corrected later",
         asleepInJuly({{8, clockedWeek(5)}}),
         asleepInJuly({{8, clockedWeek(9)}, {9, clockedWeek(5)}})},
        {"a week of long days, learnt sooner or later", asleepInJuly({{8, clockedWeek(9)}}),
         asleepInJuly({{9, clockedWeek(9)}})},
        {"a day of work in that month of an hourly wage, typed or clocked",
         hourly(asleepInJuly({{8, typed(Rubrique::AuDelaDuPlanning, Element::Nombre, 7)}})),
         hourly(asleepInJuly({{8, clocked({{day(15, 7), 9 * 60, 16 * 60}})}}))},
        {"an absence of March, told while he slept or since",
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {4, awayAsPlanned("0100", {day(9, 3), day(13, 3)})},
          {5, asleep(false)}},
         {{1, hired(day(1, 1))},
          {4, asleep(true)},
          {5, asleep(false)},
          {5, awayAsPlanned("0100", {day(9, 3), day(13, 3)})}}},
        {"leave by the hour in a month without work, or since",
         byTheHour({{4, asleep(true)},
                    {5, asleep(false)},
                    {5, typed(Cumul::HeuresPeriode, 50)},
                    {5, awayAsPlanned("0200", {day(18, 5), day(23, 5)})}}),
         byTheHour({{4, asleep(true)},
                    {5, asleep(false)},
                    {5, typed(Cumul::HeuresPeriode, 50)},
                    {5, awayAsPlanned("0200", {day(13, 4), day(18, 4)})}})},
        {"an absence that is learnt in a month of few hours, on time or late",
         byTheHour({{3, typed(Cumul::HeuresPeriode, 47.6)},
                    {3, awayAsPlanned("0100", {day(9, 3), day(13, 3)})},
                    {4, typed(Cumul::HeuresPeriode, 36)}}),
         byTheHour({{3, typed(Cumul::HeuresPeriode, 61.6)},
                    {4, typed(Cumul::HeuresPeriode, 36)},
                    {4, awayAsPlanned("0100", {day(9, 3), day(13, 3)})}}),
         "si vous les en aviez ôtées, remettez-les", 1, true},
        {"one that goes on for all of the next month, on time or late",
         byTheHour({{3, typed(Cumul::HeuresPeriode, 28)},
                    {3, awayAsPlanned("0100", {day(16, 3), day(30, 4)})},
                    {4, typed(310, Element::MontantSalarial, 1000)},
                    {4, typed(Cumul::HeuresPeriode, 0)}}),
         byTheHour({{3, typed(Cumul::HeuresPeriode, 61.6)},
                    {4, typed(310, Element::MontantSalarial, 1000)},
                    {4, typed(Cumul::HeuresPeriode, 0)},
                    {4, awayAsPlanned("0100", {day(16, 3), day(30, 4)})}})},
        {"a fixed-term contract that ends, with and without a departure",
         {{1, hired(day(1, 1))}, {1, fixedTermUntil(day(31, 3))}, {3, leavesOn(day(31, 3), "FIN")}},
         {{1, hired(day(1, 1))}, {1, fixedTermUntil(day(31, 3))}},
         "finit le 31/03/2026",
         ToldLives::lastMonth - 2},
        // Easter Monday and four days of May are public holidays.
        {"a clocked season with a planning, or without", clockedSeason({.planning = fiveDays}),
         clockedSeason({})},
        {"a clocked season with leave over a public holiday",
         clockedSeason({fiveDays, "0200", {day(4, 5), day(9, 5)}, 5}),
         clockedSeason({nullptr, "0200", {day(4, 5), day(9, 5)}, 5})},
        {"a clocked season with an accident over a public holiday",
         clockedSeason({fiveDays, "0120", {day(4, 5), day(10, 5)}, 5}),
         clockedSeason({nullptr, "0120", {day(4, 5), day(10, 5)}, 5})},
        {"a part-time season of evenings, or of days", partTimeSeason(18 * 60),
         partTimeSeason(9 * 60)},
        {"a clocked season that rests on other days",
         clockedSeason({.planning = fromWednesday, .daysOff = startOfTheWeek}),
         clockedSeason({.daysOff = startOfTheWeek})},
        {"its leave, with the days off after it or without them",
         clockedSeason({.planning = fromWednesday,
                        .nature = "0200",
                        .absence = {day(11, 3), day(15, 3)},
                        .told = 3,
                        .daysOff = startOfTheWeek}),
         clockedSeason({.nature = "0200",
                        .absence = {day(11, 3), day(17, 3)},
                        .told = 3,
                        .daysOff = startOfTheWeek})},
        {"its leave over a public holiday",
         clockedSeason({.planning = untilWednesday,
                        .nature = "0200",
                        .absence = {day(23, 5), day(27, 5)},
                        .told = 5,
                        .daysOff = endOfTheWeek}),
         clockedSeason({.nature = "0200",
                        .absence = {day(23, 5), day(27, 5)},
                        .told = 5,
                        .daysOff = endOfTheWeek})},
        {"its accident of several weeks",
         clockedSeason({.planning = untilWednesday,
                        .nature = "0120",
                        .absence = {day(7, 3), day(19, 4)},
                        .told = 3,
                        .daysOff = endOfTheWeek}),
         clockedSeason({.nature = "0120",
                        .absence = {day(7, 3), day(19, 4)},
                        .told = 3,
                        .daysOff = endOfTheWeek})},
        {"its illness",
         clockedSeason({.planning = fromWednesday,
                        .nature = "0110",
                        .absence = {day(22, 4), day(26, 4)},
                        .told = 4,
                        .daysOff = startOfTheWeek}),
         clockedSeason({.nature = "0110",
                        .absence = {day(22, 4), day(28, 4)},
                        .told = 4,
                        .daysOff = startOfTheWeek})},
        {"leave of a clocked season on time, or late",
         clockedSeason({nullptr, "0200", {day(2, 3), day(7, 3)}, 3}),
         clockedSeason({nullptr, "0200", {day(2, 3), day(7, 3)}, 4}), silentWeek, 1, true},
        {"the same in its second month, and learnt with its end",
         clockedSeason({nullptr, "0200", {day(16, 2), day(19, 2)}, 2, day(31, 3)}),
         clockedSeason({nullptr, "0200", {day(16, 2), day(19, 2)}, 3, day(31, 3)})},
        {"an illness of a clocked season on time, or late",
         clockedSeason({nullptr, "0110", {day(13, 4), day(17, 4)}, 4}),
         clockedSeason({nullptr, "0110", {day(13, 4), day(17, 4)}, 5}), silentWeek, 1, true},
        {"an unpaid week of a clocked season on time, or late",
         clockedSeason({nullptr, "0100", {day(13, 4), day(17, 4)}, 4}),
         clockedSeason({nullptr, "0100", {day(13, 4), day(17, 4)}, 5}), silentWeek, 1, true},
        {"a clocked season of long days that ends in mid-week, on time or late",
         clockedSeason({.left = day(4, 3), .longerDays = 2}),
         clockedSeason({.told = 4, .left = day(4, 3), .longerDays = 2})},
        {"the same with a planning",
         clockedSeason({.planning = fiveDays, .left = day(4, 3), .longerDays = 2}),
         clockedSeason({.planning = fiveDays, .told = 4, .left = day(4, 3), .longerDays = 2}),
         "Le salaire brut est négatif", 1, true},
        {"an unpaid week of a clocked season of long days, on time or late",
         clockedSeason({nullptr, "0100", {day(2, 3), day(8, 3)}, 3, day(31, 5), 1}),
         clockedSeason({nullptr, "0100", {day(2, 3), day(8, 3)}, 4, day(31, 5), 1}), silentWeek, 1,
         true},
        {"overtime that was clocked on time or a month late, before a leave",
         clockedSaturdays(day(20, 6), 6), clockedSaturdays(day(20, 6), 7)},
        {"last month's overtime that the payslip of the leave pays",
         clockedSaturdays(day(25, 7), 7), clockedSaturdays(day(25, 7), 8)},
        {"an illness within a leave that has a public holiday, on time or late",
         worksOnHolidays({{4, awayAsPlanned("0200", {day(27, 4), day(9, 5)})},
                          {4, stopped({day(28, 4), day(2, 5)})}}),
         worksOnHolidays({{4, awayAsPlanned("0200", {day(27, 4), day(9, 5)})},
                          {5, stopped({day(28, 4), day(2, 5)})}})},
        {"a leave moved to a week with a public holiday, on time or late",
         worksOnHolidays({{5, awayAsPlanned("0200", {day(4, 5), day(9, 5)})}}),
         worksOnHolidays({{4, awayAsPlanned("0200", {day(13, 4), day(18, 4)})},
                          {5, leaveGivenBack({day(13, 4), day(18, 4)}, 6)},
                          {5, awayAsPlanned("0200", {day(4, 5), day(9, 5)})}})},
        {"a leave moved from such a week to the next, on time or late",
         worksOnHolidays({{7, awayAsPlanned("0200", {day(20, 7), day(25, 7)})}}),
         worksOnHolidays({{7, awayAsPlanned("0200", {day(13, 7), day(18, 7)})},
                          {8, leaveGivenBack({day(13, 7), day(18, 7)}, 6)},
                          {8, awayAsPlanned("0200", {day(20, 7), day(25, 7)})}})},
        {"a leave that ends before its public holiday after all, on time or late",
         worksOnHolidays({{7, awayAsPlanned("0200", {day(6, 7), day(11, 7)})}}),
         worksOnHolidays({{7, awayAsPlanned("0200", {day(6, 7), day(18, 7)})},
                          {8, leaveGivenBack({day(13, 7), day(18, 7)}, 6)}})},
        {"a leave shortened after its public holiday, on time or late",
         worksOnHolidays({{7, awayAsPlanned("0200", {day(13, 7), day(18, 7)})}}),
         worksOnHolidays({{7, awayAsPlanned("0200", {day(13, 7), day(25, 7)})},
                          {8, leaveGivenBack({day(20, 7), day(25, 7)}, 6)}})},
        {"a leave prolonged over a public holiday, on time or late",
         worksOnHolidays({{7, awayAsPlanned("0200", {day(6, 7), day(18, 7)})}}),
         worksOnHolidays({{7, awayAsPlanned("0200", {day(6, 7), day(11, 7)})},
                          {8, awayAsPlanned("0200", {day(13, 7), day(18, 7)})}})},
        {"an illness after the public holiday of a leave, on time or late",
         worksOnHolidays({{7, awayAsPlanned("0200", {day(13, 7), day(18, 7)})},
                          {7, stopped({day(15, 7), day(18, 7)})}}),
         worksOnHolidays({{7, awayAsPlanned("0200", {day(13, 7), day(18, 7)})},
                          {8, stopped({day(15, 7), day(18, 7)})}})},
        {"an illness within a leave after three months of overtime, on time or late",
         illInLeaveAfterOvertime(8), illInLeaveAfterOvertime(9)},
        {"a raise in the last month of a fixed term, on time or after its last payslip",
         isOwedABonusLater(raisedBeforeHisEnd(day(1, 7))),
         isOwedABonusLater(raisedBeforeHisEnd(day(1, 7), 121)), "tapez 121,00", 1, true},
        {"the same in the month before", isOwedABonusLater(raisedBeforeHisEnd(day(15, 6))),
         isOwedABonusLater(raisedBeforeHisEnd(day(15, 6), 187)), "tapez 187,01", 1, true},
        {"the same when he resigns, and his leave has the price of his salary",
         isOwedABonusLater(raisedBeforeHisEnd(day(1, 7), {}, resigns(day(24, 7)))),
         isOwedABonusLater(raisedBeforeHisEnd(day(1, 7), 147.49, resigns(day(24, 7)))),
         "tapez 147,49", 1, true},
        {"overtime before a departure, or learnt once that is closed and all are calculated",
         {{1, hired(day(1, 1))}, {4, longDays}, {4, leavesOn(day(15, 4))}},
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(15, 4))},
          {4, closesAlone},
          {4, longDays},
          {4, furtherPayslip(true), apresLeCalcul},
          {5, furtherPayslip(false)}}},
        {"the same with a further payslip that is asked for once the month is closed",
         {{1, hired(day(1, 1))}, {4, longDays}, {4, leavesOn(day(15, 4))}},
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(15, 4))},
          {4, closesAlone},
          {4, longDays},
          {5, furtherPayslip(true)},
          {6, furtherPayslip(false)}}},
        {"the same when that is a month after they were learnt",
         {{1, hired(day(1, 1))}, {4, longDays}, {4, leavesOn(day(15, 4))}},
         {{1, hired(day(1, 1))},
          {4, leavesOn(day(15, 4))},
          {5, longDays},
          {6, furtherPayslip(true)},
          {7, furtherPayslip(false)}}},
        {"the same when some of the leave is taken in advance",
         clockedSaturdays(day(25, 7), 7, day(22, 8)), clockedSaturdays(day(25, 7), 8, day(22, 8))},
        {"leave over two months, on time or learnt in the second one",
         clockedBeforeLeave(day(1, 6), 0, {day(27, 8), day(5, 9)}, 8),
         clockedBeforeLeave(day(1, 6), 0, {day(27, 8), day(5, 9)}, 9)},
        {"an absence before a departure, on time or learnt after it: its income tax comes back",
         after({{1, hired(day(1, 1), 10)}}, awayBeforeHeLeft("0100", {day(17, 8), day(28, 8)}, 8)),
         after({{1, hired(day(1, 1), 10)}}, awayBeforeHeLeft("0100", {day(17, 8), day(28, 8)}, 9)),
         "Le salaire brut est négatif", 1, true},
        {"the same of an illness",
         after({{1, hired(day(1, 1), 10)}}, awayBeforeHeLeft("0110", {day(17, 8), day(21, 8)}, 8)),
         after({{1, hired(day(1, 1), 10)}}, awayBeforeHeLeft("0110", {day(17, 8), day(21, 8)}, 9)),
         "Le salaire brut est négatif", 1, true},
        {"the same of an apprentice above half a minimum wage, whose CSG comes back",
         apprentice(1200, awayBeforeHeLeft("0100", {day(17, 8), day(19, 8)}, 8)),
         apprentice(1200, awayBeforeHeLeft("0100", {day(17, 8), day(19, 8)}, 9)),
         "Le salaire brut est négatif", 1, true},
        {"an apprentice's absence in July, on time or when he leaves in August",
         apprentice(900, awayBeforeHeLeft("0110", {day(7, 7), day(8, 7)}, 7)),
         apprentice(900, awayBeforeHeLeft("0110", {day(7, 7), day(8, 7)}, 8))},
        {"the same of one who is above half a minimum wage",
         apprentice(1000, awayBeforeHeLeft("0110", {day(7, 7), day(10, 7)}, 7)),
         apprentice(1000, awayBeforeHeLeft("0110", {day(7, 7), day(10, 7)}, 8))},
        {"an apprentice's departure, on time or late", apprentice(900, {{5, leavesOn(day(20, 5))}}),
         apprentice(
             900,
             {{6, leavesOn(day(20, 5))}, {6, furtherPayslip(true)}, {7, furtherPayslip(false)}})},
        {"a departure within a leave, on time or late", leavesWithinLeave(8),
         leavesWithinLeave(9, day(22, 8))},
        {"one on the last day of a leave, on time or late", leavesWithinLeave(8),
         leavesWithinLeave(9)},
        {"one on the Friday that ends a leave, on time or late",
         leavesAfterLeave({{5, leavesOn(day(29, 5))}}),
         leavesAfterLeave(
             {{6, leavesOn(day(29, 5))}, {6, furtherPayslip(true)}, {7, furtherPayslip(false)}})},
        {"the same that is taken back before it is closed", leavesAfterLeave({}),
         leavesAfterLeave({{6, leavesOn(day(29, 5))},
                           {6, furtherPayslip(true)},
                           {6, leavesOn(0), apresLeCalcul}})},
        {"a long day in the week of a departure that is taken back", staysAfterALongDay({}),
         staysAfterALongDay({{4, leavesOn(day(30, 4))}, {5, leavesOn(0)}}), "a changé", 1, true},
        {"the same of a fixed term that is prolonged",
         staysAfterALongDay({{4, fixedTermUntil(day(30, 6))}, {6, leavesOn(day(30, 6), "FIN")}}),
         staysAfterALongDay({{4, fixedTermUntil(day(30, 4))},
                             {4, leavesOn(day(30, 4), "FIN")},
                             {5, leavesOn(0)},
                             {5, fixedTermUntil(day(30, 6))},
                             {6, leavesOn(day(30, 6), "FIN")}})},
        {"a clocked season that ends before a public holiday, on time or late",
         clockedSeason({.left = day(2, 4)}), clockedSeason({.told = 5, .left = day(2, 4)})},
    };
    return all;
}

// --- Their comparison

void expectSamePay()
{
    std::vector<Employe> employes;
    for (const Vie& vie : lives()) {
        for (const Recit* recit : {&vie.recit, &vie.autreRecit})
            employes.push_back(
                {QString::number(employes.size() + 1).rightJustified(4, '0'), *recit});
    }
    const QScopedValueRollback arrears(calculDuRappel(), CalculDuRappel(rappelDeSalaire));
    ToldLives company;
    forgetDatesOfRates();
    const auto sites = openFile<F_ETA>();
    ASSERT_TRUE(ChercheEtablissement(sites, codeEtablissementPrincipal));
    sites->ET_Code = otherSite;
    ASSERT_TRUE(written(SCREER(sites)));
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true)); // it has the public holidays
    createPlanning(QString(fromWednesday).toInt(), startOfTheWeek);
    createPlanning(QString(untilWednesday).toInt(), endOfTheWeek);
    teamsWorkOnHolidays();
    company.play(employes);
    for (std::size_t rank = 0; rank < lives().size(); ++rank) {
        const Vie& vie = lives()[rank];
        SCOPED_TRACE(vie.nom);
        const Employe& one = employes[2 * rank];
        const Employe& other = employes[2 * rank + 1];
        EXPECT_EQ(one.remarques.join('\n').toStdString(), "");
        const QString remarques = other.remarques.join('\n');
        if (vie.remarque)
            EXPECT_EQ(remarques.count(vie.remarque), vie.fois) << remarques.toStdString();
        else
            EXPECT_EQ(remarques.toStdString(), "");
        if (!vie.payeePareil)
            continue;
        const QStringList unlike =
            differences(figuresOf(one.matricule), figuresOf(other.matricule));
        EXPECT_TRUE(unlike.isEmpty()) << unlike.join('\n').toStdString();
    }
}

TEST(TheSameLife, IsPaidTheSame)
{
    expectSamePay();
}

// Another program has paid the first months of his leave year.
TEST(TheSameLife, IsPaidTheSameOnceTakenOver)
{
    constexpr int july = 7;
    const Geste hasEarnedJune = edited([](SaisieSalarie& saisie) {
        auto& conges = saisie.fiche.FP_Conges_;
        conges.AcquisPrecedent = 30;
        conges.ResteAPrendre = 12;
        conges.CumulsBrutPrecedent = 30000;
        conges.AcquisEnCours = 2.5;
    });
    const Recit before{{1, hired(day(1, 9, 2022))}, {1, hasEarnedJune}};
    Recit inTime = before, putOff = before, broughtForward = before;
    inTime.push_back({3, leavesOn(day(18, 9))});
    std::ranges::copy(Recit{{3, leavesOn(day(11, 9))},
                            {4, leavesOn(day(18, 9))},
                            {4, furtherPayslip(true)},
                            {4, paidAlone({day(12, 9), day(18, 9)})},
                            {4, furtherPayslip(false)}},
                      std::back_inserter(putOff));
    // Sixteen weeks are four months, also for the payslip that takes days back.
    std::ranges::copy(Recit{{3, leavesOn(day(30, 9))},
                            {4, leavesOn(day(18, 9))},
                            {4, furtherPayslip(true)},
                            {5, furtherPayslip(false)}},
                      std::back_inserter(broughtForward));
    std::vector<Employe> employes{{"0001", inTime}, {"0002", putOff}, {"0003", broughtForward}};
    ToldLives company(2026, july);
    constexpr int months = 5;
    company.play(employes, months);
    for (const char* other : {"0002", "0003"})
        EXPECT_THAT(differences(figuresOf("0001"), figuresOf(other)).join('\n').toStdString(),
                    ::testing::IsEmpty())
            << other;
}

// The year that another program has begun ends between his departure and its payslip.
TEST(TheSameLife, IsPaidTheSameOnceTheYearOfTheTakeOverIsOver)
{
    constexpr int april = 4;
    const Recit before{{1, hired(day(1, 9, 2022))}, {1, edited([](SaisieSalarie& saisie) {
                                                         auto& conges = saisie.fiche.FP_Conges_;
                                                         conges.AcquisPrecedent = 30;
                                                         conges.ResteAPrendre = 20;
                                                         conges.CumulsBrutPrecedent = 30000;
                                                         conges.AcquisEnCours = 25;
                                                     })}};
    Recit inTime = before, late = before;
    inTime.push_back({2, leavesOn(day(13, 5))});
    std::ranges::copy(
        Recit{{3, leavesOn(day(13, 5))}, {3, furtherPayslip(true)}, {4, furtherPayslip(false)}},
        std::back_inserter(late));
    std::vector<Employe> employes{{"0001", inTime}, {"0002", late}};
    ToldLives company(2026, april);
    constexpr int months = 4;
    company.play(employes, months);
    EXPECT_THAT(differences(figuresOf("0001"), figuresOf("0002")).join('\n').toStdString(),
                ::testing::IsEmpty());
}

TEST(TheSameLifeOnAServer, IsPaidTheSame)
{
    const SqlServer server;
    expectSamePay();
}

} // namespace
} // namespace ravo::test
