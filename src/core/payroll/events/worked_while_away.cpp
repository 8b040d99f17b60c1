#include "core/payroll/events/worked_while_away.h"

#include "core/datamodel/events/open_days.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <vector>

namespace ravo {
namespace {

constexpr double minutesOfAnHour = 60;

// In minutes after the midnight of its day.
struct Plage {
    int debut = 0;
    int fin = 0;

    int minutes() const { return std::max(0, fin - debut); }
    int communes(const Plage& autre) const
    {
        return Plage{std::max(debut, autre.debut), std::min(fin, autre.fin)}.minutes();
    }
};

// A planning without times is that of a day (article L3122-20).
constexpr int midi = 13 * 60;
constexpr Plage matinHabituel{6 * 60, midi}, apresMidiHabituel{midi, 21 * 60};

// The two halves of a day part at its break, or in the middle when it has none.
struct DemiJournees {
    Plage matin = matinHabituel, apresMidi = apresMidiHabituel;
    bool connues = false;
};
DemiJournees demiJournees(const HeuresPrevues& prevues, DayNumber jour)
{
    const THorairesJour& h = prevues.jourModele(jour).horaires;
    if (h.DebutTrav == h.FinTrav || prevues.selonLeContrat(jour))
        return {};
    const auto following = [](int time, int previous) {
        return time < previous ? time + MinutesInADay : time;
    };
    const int debut = h.DebutTrav;
    if (!aUnePause(h)) {
        const int fin = following(h.FinTrav, debut), milieu = (debut + fin) / 2;
        return {{debut, milieu}, {milieu, fin}, true};
    }
    const int pause = following(h.DebutDej, debut), reprise = following(h.FinDej, pause);
    return {{debut, pause}, {reprise, following(h.FinTrav, reprise)}, true};
}

// Of the hours of a day. Without its times, either half may have a little more than the other: the
// one on leave has what that which he worked lacks.
double heuresEnConge(const DemiJournees& demies, CongeDuJour conge, double duJour, double faites)
{
    constexpr double least = 0.4, most = 0.6;
    if (conge.matin && conge.apresMidi)
        return duJour;
    if (!demies.connues)
        return std::clamp(duJour - faites, least * duJour, most * duJour);
    const int matin = demies.matin.minutes(), apresMidi = demies.apresMidi.minutes();
    return duJour * (conge.matin ? matin : apresMidi) / (matin + apresMidi);
}

bool hasTimes(const F_GHRSAL& e)
{
    return e.EV_HeureDebut != e.EV_HeureFin;
}

} // namespace

CongeDuJour congeDuJour(std::span<const Absence> absences, DayNumber jour)
{
    CongeDuJour conge;
    for (const Absence& absence : absences) {
        const F_GHRSAL& e = absence.evenement();
        const double part =
            absence.compteCommeTravail() && absence.nombre() > 0 && contient(absence.jours(), jour)
                ? absence.partDuJour(jour)
                : 0;
        if (part < NegligibleAbsence || jourRetenu(absences, e.NE_CodeNature, jour).estRendu())
            continue;
        const bool fromNoon = jour == e.EV_PeriodeDebut && e.EV_ApresMidi;
        conge.matin |= !fromNoon;
        conge.apresMidi |= fromNoon || part > 1 - NegligibleAbsence;
    }
    return conge;
}

double heuresAvecConge(const HeuresPrevues& prevues, DayNumber jour, CongeDuJour conge,
                       std::span<const F_GHRSAL> travail)
{
    const DemiJournees demies = demiJournees(prevues, jour);
    double faites = 0, dansLeConge = 0, sansHoraire = 0;
    for (const F_GHRSAL& e : travail) {
        const double heures = valeurEvenement(e);
        faites += heures;
        if (!hasTimes(e)) {
            sansHoraire += heures;
            continue;
        }
        const Plage siennes{debutEnMinutes(e), finEnMinutes(e)};
        const int communes = (conge.matin ? demies.matin.communes(siennes) : 0) +
                             (conge.apresMidi ? demies.apresMidi.communes(siennes) : 0);
        dansLeConge +=
            std::copysign(std::min(std::abs(heures), communes / minutesOfAnHour), heures);
    }
    const double duJour = std::max(0.0, prevues.employe(jour));
    const double enConge = heuresEnConge(demies, conge, duJour, faites - dansLeConge - sansHoraire);
    // Nobody knows when these were: the other half of the day comes first.
    dansLeConge += std::clamp(sansHoraire - (duJour - enConge), 0.0, enConge);
    return faites + std::max(0.0, enConge - dansLeConge);
}

namespace {

// What corrects a day that is paid is its difference.
double sommeDe(std::span<const F_GHRSAL> evenements)
{
    double heures = 0;
    for (const F_GHRSAL& e : evenements)
        heures += valeurEvenement(e);
    return std::max(0.0, heures);
}

// Paid by the hour without a planning, he comes when he is asked to: the hours that his contract
// proposes for a day are none that its clock could have filled.
bool vientSurDemande(ContexteEvaluation& contexte, DayNumber jour)
{
    return contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire &&
           HeuresPrevues(contexte, {jour, jour}).selonLeContrat(jour);
}

// A payslip has paid the whole day as worked, and an absence that was told later puts it right.
// Whoever has no whole day had worked until it began.
bool sontCorrigees(ContexteEvaluation& contexte, DayNumber jour, std::span<const F_GHRSAL> heures)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const auto isEarlier = [](const F_GHRSAL& a, const F_GHRSAL& b) {
        return a.EV_DateValidite < DonneDebutDeMois(b.EV_DateValidite);
    };
    const auto corrects = [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return nature && laisseLesHeuresFaites(donnees, *nature) && !isCancelled(e) &&
               e.CT_Nombre.isCode() &&
               std::ranges::all_of(heures, [&](const F_GHRSAL& h) { return isEarlier(h, e); }) &&
               !(e.EV_PeriodeDebut == jour && vientSurDemande(contexte, jour));
    };
    return !heures.empty() &&
           std::ranges::any_of(evenementsDeLaPeriode(donnees.file<F_GHRSAL>(),
                                                     contexte.salarie->SA_No_Salarie, {jour, jour}),
                               corrects) &&
           sommeDe(heures) >= heuresDAbsence(contexte, jour) - NegligibleAbsence;
}

// Those of its own times, unless all went as planned.
std::vector<F_GHRSAL> heuresNotees(ContexteEvaluation& contexte, DayNumber jour,
                                   DayNumber connuesLe)
{
    std::vector<F_GHRSAL> siennes =
        evenementsDuJour(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                         parametresTemps().NatureHTrav, jour);
    std::erase_if(siennes, [&](const F_GHRSAL& e) {
        return isCancelled(e) || estUneIntervention(e) || e.EV_DateValidite > connuesLe ||
               (!estCommePrevu(e) && hasTimes(e) && estHorsDesHeuresRetenues(contexte, e));
    });
    if (std::ranges::all_of(siennes, estCommePrevu) || sontCorrigees(contexte, jour, siennes))
        siennes.clear();
    return siennes;
}

} // namespace

double heuresNoteesDansLaJournee(ContexteEvaluation& contexte, DayNumber jour)
{
    return sommeDe(heuresNotees(contexte, jour, DateSansFin));
}

double heuresFaitesDansLaJournee(ContexteEvaluation& contexte, DayNumber jour, DayNumber connuesLe)
{
    const std::vector<F_GHRSAL> siennes = heuresNotees(contexte, jour, connuesLe);
    const double heures = sommeDe(siennes);
    const bool isClocked = std::ranges::any_of(
        siennes, [](const F_GHRSAL& e) { return e.EV_FlagsControl.test(EtatEvenement::Importe); });
    return isClocked || heures < heuresDAbsence(contexte, jour) - NegligibleAbsence ? heures : 0;
}

DayNumber heuresConnuesLe(ContexteEvaluation& contexte, PostesConnus connus)
{
    if (connus != PostesConnus::QuandPayes)
        return DateSansFin;
    const F_GHR* travail = contexte.donnees->nature(parametresTemps().NatureHTrav);
    return addDays(premierJourOuvert(travail, *contexte.fiche), -1);
}

double partEnConge(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    const Periode jours{jour, jour};
    const auto absences =
        absencesParJour(contexte, evenementsConnus(contexte, jours, connus), jours, connus);
    const auto absence = absences.find(jour);
    return absence == absences.end() ? 0 : std::clamp(absence->second.conge, 0.0, 1.0);
}

std::map<DayNumber, double> heuresPayeesDesJours(ContexteEvaluation& contexte,
                                                 const F_GHRSAL& absence, PostesConnus connus)
{
    const Periode jours{absence.EV_PeriodeDebut, absence.EV_PeriodeFin};
    std::map<DayNumber, double> heures;
    if (jours.debut == jours.fin || absence.EV_NombreParJour) {
        for (const DayNumber jour : joursDe(jours))
            heures[jour] = valeurDuJour(*contexte.donnees, absence, jour);
        return heures;
    }
    std::map<DayNumber, double> faites;
    for (const F_GHRSAL& e : evenementsConnus(contexte, jours, connus)) {
        if (countsAsWork(contexte, e) && !estCommePrevu(e) && !estUneIntervention(e))
            faites[e.EV_PeriodeDebut] += e.EV_Valeur;
    }
    const HeuresPrevues prevues(contexte, jours);
    std::map<DayNumber, double> entames, entiers; // what they lack
    for (const DayNumber jour : joursDe(jours)) {
        const double manque = prevues(jour) - faites[jour];
        if (manque > NegligibleAbsence)
            (faites[jour] > 0 ? entames : entiers)[jour] = manque;
    }
    const bool sansNombre = !isValued(absence) && !absence.CT_Nombre.isEntered();
    const double valeur = valeurEvenement(absence); // below 0 for what is given back
    const double sens = valeur < 0 ? -1 : 1;
    double reste = std::abs(valeur);
    for (const auto* manques : {&entames, &entiers}) {
        double ensemble = 0;
        for (const double manque : std::views::values(*manques))
            ensemble += manque;
        const double part = sansNombre || reste >= ensemble ? 1 : reste / ensemble;
        for (const auto& [jour, manque] : *manques)
            heures[jour] = sens * part * manque;
        reste -= part * ensemble;
    }
    return heures;
}

double heuresRetenuesATort(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    DonneesDePaie& donnees = *contexte.donnees;
    DayNumber payee = 0; // the end of the month that withheld them
    for (const F_GHRSAL& e : evenementsConnus(contexte, {jour, jour}, connus)) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        if (nature && e.CT_Nombre.isCode() && laisseLesHeuresFaites(donnees, *nature) &&
            isPaidEvent(contexte, e))
            payee = std::max(payee, DonneFinDeMois(e.EV_DateValidite));
    }
    if (payee == 0)
        return 0;
    return std::max(0.0,
                    heuresFaitesDansLaJournee(contexte, jour, heuresConnuesLe(contexte, connus)) -
                        heuresFaitesDansLaJournee(contexte, jour, payee));
}

double heuresFaitesSur(ContexteEvaluation& contexte, DayNumber jour, double prises)
{
    const double faites = heuresFaitesDansLaJournee(contexte, jour);
    return faites == 0 || prises <= 0
               ? 0
               : std::clamp(faites + prises - heuresDAbsence(contexte, jour), 0.0, prises);
}

bool laisseLesHeuresFaites(DonneesDePaie& donnees, const F_GHR& nature)
{
    return compteEnHeures(donnees, nature) && !compteCommeTravail(donnees, nature);
}

} // namespace ravo
