#include "core/payroll/events/call_outs.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <map>

namespace ravo {
namespace {

// As many hours at another time have taken its place.
constexpr double mostOfADay = 0.75;

// A planning without times is that of a day (article L3122-20).
bool seRecouvrent(const F_GHRSAL& pointage, const F_GHRSAL& prevue)
{
    constexpr int debutDuJour = 6 * 60, finDuJour = 21 * 60;
    const bool horaires = prevue.EV_HeureDebut != prevue.EV_HeureFin;
    return debutEnMinutes(pointage) < (horaires ? finEnMinutes(prevue) : finDuJour) &&
           (horaires ? debutEnMinutes(prevue) : debutDuJour) < finEnMinutes(pointage);
}

F_GHRSAL journeePrevue(const HeuresPrevues& prevues, const F_GHRSAL& pointage)
{
    const DayNumber jour = pointage.EV_PeriodeDebut;
    const THorairesJour horaires = prevues.jourModele(jour).horaires;
    F_GHRSAL prevue;
    prevue.NE_CodeNature = pointage.NE_CodeNature;
    prevue.EV_PeriodeDebut = prevue.EV_PeriodeFin = jour;
    prevue.EV_HeureDebut = horaires.DebutTrav;
    prevue.EV_HeureFin = horaires.FinTrav;
    prevue.CT_Nombre = Operand::ofValue(prevues.employe(jour), Operand::Entered);
    return prevue;
}

// A closed day that was corrected has its differences too.
template <typename Test>
std::vector<F_GHRSAL> heuresPointees(ContexteEvaluation& contexte, const F_GHRSAL& duJour,
                                     const Test& isWanted)
{
    std::vector<F_GHRSAL> pointees;
    for (const F_GHRSAL& e :
         evenementsDuJour(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                          duJour.NE_CodeNature, duJour.EV_PeriodeDebut)) {
        if (!e.EV_FlagsControl.test(EtatEvenement::Importe) || isCancelled(e) || !isWanted(e))
            continue;
        const auto poste = std::ranges::find_if(
            pointees, [&](const F_GHRSAL& autre) { return estLeMemePoste(autre, e); });
        const double avant = poste == pointees.end() ? 0 : poste->CT_Nombre.value();
        F_GHRSAL& pointee = poste == pointees.end() ? pointees.emplace_back(e) : *poste;
        pointee.CT_Nombre = Operand::ofValue(avant + e.EV_Valeur, Operand::Entered);
    }
    return pointees;
}

bool hasTimes(const F_GHRSAL& e)
{
    return e.EV_HeureDebut != e.EV_HeureFin;
}

// Who is called just before he leaves, or until he arrives, is paid these minutes with his day.
F_GHRSAL sansSaJournee(F_GHRSAL pointage, const F_GHRSAL& prevue)
{
    constexpr int most = 30;
    constexpr double minutes = 60;
    const int debut = debutEnMinutes(pointage), fin = finEnMinutes(pointage);
    const int arrivee = debutEnMinutes(prevue), depart = finEnMinutes(prevue);
    const int communes = std::min(fin, depart) - std::max(debut, arrivee);
    const bool isAfter = fin > depart, isBefore = debut < arrivee;
    if (!hasTimes(prevue) || communes <= 0 || communes > most || isAfter == isBefore ||
        fin - debut < 2 * communes)
        return pointage;
    if (isAfter)
        pointage.EV_HeureDebut = prevue.EV_HeureFin;
    else
        pointage.EV_HeureFin = prevue.EV_HeureDebut;
    pointage.CT_Nombre =
        Operand::ofValue(pointage.CT_Nombre.value() - communes / minutes, Operand::Entered);
    return pointage;
}

} // namespace

bool estHorsDeSesHoraires(ContexteEvaluation& contexte, const F_GHRSAL& pointage)
{
    const DayNumber jour = pointage.EV_PeriodeDebut;
    const HeuresPrevues prevues(contexte, {jour, jour});
    return hasTimes(pointage) && (prevues.employe(jour) <= 0 ||
                                  !seRecouvrent(pointage, journeePrevue(prevues, pointage)));
}

std::vector<F_GHRSAL> interventionsDejaPointees(ContexteEvaluation& contexte,
                                                std::span<const F_GHRSAL> duJour)
{
    const auto isOutside = [&](const F_GHRSAL& e) { return estHorsDeSesHoraires(contexte, e); };
    if (std::ranges::any_of(duJour, std::not_fn(hasTimes)) ||
        std::ranges::any_of(duJour, isOutside))
        return {};
    std::vector<F_GHRSAL> interventions =
        heuresPointees(contexte, duJour.front(), [&](const F_GHRSAL& e) {
            return isOutside(e) && std::ranges::none_of(duJour, [&](const F_GHRSAL& heures) {
                       return debutEnMinutes(e) <= finEnMinutes(heures) &&
                              debutEnMinutes(heures) <= finEnMinutes(e);
                   });
        });
    double heures = 0;
    for (const F_GHRSAL& e : interventions)
        heures += e.CT_Nombre.value();
    return heures > mostOfADay * heuresPrevues(contexte, duJour.front().EV_PeriodeDebut)
               ? std::vector<F_GHRSAL>()
               : interventions;
}

namespace {

// What a file has of a day on which he was to work.
struct JourneeLue {
    F_GHRSAL prevue;
    double heures = 0;
    bool dansSesHoraires = false;
    std::vector<F_GHRSAL*> pointages;

    bool estEntiere() const
    {
        return dansSesHoraires || heures > mostOfADay * prevue.CT_Nombre.value();
    }
};

std::map<DayNumber, JourneeLue> journeesLues(const HeuresPrevues& prevues,
                                             std::vector<F_GHRSAL>& pointages)
{
    std::map<DayNumber, JourneeLue> journees;
    for (F_GHRSAL& pointage : pointages) {
        const DayNumber jour = pointage.EV_PeriodeDebut;
        if (prevues.employe(jour) <= 0)
            continue;
        JourneeLue& journee = journees[jour];
        journee.prevue = journeePrevue(prevues, pointage);
        const F_GHRSAL sansElle = sansSaJournee(pointage, journee.prevue);
        journee.heures += sansElle.CT_Nombre.value();
        journee.dansSesHoraires |= seRecouvrent(sansElle, journee.prevue);
        journee.pointages.push_back(&pointage);
    }
    return journees;
}

} // namespace

std::set<DayNumber> ajouteLesJourneesDesInterventions(ContexteEvaluation& contexte,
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
    const HeuresPrevues prevues(contexte, jours);
    const std::map<DayNumber, JourneeLue> journees = journeesLues(prevues, pointages);
    // A file that has most of his days has all that he worked.
    const auto entieres = std::ranges::count_if(std::views::values(journees),
                                                [](const auto& lue) { return lue.estEntiere(); });
    const auto deTravail = std::ranges::count_if(
        joursDe(jours), [&](DayNumber jour) { return prevues.employe(jour) > 0; });
    if (2 * entieres >= deTravail)
        return {};

    const auto absences =
        absencesParJour(contexte, evenementsConnus(contexte, jours, PostesConnus::Aujourdhui),
                        jours, PostesConnus::Aujourdhui);
    std::set<DayNumber> ajoutees;
    std::vector<F_GHRSAL> ajouts;
    for (const auto& [jour, lue] : journees) {
        if (lue.estEntiere())
            continue;
        F_GHRSAL prevue = lue.prevue;
        const std::vector<F_GHRSAL> pointees = heuresPointees(
            contexte, prevue, [&](const F_GHRSAL& e) { return seRecouvrent(e, prevue); });
        if (pointees.empty()) {
            const auto absence = absences.find(jour);
            const AbsenceDuJour absent =
                absence == absences.end() ? AbsenceDuJour() : absence->second;
            const double reste =
                prevue.CT_Nombre.value() * (1 - std::min(absent.conge, 1.0)) - absent.heures;
            if (reste <= NegligibleAbsence)
                continue;
            prevue.CT_Nombre = Operand::ofValue(reste, Operand::Entered);
            ajouts.push_back(prevue);
        }
        std::ranges::copy(pointees, std::back_inserter(ajouts));
        for (F_GHRSAL* pointage : lue.pointages)
            *pointage = sansSaJournee(*pointage, lue.prevue);
        ajoutees.insert(jour);
    }
    std::ranges::copy(ajouts, std::back_inserter(pointages));
    return ajoutees;
}

} // namespace ravo
