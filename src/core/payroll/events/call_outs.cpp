#include "core/payroll/events/call_outs.h"

#include "core/datamodel/events/open_days.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/shift_times.h"
#include "core/payroll/events/stored_call_outs.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

namespace ravo {
namespace {

// As many hours at another time may have taken its place.
constexpr double mostOfADay = 0.75;
// Just as many are the same shift, swapped with a colleague's: nobody is called for so long.
constexpr double unPoste = 4, aQuarter = 0.25;

bool hasTimes(const F_GHRSAL& e)
{
    return e.EV_HeureDebut != e.EV_HeureFin;
}

// A planning without times is that of a day (article L3122-20).
constexpr int debutDuJour = 6 * 60, finDuJour = 21 * 60;
bool seRecouvrent(const F_GHRSAL& pointage, const F_GHRSAL& prevue)
{
    const bool horaires = hasTimes(prevue);
    return debutEnMinutes(pointage) < (horaires ? finEnMinutes(prevue) : finDuJour) &&
           (horaires ? debutEnMinutes(prevue) : debutDuJour) < finEnMinutes(pointage);
}

F_GHRSAL journeePrevue(const HeuresPrevues& prevues, const F_GHRSAL& pointage)
{
    const DayNumber jour = pointage.EV_PeriodeDebut;
    const THorairesJour horaires = prevues.jourModele(jour).horaires;
    F_GHRSAL prevue;
    prevue.NE_CodeNature = pointage.NE_CodeNature;
    prevue.EV_PeriodeDebut = prevue.EV_PeriodeFin = prevue.EV_DateValidite = jour;
    prevue.EV_HeureDebut = horaires.DebutTrav;
    prevue.EV_HeureFin = horaires.FinTrav;
    prevue.CT_Nombre = Operand::ofValue(prevues.employe(jour), Operand::Entered);
    return prevue;
}

// Who is paid by the hour without a planning comes when he is asked to.
bool sansHoraires(const F_RENSSAL& fiche, const HeuresPrevues& prevues, DayNumber jour)
{
    return fiche.FP_Salaire_.Type == TypeSalaire::Horaire && prevues.selonLeContrat(jour);
}

constexpr TravailDuJour touteLaJournee{debutDuJour, finDuJour, finDuJour, finDuJour};

// Without times, it may be any part of a day (article L3122-20).
TravailDuJour travailPrevu(const HeuresPrevues& prevues, DayNumber jour)
{
    const THorairesJour horaires = prevues.jourModele(jour).horaires;
    return horaires.DebutTrav != horaires.FinTrav ? travailDe(horaires) : touteLaJournee;
}

int minutesCommunes(const F_GHRSAL& a, const F_GHRSAL& b)
{
    return std::min(finEnMinutes(a), finEnMinutes(b)) -
           std::max(debutEnMinutes(a), debutEnMinutes(b));
}

void oteLesHeuresDe(std::vector<F_GHRSAL>& interventions, std::span<const F_GHRSAL> autres,
                    const TravailDuJour& prevu)
{
    for (const F_GHRSAL& e : autres) {
        const TravailDuJour travail = travailDe(e, prevu);
        std::vector<F_GHRSAL> restent;
        for (const F_GHRSAL& intervention : interventions)
            std::ranges::copy(horsDe(intervention, travail), std::back_inserter(restent));
        interventions = std::move(restent);
    }
}

bool ontDesHeuresCommunes(const F_GHRSAL& a, const F_GHRSAL& b)
{
    return minutesCommunes(a, b) > 0;
}

bool estHorsDeLaJournee(ContexteEvaluation& contexte, const F_GHRSAL& pointage,
                        HeuresPrevues::Fetes fetes)
{
    const DayNumber jour = pointage.EV_PeriodeDebut;
    const HeuresPrevues prevues(contexte, {jour, jour});
    return hasTimes(pointage) && (prevues.employe(jour, fetes) <= 0 ||
                                  !seRecouvrent(pointage, journeePrevue(prevues, pointage)));
}

} // namespace

bool estHorsDeSesHoraires(ContexteEvaluation& contexte, const F_GHRSAL& pointage)
{
    return estHorsDeLaJournee(contexte, pointage, HeuresPrevues::MemeFermee);
}

bool estHorsDesHeuresRetenues(ContexteEvaluation& contexte, const F_GHRSAL& pointage)
{
    return estHorsDeLaJournee(contexte, pointage, HeuresPrevues::CommeLesAutresJours);
}

// --- Which hours are call-outs

namespace {

TravailDuJour travailPrevuLe(ContexteEvaluation& contexte, DayNumber jour)
{
    return travailPrevu(HeuresPrevues(contexte, {jour, jour}), jour);
}

// What a file has of a day on which he was to work, or of a public holiday that he has off: it is
// paid, and what he works outside his times comes on top of it (article L3133-3).
struct JourneeLue {
    F_GHRSAL prevue;
    TravailDuJour travail = {};
    bool chomee = false;
    bool sansHoraires = false; // nobody knows when he was to work
    double heures = 0;
    double communes = 0; // of them, those of its own times
    double manquees = 0; // of its own times, those at which he had none
    std::vector<F_GHRSAL*> pointages;

    double prevues() const { return prevue.CT_Nombre.value(); }
    double enPlus() const { return heures - communes; }
    // Of no hours at its own times, a line says that he didn't come: nobody is called for none.
    bool estManquee() const { return manquees > mostOfADay * prevues(); }
    bool estSurtoutLaSienne() const
    {
        return estManquee() || (communes > 0 && communes >= enPlus());
    }
    // Its own hours, as they were. Who is called into his day, or until it begins, has less of it,
    // and has worked the rest as well.
    bool estLaSienne() const
    {
        constexpr double aThird = 1.0 / 3, aHalf = 0.5;
        const double least = estSurtoutLaSienne() ? aThird : aHalf;
        return estManquee() || (communes > 0 && (sansHoraires || communes >= least * prevues() ||
                                                 heures > mostOfADay * prevues()));
    }
    bool estEntiere() const { return estLaSienne() || heures > mostOfADay * prevues(); }
    // But for the minutes of a badge.
    bool estDansSesHoraires() const
    {
        constexpr double aFifth = 0.2;
        return communes > 0 && enPlus() <= aFifth * heures;
    }
    bool estDeplacee() const
    {
        return heures >= unPoste && std::abs(heures - prevues()) < aQuarter;
    }
    // With them the day would be longer than any agreement allows, or has its own at another time.
    bool aUnAutrePoste() const
    {
        const double avecLaJournee = heures + (chomee ? 0 : prevues());
        return !estLaSienne() && estEntiere() &&
               (avecLaJournee > Loi::heuresDUnJourAuPlus || estDeplacee());
    }
};

// Nobody knows when somebody works who is paid by the hour without a planning. A clock that has
// most of his hours in the weeks that it tells has all that he worked, in the evening or at night
// as well.
std::set<DayNumber> joursSansAutreHoraire(ContexteEvaluation& contexte,
                                          const HeuresPrevues& prevues,
                                          std::span<const F_GHRSAL> pointages)
{
    constexpr double quarter = 0.25, half = 0.5, muchLonger = 1.5;
    std::set<DayNumber> lus, connus, semaines;
    double heures = 0, duContrat = 0;
    bool areLonger = true; // than any day that his contract proposes
    for (const F_GHRSAL& pointage : pointages) {
        const DayNumber jour = pointage.EV_PeriodeDebut;
        if (!sansHoraires(*contexte.fiche, prevues, jour))
            return {};
        lus.insert(jour);
        semaines.insert(DonneLundiDeLaSemaine(jour));
        heures += pointage.CT_Nombre.value();
        areLonger &= pointage.CT_Nombre.value() >
                     muchLonger * prevues.employe(jour, HeuresPrevues::CommeLesAutresJours);
    }
    const Periode toutes{*semaines.begin(), DonneDimancheDeLaSemaine(*lus.rbegin())};
    const std::vector<F_GHRSAL> evenements =
        evenementsConnus(contexte, toutes, PostesConnus::Aujourdhui);
    for (const F_GHRSAL& e : evenements) {
        const DayNumber jour = e.EV_PeriodeDebut;
        if (!estPointee(e) || isCancelled(e) || !semaines.contains(DonneLundiDeLaSemaine(jour)))
            continue;
        connus.insert(jour);
        heures += lus.contains(jour) ? 0 : e.EV_Valeur.get();
    }
    const auto absences = absencesParJour(contexte, evenements, toutes, PostesConnus::Aujourdhui);
    for (const DayNumber jour : joursDe(toutes)) {
        if (semaines.contains(DonneLundiDeLaSemaine(jour)) && !absences.contains(jour))
            duContrat += prevues.employe(jour, HeuresPrevues::CommeLesAutresJours);
    }
    const bool isPartTime =
        estATempsPartiel(contexte, contratDuJour(contexte, *lus.begin()).heures);
    if (heures < (areLonger && isPartTime ? quarter : half) * duContrat)
        return {};
    // What comes beside a day that is clocked already, or is off, is more work.
    std::erase_if(lus, [&](DayNumber jour) {
        return connus.contains(jour) || absences.contains(jour) || prevues.estFerieChome(jour);
    });
    return lus;
}

std::map<DayNumber, JourneeLue> journeesLues(ContexteEvaluation& contexte,
                                             const HeuresPrevues& prevues,
                                             std::vector<F_GHRSAL>& pointages)
{
    constexpr double minutes = 60;
    constexpr int jusquAuLendemain = 2 * MinutesInADay;
    const std::set<DayNumber> libres = joursSansAutreHoraire(contexte, prevues, pointages);
    std::map<DayNumber, JourneeLue> journees;
    for (F_GHRSAL& pointage : pointages) {
        const DayNumber jour = pointage.EV_PeriodeDebut;
        const bool chomee = prevues.estFerieChome(jour);
        const double heures = prevues.employe(jour, chomee ? HeuresPrevues::CommeLesAutresJours
                                                           : HeuresPrevues::SansHeures);
        if (heures <= 0)
            continue;
        JourneeLue& journee = journees[jour];
        journee.chomee = chomee;
        journee.prevue = journeePrevue(prevues, pointage);
        journee.prevue.CT_Nombre = Operand::ofValue(heures, Operand::Entered);
        journee.travail = travailPrevu(prevues, jour);
        journee.sansHoraires =
            !hasTimes(journee.prevue) || sansHoraires(*contexte.fiche, prevues, jour);
        if (journee.sansHoraires)
            journee.travail.pause = journee.travail.reprise = journee.travail.fin;
        // Evenings may be what he comes for, and nights whoever has no planning.
        const bool comesWhenAsked =
            estIntermittent(*contexte.fiche) || estOccasionnel(*contexte.donnees, *contexte.fiche);
        if (journee.sansHoraires && comesWhenAsked)
            journee.travail = touteLaJournee;
        if (libres.contains(jour) ||
            (comesWhenAsked && sansHoraires(*contexte.fiche, prevues, jour)))
            journee.travail = {0, jusquAuLendemain, jusquAuLendemain, jusquAuLendemain};
        const double communes = minutesCommunes(pointage, journee.travail) / minutes;
        journee.heures += pointage.CT_Nombre.value();
        journee.communes += std::min(pointage.CT_Nombre.value(), communes);
        const double duree = (finEnMinutes(pointage) - debutEnMinutes(pointage)) / minutes;
        if (pointage.CT_Nombre.value() == 0 && communes > duree / 2) // no duty of a whole day
            journee.manquees += communes;
        journee.pointages.push_back(&pointage);
    }
    return journees;
}

// A file that has most of his days has all that he worked. Without any usual one it has to have
// nearly all of a week: he may be called on some days.
bool aPresqueTout(const HeuresPrevues& prevues, const std::map<DayNumber, JourneeLue>& journees,
                  Periode jours, bool isUsual)
{
    constexpr double half = 0.5, nearlyAll = 0.8;
    if (!isUsual)
        jours = {DonneLundiDeLaSemaine(jours.debut), DonneDimancheDeLaSemaine(jours.fin)};
    const auto entieres = std::ranges::count_if(std::views::values(journees), [](const auto& lue) {
        return lue.estEntiere() && !lue.chomee;
    });
    const auto deTravail = std::ranges::count_if(
        joursDe(jours), [&](DayNumber jour) { return prevues.employe(jour) > 0; });
    return isUsual ? double(entieres) > half * double(deTravail)
                   : entieres > 0 && double(entieres) >= nearlyAll * double(deTravail);
}

// But of a week of which it has less than half of the days on which he was here, it only has what
// wasn't as planned.
std::set<DayNumber> semainesEntieres(const HeuresPrevues& prevues,
                                     const std::map<DayNumber, JourneeLue>& journees, Periode jours,
                                     const std::map<DayNumber, AbsenceDuJour>& absences)
{
    std::map<DayNumber, int> lues, deTravail;
    for (const DayNumber jour : joursDe(jours)) {
        const DayNumber lundi = DonneLundiDeLaSemaine(jour);
        const auto lue = journees.find(jour);
        if (lue != journees.end() && lue->second.estEntiere() && !lue->second.chomee)
            ++lues[lundi];
        else if (prevues.employe(jour) <= 0 || absences.contains(jour))
            continue;
        ++deTravail[lundi];
    }
    std::set<DayNumber> entieres;
    for (const auto& [lundi, nombre] : lues) {
        if (2 * nombre >= deTravail[lundi])
            entieres.insert(lundi);
    }
    return entieres;
}

// The clock gave the day another post, which this one corrects.
bool corrigeUnAutrePoste(ContexteEvaluation& contexte, const JourneeLue& lue)
{
    const std::vector<F_GHRSAL> pointees =
        heuresValides(contexte, lue.prevue.NE_CodeNature, lue.prevue.EV_PeriodeDebut, estPointee);
    return std::ranges::none_of(pointees,
                                [&](const F_GHRSAL& e) { return seRecouvrent(e, lue.prevue); }) &&
           std::ranges::any_of(pointees, [&](const F_GHRSAL& e) {
               return std::ranges::any_of(lue.pointages, [&](const F_GHRSAL* pointage) {
                   return ontDesHeuresCommunes(e, *pointage);
               });
           });
}

// What lies outside the times of his day. Where nothing does, a call-out of no hours says so.
std::vector<F_GHRSAL> enPlusDeSaJournee(const JourneeLue& lue, const F_GHRSAL& pointage,
                                        bool isHere)
{
    if (!lue.chomee && !isHere)
        return {pointage};
    std::vector<F_GHRSAL> parties;
    if (!lue.estDansSesHoraires())
        parties = horsDe(pointage, lue.travail);
    if (parties.empty() && !lue.chomee) {
        parties = {pointage};
        parties.front().CT_Nombre = Operand::ofValue(0, Operand::Entered);
    }
    return parties;
}

} // namespace

JoursDIntervention reconnaitLesInterventions(ContexteEvaluation& contexte,
                                             std::vector<F_GHRSAL>& pointages)
{
    if (pointages.empty() || std::ranges::any_of(pointages, [](const F_GHRSAL& e) {
            return !hasTimes(e) || e.CT_Nombre.isCode();
        }))
        return {};
    const auto [premier, dernier] =
        std::ranges::minmax(pointages | std::views::transform([](const F_GHRSAL& e) {
                                return e.EV_PeriodeDebut.get();
                            }));
    const Periode jours{premier, dernier};
    const HeuresPrevues prevues(
        contexte, {DonneLundiDeLaSemaine(premier), DonneDimancheDeLaSemaine(dernier)});
    std::map<DayNumber, JourneeLue> journees = journeesLues(contexte, prevues, pointages);
    const bool isUsual = std::ranges::any_of(std::views::values(journees), [](const auto& lue) {
        return !lue.chomee && lue.estLaSienne();
    });
    const auto absences =
        absencesParJour(contexte, evenementsConnus(contexte, jours, PostesConnus::Aujourdhui),
                        jours, PostesConnus::Aujourdhui);
    // But no file has the hours of a holiday that he has off.
    if (aPresqueTout(prevues, journees, jours, isUsual)) {
        const std::set<DayNumber> semaines = semainesEntieres(prevues, journees, jours, absences);
        std::erase_if(journees, [&](const auto& each) {
            return semaines.contains(DonneLundiDeLaSemaine(each.first)) &&
                   (!isUsual || !each.second.chomee);
        });
    }
    if (journees.empty())
        return {};
    const bool isOnCall = std::ranges::any_of(std::views::values(journees), [](const auto& lue) {
        return !lue.estEntiere() && !lue.estDansSesHoraires();
    });
    JoursDIntervention trouves;
    std::vector<F_GHRSAL> autres;
    for (const auto& [jour, lue] : journees) {
        if (lue.estLaSienne() || corrigeUnAutrePoste(contexte, lue)) {
            if (lue.estLaSienne() && !lue.chomee && !lue.sansHoraires && !lue.estSurtoutLaSienne())
                trouves.aLeurPlace.insert(jour);
            continue;
        }
        if (lue.aUnAutrePoste()) {
            trouves.aLeurPlace.insert(jour);
            continue;
        }
        const auto absence = absences.find(jour);
        const AbsenceDuJour absent = absence == absences.end() ? AbsenceDuJour() : absence->second;
        const bool isHere =
            lue.prevues() * (1 - std::min(absent.conge, 1.0)) - absent.heures > NegligibleAbsence;
        // Without any call-out, these are all that he worked that day.
        if (lue.estDansSesHoraires() && (lue.chomee || !isHere || !isOnCall))
            continue;
        if (!lue.chomee && isHere)
            (lue.estDansSesHoraires() ? trouves.dejaPayes : trouves.enPlus).insert(jour);
        for (F_GHRSAL* pointage : lue.pointages) {
            // The hours of a holiday are its own, and have its premium: it pays a whole day, so who
            // comes for a part of it may come earlier, or stay longer.
            if (lue.chomee && minutesCommunes(*pointage, lue.travail) > 0)
                continue;
            std::vector<F_GHRSAL> parties = enPlusDeSaJournee(lue, *pointage, isHere);
            for (F_GHRSAL& partie : parties) {
                for (const int flag : {EtatEvenement::Importe, EtatEvenement::JourConfirme})
                    partie.EV_FlagsControl.set(flag);
            }
            *pointage = parties.front();
            parties.erase(parties.begin());
            std::ranges::copy(parties, std::back_inserter(autres));
        }
    }
    std::ranges::copy(autres, std::back_inserter(pointages));
    return trouves;
}

// --- Storing them

namespace {

double sommeDe(std::span<const F_GHRSAL> evenements)
{
    double heures = 0;
    for (const F_GHRSAL& e : evenements)
        heures += valeurEvenement(e);
    return heures;
}

// Whoever typed the hours of that day has typed these too, as far as they are more than planned.
bool lesOteDesHeuresTapees(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour,
                           std::span<const F_GHRSAL> interventions)
{
    const double nouvelles =
        sommeDe(interventions) -
        sommeDe(heuresValides(contexte, nature.NE_Code, jour, estUneIntervention));
    const std::vector<F_GHRSAL> siennes =
        heuresValides(contexte, nature.NE_Code, jour, isGenerated);
    const bool isTyped = std::ranges::any_of(siennes, [](const F_GHRSAL& e) {
        return e.CT_Nombre.isEntered() && !e.EV_FlagsControl.test(EtatEvenement::Importe);
    });
    const double prevues = heuresPrevues(contexte, jour);
    const double communes = std::min(sommeDe(siennes) - prevues, nouvelles);
    if (!isTyped || communes < NegligibleHours)
        return true;
    GrilleHebdomadaire semaine(GrilleHebdomadaire::Reelle);
    semaine.load(contexte, jour);
    const int ligne = int(
        std::ranges::find(semaine.lignes(), nature.NE_Code, &GrilleHebdomadaire::Ligne::nature) -
        semaine.lignes().begin());
    semaine.enter(contexte, ligne, daysBetween(semaine.semaine().debut, jour),
                  sommeDe(siennes) - communes);
    return semaine.save(contexte);
}

// The day may have been clocked with these hours, in a post of its own or in a longer one.
bool lesOteDesPointages(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour,
                        std::vector<F_GHRSAL>& interventions, std::vector<F_GHRSAL>& saisis)
{
    std::vector<F_GHRSAL> pointees = postesPointes(contexte, nature.NE_Code, jour);
    const auto apart = std::ranges::stable_partition(pointees, [&](const F_GHRSAL& e) {
        return !estHorsDeSesHoraires(contexte, e) ||
               std::ranges::none_of(interventions, [&](const F_GHRSAL& intervention) {
                   return ontDesHeuresCommunes(intervention, e);
               });
    });
    const bool isOther = !apart.empty();
    pointees.erase(apart.begin(), apart.end());
    oteLesHeuresDe(interventions, pointees, travailPrevuLe(contexte, jour));
    return !isOther || enregistreLesPointages(contexte, pointees, saisis);
}

} // namespace

bool estSaJournee(const HeuresPrevues& prevues, const F_GHRSAL& intervention)
{
    const F_GHRSAL prevue = journeePrevue(prevues, intervention);
    const double heures = prevue.CT_Nombre.value(), siennes = valeurEvenement(intervention);
    constexpr double minutes = 60;
    return heures > 0 && hasTimes(prevue) && siennes > mostOfADay * heures &&
           minutesCommunes(intervention, prevue) > mostOfADay * siennes * minutes;
}

bool rendsALaJournee(ContexteEvaluation& contexte, const HeuresPrevues& prevues, DayNumber jour)
{
    const F_GHR* nature = contexte.donnees->nature(parametresTemps().NatureHTrav);
    if (!nature)
        return true;
    std::vector<F_GHRSAL> autres =
        heuresValides(contexte, nature->NE_Code, jour, estUneIntervention);
    const auto apart = std::ranges::stable_partition(autres, [&](const F_GHRSAL& e) {
        return isFrozen(e, nature, *contexte.fiche) || !estSaJournee(prevues, e);
    });
    const std::vector<F_GHRSAL> siennes(apart.begin(), apart.end());
    autres.erase(apart.begin(), apart.end());
    std::vector<F_GHRSAL> saisis; // the caller works the week out again
    return siennes.empty() || (enregistreLesInterventions(contexte, *nature, jour, autres) &&
                               enregistreLesPointages(contexte, siennes, saisis));
}

std::vector<F_GHRSAL> interventionsGardees(ContexteEvaluation& contexte,
                                           std::span<const F_GHRSAL> duJour)
{
    const F_GHRSAL& premieres = duJour.front();
    std::vector<F_GHRSAL> gardees =
        interventionsConnues(contexte, premieres.NE_CodeNature, premieres.EV_PeriodeDebut);
    if (estUneIntervention(premieres)) { // each may have a sheet of its own
        std::erase_if(gardees, [&](const F_GHRSAL& gardee) {
            return std::ranges::any_of(
                duJour, [&](const F_GHRSAL& e) { return ontDesHeuresCommunes(e, gardee); });
        });
        return gardees;
    }
    const DayNumber jour = premieres.EV_PeriodeDebut;
    // What the file has outside his times corrects those that it touches.
    std::erase_if(gardees, [&](const F_GHRSAL& gardee) {
        return std::ranges::any_of(duJour, [&](const F_GHRSAL& e) {
            return ontDesHeuresCommunes(e, gardee) && estHorsDeSesHoraires(contexte, e);
        });
    });
    if (gardees.empty())
        return {};
    // A total that is no more than planned has none of them.
    if (std::ranges::any_of(duJour, std::not_fn(hasTimes)))
        return sommeDe(duJour) < heuresPrevues(contexte, jour) + NegligibleHours
                   ? gardees
                   : std::vector<F_GHRSAL>();
    oteLesHeuresDe(gardees, duJour, travailPrevuLe(contexte, jour));
    return gardees;
}

std::vector<F_GHRSAL> autresHeuresDuRepos(ContexteEvaluation& contexte,
                                          std::span<const F_GHRSAL> duJour)
{
    const F_GHRSAL& premieres = duJour.front();
    const DayNumber jour = premieres.EV_PeriodeDebut;
    const HeuresPrevues prevues(contexte, {jour, jour});
    if (prevues.employe(jour, HeuresPrevues::MemeFermee) > 0 ||
        sansHoraires(*contexte.fiche, prevues, jour) ||
        std::ranges::any_of(duJour, std::not_fn(hasTimes)))
        return {};
    std::vector<F_GHRSAL> autres = postesPointes(contexte, premieres.NE_CodeNature, jour);
    std::erase_if(autres, [&](const F_GHRSAL& autre) {
        return autre.CT_Nombre.value() <= 0 || std::ranges::any_of(duJour, [&](const F_GHRSAL& e) {
                   return ontDesHeuresCommunes(e, autre) && !ditUnePartieDe(autre, e);
               });
    });
    return autres;
}

bool enregistreLaJournee(ContexteEvaluation& contexte, std::span<const F_GHRSAL> pointages,
                         std::span<const F_GHRSAL> gardees, std::vector<F_GHRSAL>& saisis)
{
    if (pointages.empty())
        return true;
    const F_GHR& nature = *contexte.donnees->nature(pointages.front().NE_CodeNature);
    const DayNumber jour = pointages.front().EV_PeriodeDebut;
    std::vector<F_GHRSAL> siennes, interventions;
    std::ranges::partition_copy(pointages, std::back_inserter(interventions),
                                std::back_inserter(siennes), estUneIntervention);
    if (siennes.empty()) {
        std::ranges::copy(gardees, std::back_inserter(interventions));
        saisis.insert(saisis.end(), interventions.begin(), interventions.end());
        return lesOteDesPointages(contexte, nature, jour, interventions, saisis) &&
               lesOteDesHeuresTapees(contexte, nature, jour, interventions) &&
               enregistreLesInterventions(contexte, nature, jour, interventions);
    }
    // What the file has outside his times may be told by a sheet of call-outs too.
    if (!interventions.empty() ||
        !heuresValides(contexte, nature.NE_Code, jour, estUneIntervention).empty()) {
        const auto autres = std::ranges::stable_partition(
            siennes, [&](const F_GHRSAL& e) { return !estHorsDeSesHoraires(contexte, e); });
        if (autres.begin() != siennes.begin()) {
            interventions.insert(interventions.end(), autres.begin(), autres.end());
            siennes.erase(autres.begin(), autres.end());
        }
        std::ranges::copy(gardees, std::back_inserter(interventions));
        if (!enregistreLesInterventions(contexte, nature, jour, interventions))
            return false;
    }
    return enregistreLesPointages(contexte, siennes, saisis);
}

} // namespace ravo
