#include "core/payroll/remarks/payslip_remark.h"

#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/days_to_settle.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stopped_holidays.h"
#include "core/payroll/events/unclocked_days.h"
#include "core/payroll/events/uneven_year.h"
#include "core/payroll/events/ungenerated_overtime.h"
#include "core/payroll/events/usual_days.h"
#include "core/payroll/events/week_averages.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"

namespace ravo {

std::optional<Periode> wholeStay(const BulletinCalcule& bulletin)
{
    return sejourEntier(bulletin.fiche(), bulletin.periode);
}

namespace {

// What his clock gives of such days has a line of its own.
bool isPaidBeyondPlanning(const ContexteEvaluation& contexte)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::AuDelaDuPlanning);
    return rubrique &&
           LigneBulletin(*contexte.bulletin, *rubrique).valeur(Element::MontantSalarial) != 0;
}

} // namespace

// A salary is paid by the hours that were planned. Whoever came for a weekend, and has the usual
// week, would have none.
void remarkUnplannedStay(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const Byte type = bulletin.fiche().FP_Salaire_.Type;
    const bool isHourly = type == TypeSalaire::Horaire;
    const std::optional<Periode> stay = wholeStay(bulletin);
    if ((isHourly && heuresTapees(contexte)) || type == TypeSalaire::Aucun || !stay ||
        isSalaryPaid(contexte) || isPaidBeyondPlanning(contexte))
        return;
    const auto isPaidAlready = [&] {
        const JoursPayes payes(contexte.donnees->file<F_HAFF>(), contexte.salarie->SA_No_Salarie,
                               stay->debut);
        return payes.manquants(*stay).empty();
    };
    if (HeuresPrevues(contexte, *stay).somme(*stay, HeuresPrevues::CommeLesAutresJours) == 0 &&
        !isPaidAlready())
        bulletin.say(isHourly ? u"CALHSP" : u"CAL111", FormateDate(stay->debut),
                     FormateDate(stay->fin));
}

namespace {

// Learnt once the month was closed, such a day is missed by nobody as long as it has no hours.
bool isOnThisPayslip(const BulletinCalcule& bulletin, DayNumber arrivee)
{
    if (!isBefore(arrivee, bulletin.periode.debut))
        return !isBefore(bulletin.periode.fin, arrivee);
    const DayNumber premier = debutDesBulletins();
    return premier != 0 && arrivee >= premier &&
           bulletin.fiche().FP_Salaire_.DateDeCloture < arrivee &&
           joursARegler(bulletin.contexte, bulletin.periode.debut).impayes.empty();
}

} // namespace

// Whoever works on Saturdays, and has the usual week, would be paid for the weekdays that are left
// of the month.
void remarkUnplannedArrival(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const DayNumber arrivee = bulletin.fiche().FP_Societe_.DateDEmbauche;
    const JourSemaine jour = JourDeLaSemaine(arrivee);
    const Byte type = bulletin.fiche().FP_Salaire_.Type;
    if ((jour != Samedi && jour != Dimanche) || arrivee == DonneDebutDeMois(arrivee) ||
        type == TypeSalaire::Horaire || type == TypeSalaire::Aucun ||
        !isOnThisPayslip(bulletin, arrivee))
        return;
    if (isSalaryWorkedOut(contexte) &&
        HeuresPrevues(contexte, {arrivee, arrivee})
                .employe(arrivee, HeuresPrevues::CommeLesAutresJours) == 0)
        bulletin.say(u"CALARR", FormateDate(arrivee));
}

// Whoever works on the 1st of May is paid as much again (article L3133-6).
void remarkFirstOfMay(const BulletinCalcule& bulletin)
{
    constexpr int mai = 5;
    ContexteEvaluation& contexte = bulletin.contexte;
    const DayNumber jour = bulletin.periode.debut;
    if (DateDepuisJour(jour).mois != mai || jour != DonneDebutDeMois(jour))
        return;
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::MajorationDesFeries);
    if (!rubrique)
        return;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    // An older plan counts them at the rate of the other holidays, which may be nothing.
    if (valueOrZero(contexte, "FER_COMPTE") != 0 && valueOf(contexte, "FER_POIDS") && ligne &&
        ligne.valeur(Element::TauxSalarial) != 0)
        return;
    const double heures = heuresDansLaJournee(contexte, jour);
    const double due = heures * CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    constexpr double rounding = 0.05;
    if (heures <= 0 || (ligne && ligne.valeur(Element::MontantSalarial) > due - rounding))
        return;
    if (aDesHeuresNotees(contexte, jour))
        return bulletin.say(u"CAL1ER", formatAmount(heures), rubrique->RU_Intitule.text());
    // Only a planning has them. Where the company is closed, the night of the eve stops at
    // midnight.
    const TableJours calendrier = CALCCST_ConstruitTableJours(
        contexte.donnees->file<F_GHRCAL>(), {jour, jour}, contexte.salarie->SA_No_Salarie);
    if (ligne && calendrier[jour].ferie && calendrier[jour].etat != JourFerme)
        bulletin.say(u"CAL1EP", formatAmount(heures), rubrique->RU_Intitule.text());
}

namespace {

void remarkUncertainHolidays(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const double toutes = CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode);
    for (const auto& [jour, heures] : feriesIncertains(contexte, joursDuBulletin(contexte)))
        bulletin.say(u"CALFEI", FormateDate(jour), formatAmount(heures),
                     formatAmount(toutes - heures));
}

// The planned hours of his leave of these days, whose weeks may have others than his contract.
double heuresDesConges(ContexteEvaluation& contexte, const HeuresPrevues& prevues, Periode jours)
{
    const auto absences = absencesParJour(
        contexte, evenementsConnus(contexte, jours, PostesConnus::Aujourdhui), jours);
    double heures = 0;
    for (const auto& [jour, absence] : absences)
        heures +=
            std::clamp(absence.conge, 0.0, 1.0) * prevues.employe(jour, HeuresPrevues::MemeFermee);
    return heures;
}

} // namespace

// Public holidays cost nobody his pay after three months, nor the 1st of May anybody (articles
// L3133-3 and L3133-5). Who is paid by the hour types the hours that he worked, and may forget
// them; what a time clock gives has them.
void remarkUnpaidHolidays(const BulletinCalcule& bulletin)
{
    constexpr double twoDays = 16, joursOuvrables = 6, negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    if (prendSesPointages(contexte))
        return remarkUncertainHolidays(bulletin);
    // What his time clock gives has them, and is compared with what was typed.
    if (fiche.FP_Salaire_.Type != TypeSalaire::Horaire || !heuresTapees(contexte) ||
        estOccasionnel(bulletin) || estPayeAuPointage(contexte))
        return;
    // Without a planning nobody knows the days of whoever comes once or twice a week, nor the weeks
    // of an intermittent contract, though a clock may know some of them.
    const double semaine =
        heuresParSemaine(CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat));
    const double tapees = CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode);
    const bool isUnknown = semaine <= twoDays || estIntermittent(fiche);
    if (tapees <= 0 || (isUnknown && fiche.FP_GHR_CodePAM.isBlank()))
        return;
    HeuresPrevues prevues(contexte, bulletin.periode);
    chomeLesFeriesArretes(contexte, prevues,
                          evenementsConnus(contexte, bulletin.periode, PostesConnus::Aujourdhui));
    double feries = 0, autres = 0;
    for (const DayNumber day : joursDe(bulletin.periode)) {
        autres += prevues.employe(day, HeuresPrevues::MemeFermee);
        feries += heuresDuFeriePaye(fiche, prevues, day);
    }
    // Leave has its own pay, and so have the holidays of a stoppage. It may be typed without dates.
    const double conges = heuresDesConges(contexte, prevues, bulletin.periode);
    const double away = valueOrZero(contexte, "ABS_H_ICI") +
                        (conges > 0 ? conges
                                    : CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) *
                                          semaine / joursOuvrables);
    if (feries > negligible && tapees < autres - away + feries / 2)
        bulletin.say(u"CALFER", formatAmount(tapees), formatAmount(feries));
    else if (!fiche.FP_GHR_CodePAM.isBlank())
        remarkFewerHoursThanTheClock(bulletin, tapees);
}

// Whether he chose that day off, or had to work there what his team lost, only the user knows.
void remarkMovedHolidays(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const Periode jours = joursDuBulletin(contexte);
    if (jours.debut == 0 || jours.fin < jours.debut || estAuForfait(bulletin.fiche()))
        return;
    for (const auto& [jour, travaille] : feriesDeplaces(contexte, jours)) {
        if (luiPaieSesFeries(bulletin.fiche(), jour))
            bulletin.say(u"CALFED", FormateDate(jour), FormateDate(travaille));
    }
}

// A planned day that his clock lacks counts as planned. In a week in which he worked on a day off,
// he may have moved his day, or his planning may be that of another week of his rota.
void remarkPlannedDaysInOvertime(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* complementaires = cumulNomme(contexte, "H_COMPL");
    const double enPlus =
        CALCCST_LitValeurCumul(contexte, Cumul::HeuresSupplementaires) +
        (complementaires ? complementaires->VB_.ValeurCum_.Intermediaire.get() : 0);
    const Periode jours = joursDuBulletin(contexte);
    // The week that the month cuts is for the next payslip.
    const Periode semaines{DonneLundiDeLaSemaine(jours.debut),
                           addDays(DonneLundiDeLaSemaine(addDays(jours.fin, 1)), -1)};
    if (enPlus <= 0 || jours.debut == 0 || semaines.fin < semaines.debut)
        return;
    const std::set<DayNumber> manquants = joursPayesSansPointage(contexte, semaines);
    if (manquants.empty())
        return;
    const HeuresPrevues prevues(contexte, semaines);
    const std::vector<F_GHRSAL> travail =
        evenementsConnus(contexte, semaines, PostesConnus::Aujourdhui);
    QStringList dates;
    for (const DayNumber jour : manquants) {
        const DayNumber lundi = DonneLundiDeLaSemaine(jour);
        const bool isCounted = std::ranges::any_of(travail, [=](const F_GHRSAL& e) {
            return e.EV_PeriodeDebut == jour && estCommePrevu(e) && valeurEvenement(e) > 0;
        });
        const bool cameOnADayOff = std::ranges::any_of(travail, [&](const F_GHRSAL& e) {
            return estUnJourPointe(e) && DonneLundiDeLaSemaine(e.EV_PeriodeDebut) == lundi &&
                   prevues(e.EV_PeriodeDebut, HeuresPrevues::CommeLesAutresJours) <= 0;
        });
        if (isCounted && cameOnADayOff)
            dates << FormateDate(jour);
    }
    if (!dates.isEmpty())
        bulletin.say(u"CALHSJ", dates.join(", "));
}

// The time sheets of others are there, and his of these days may be missing: they are not paid.
void remarkWeeksWithoutHours(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const Periode jours = joursDuBulletin(contexte);
    if (jours.debut == 0 || jours.fin < jours.debut || !prendSesPointages(contexte))
        return;
    for (const Periode& semaine : semainesImpayeesSansPointage(contexte, jours))
        bulletin.say(u"CALSMU", FormateDate(semaine.debut), FormateDate(semaine.fin));
}

namespace {

// What his planning has in a week, from the first whole one on that has the hours of his contract:
// those before may have another one.
MoyenneDesSemaines semainesPrevues(const BulletinCalcule& bulletin, double contrat)
{
    constexpr int before = 6, weeks = 15, days = DaysInAWeek;
    const DayNumber lundi = DonneLundiDeLaSemaine(addDays(bulletin.periode.debut, days - 1));
    const DayNumber debut = addDays(lundi, -before * days);
    const HeuresPrevues prevues(bulletin.contexte, {debut, addDays(lundi, weeks * days - 1)});
    std::vector<double> heures;
    int autres = 0;
    for (int semaine = 0; semaine < before + weeks; ++semaine) {
        const DayNumber premier = addDays(debut, semaine * days);
        if (contratConvenu(bulletin.contexte, premier).heures != contrat) {
            heures.clear();
            autres = semaine + 1;
            continue;
        }
        heures.push_back(prevues.somme({premier, addDays(premier, days - 1)},
                                       HeuresPrevues::CommeLesAutresJours));
    }
    const DayNumber derniere = prevues.dernierePlanifiee();
    return moyenneDesSemaines(heures, std::max(0, before - autres),
                              derniere < lundi ? -1 : daysBetween(debut, derniere) / days - autres);
}

} // namespace

// The hours that a part-timer's planning has beyond his contract are paid by neither. Where it has
// fewer, a day of absence takes too much of the salary; up to 39 hours a week, the planning may
// have the legal ones.
void remarkPlanningBesideContract(const BulletinCalcule& bulletin)
{
    constexpr double usualMonth = 1.03, negligible = 0.5;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    if (fiche.FP_Salaire_.Type == TypeSalaire::Horaire || valueOrZero(contexte, "JRS_SON_PL") == 0)
        return;
    // That of the last day: it may have changed within the month.
    const double contrat = contratDuJour(contexte, bulletin.periode.fin).heures;
    const double duMois = heuresDuSalaire(contexte, bulletin.periode.fin);
    const bool plus = estSousLesHeuresLegales(contrat) && duMois > contrat * usualMonth &&
                      valueOrZero(contexte, "H_COMPL") == 0;
    const bool moins = duMois < contrat && !estAuForfait(fiche) && !estIntermittent(fiche);
    if ((!plus && !moins) || aUneAnneeDecoupee(contexte, bulletin.periode.debut))
        return;
    const double duContrat = heuresParSemaine(contrat);
    const MoyenneDesSemaines semaines = semainesPrevues(bulletin, contrat);
    const double attendu = std::min(duContrat, Loi::heuresParSemaine) - negligible;
    if (plus && semaines.moins > duContrat + negligible)
        bulletin.say(u"CALPLC", formatAmount(semaines.moins), formatAmount(duContrat),
                     formatAmount(contrat));
    else if (moins && semaines.plus < attendu)
        bulletin.say(u"CALPLM", formatAmount(semaines.plus), formatAmount(duContrat),
                     formatAmount(contrat));
}

namespace {

// Of those that end on these days.
bool aUneSemaineHaute(ContexteEvaluation& contexte, const Periode& jours)
{
    constexpr double rounding = 0.1;
    const double basse = std::max(Loi::heuresParSemaine,
                                  heuresParSemaine(contratConvenu(contexte, jours.fin).heures));
    const Periode semaines{DonneLundiDeLaSemaine(jours.debut), jours.fin};
    const HeuresPrevues prevues(contexte, semaines);
    for (DayNumber lundi = semaines.debut; addDays(lundi, DaysInAWeek - 1) <= jours.fin;
         lundi = addDays(lundi, DaysInAWeek)) {
        if (prevues.somme({lundi, addDays(lundi, DaysInAWeek - 1)}) > basse + rounding)
            return true;
    }
    return false;
}

} // namespace

// Absences, nights and leave follow a planning by themselves, and its overtime doesn't: a run
// counts the days that were generated. Whoever typed some counts it himself, and that of a year
// with weeks off is rest.
void remarkPlannedOvertime(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    if (valueOrZero(contexte, "JRS_SON_PL") == 0 || estAuForfait(fiche) || heuresTapees(contexte) ||
        CALCCST_LitValeurCumul(contexte, Cumul::HeuresSupplementaires) != 0 ||
        !aUneSemaineHaute(contexte, bulletin.periode) ||
        aUneAnneeDecoupee(contexte, bulletin.periode.debut))
        return;
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
    std::vector<Periode> semaines = heuresSupNonGenerees(
        contexte, groupe, periodeDesHeuresSup(fiche, groupe, bulletin.periode.fin));
    // The planning of the open month has none of the days before it, and the default week of a rota
    // tells nothing of weeks that go together.
    const HeuresPrevues prevues(contexte, bulletin.periode);
    const auto isUnknown = [&](const Periode& semaine) {
        return daysBetween(semaine.debut, semaine.fin) >= DaysInAWeek &&
               prevues.dernierePlanifiee() < semaine.debut;
    };
    std::erase_if(semaines, [&](const Periode& semaine) {
        return !contient(bulletin.periode, semaine.fin) || isUnknown(semaine) ||
               prevues.somme({std::max(semaine.debut, bulletin.periode.debut), semaine.fin}) == 0;
    });
    if (!semaines.empty())
        bulletin.say(u"CALHSG", FormateDate(semaines.front().debut),
                     FormateDate(semaines.front().fin));
}

// No planning knows of the hour that the last night of summer time has more. What a time clock
// gives has it, and so may hours that were typed.
void remarkWinterTime(const BulletinCalcule& bulletin)
{
    constexpr int octobre = 10, lastDays = 8;
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber fin = DonneFinDeMois(bulletin.periode.fin);
    if (DateDepuisJour(fin).mois != octobre || fiche.FP_Salaire_.Type == TypeSalaire::Horaire ||
        estAuForfait(fiche))
        return;
    const Periode jours{addDays(fin, -lastDays), fin};
    const HeuresPrevues prevues(contexte, jours);
    for (const Poste& poste : postesTravailles(contexte, jours)) {
        const THorairesJour horaires = prevues.jourModele(poste.jour).horaires;
        const int depart =
            horaires.FinTrav + (horaires.FinTrav < horaires.DebutTrav ? MinutesInADay : 0);
        const double heures = prevues.employe(poste.jour);
        if (poste.heures > heures - negligible &&
            heureDeLHiver(*contexte.donnees, fiche, poste.jour, horaires.DebutTrav, depart) > 0 &&
            !aDesHeuresNotees(contexte, poste.jour))
            return bulletin.say(u"CALHIV", FormateDate(poste.jour), formatAmount(heures + 1),
                                formatAmount(heures));
    }
}

// They have neither more than 8 hours a day nor more than 35 a week.
void remarkOvertimeOfAMinor(const BulletinCalcule& bulletin)
{
    constexpr double rounding = 0.1;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double age = valueOrZero(contexte, "AGE"); // 0 without a date of birth
    if (age <= 0 || age >= Loi::majorite)
        return;
    const double duContrat =
        CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat) - Loi::heuresParMois;
    const double heures = CALCCST_LitValeurCumul(contexte, Cumul::HeuresSupplementaires) +
                          (duContrat > rounding ? duContrat : 0);
    if (heures > 0)
        bulletin.say(u"CALMIN", formatAmount(heures));
}

// A post that was moved leaves its day off: his leave begins after it, or ends before. A time clock
// writes no hour either for days of leave, and then for each of them.
void remarkLeaveOfASwappedPost(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    if (CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) <= 0)
        return;
    const Periode& periode = bulletin.periode;
    const HeuresPrevues prevues(contexte, periode);
    const auto isPlanned = [&](DayNumber jour) {
        const HeuresPrevues::JourModele modele = prevues.jourModele(jour);
        return modele.travaille && modele.heures.HTrav > 0;
    };
    std::vector<F_GHRSAL> conges;
    std::map<DayNumber, double> notees;
    for (const F_GHRSAL& e : evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                   contexte.salarie->SA_No_Salarie, periode)) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (isCancelled(e) || !nature)
            continue;
        if (e.NE_CodeNature == parametresTemps().NatureHTrav && e.CT_Nombre.isEntered())
            notees[e.EV_PeriodeDebut] += valeurEvenement(e);
        else if (estUnConge(*contexte.donnees, *nature) && valeurEvenement(e) > 0)
            conges.push_back(e);
    }
    const auto enPlus = std::ranges::find_if(notees, [&](const auto& jour) {
        return jour.second > 0 && contient(periode, jour.first) && !isPlanned(jour.first);
    });
    if (enPlus == notees.end())
        return;
    const auto isFree = [&](DayNumber jour) {
        const auto notee = notees.find(jour);
        return notee != notees.end() && notee->second == 0;
    };
    for (const F_GHRSAL& conge : conges) {
        std::vector<DayNumber> siens;
        for (const DayNumber jour : joursDe({std::max(conge.EV_PeriodeDebut.get(), periode.debut),
                                             std::min(conge.EV_PeriodeFin.get(), periode.fin)})) {
            if (isPlanned(jour))
                siens.push_back(jour);
        }
        if (siens.empty() || std::ranges::count_if(siens, isFree) != 1)
            continue;
        for (const DayNumber jour : {siens.front(), siens.back()}) {
            if (siens.size() > 1 && isFree(jour))
                return bulletin.say(u"CALCPD", FormateDate(jour), FormateDate(enPlus->first));
        }
    }
}

} // namespace ravo
