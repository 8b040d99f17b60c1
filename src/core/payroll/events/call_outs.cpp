#include "core/payroll/events/call_outs.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <map>

namespace ravo {
namespace {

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
std::vector<F_GHRSAL> heuresPointees(ContexteEvaluation& contexte, const F_GHRSAL& prevue)
{
    std::vector<F_GHRSAL> pointees;
    for (const F_GHRSAL& e :
         evenementsDuJour(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                          prevue.NE_CodeNature, prevue.EV_PeriodeDebut)) {
        if (!e.EV_FlagsControl.test(EtatEvenement::Importe) || isCancelled(e) ||
            !seRecouvrent(e, prevue))
            continue;
        const auto poste = std::ranges::find_if(
            pointees, [&](const F_GHRSAL& autre) { return estLeMemePoste(autre, e); });
        F_GHRSAL& pointee = poste == pointees.end() ? pointees.emplace_back(e) : *poste;
        const double avant = poste == pointees.end() ? 0 : pointee.CT_Nombre.value();
        pointee.CT_Nombre = Operand::ofValue(avant + e.EV_Valeur, Operand::Entered);
    }
    return pointees;
}

} // namespace

std::set<DayNumber> ajouteLesJourneesDesInterventions(ContexteEvaluation& contexte,
                                                      std::vector<F_GHRSAL>& pointages)
{
    constexpr double mostOfADay = 0.75;
    if (pointages.empty())
        return {};
    const auto [premier, dernier] =
        std::ranges::minmax(pointages | std::views::transform([](const F_GHRSAL& e) {
                                return e.EV_PeriodeDebut.get();
                            }));
    const Periode jours{premier, dernier};
    const HeuresPrevues prevues(contexte, jours);
    std::map<DayNumber, F_GHRSAL> journees;
    std::map<DayNumber, double> interventions;
    for (const F_GHRSAL& pointage : pointages) {
        const DayNumber jour = pointage.EV_PeriodeDebut;
        if (pointage.EV_HeureDebut == pointage.EV_HeureFin || pointage.CT_Nombre.isCode())
            return {};
        const double duJour = prevues.employe(jour);
        if (duJour <= 0)
            continue;
        const F_GHRSAL prevue = journeePrevue(prevues, pointage);
        interventions[jour] += pointage.CT_Nombre.value();
        if (seRecouvrent(pointage, prevue) || interventions[jour] > mostOfADay * duJour)
            return {};
        journees.emplace(jour, prevue);
    }

    const auto absences =
        absencesParJour(contexte, evenementsConnus(contexte, jours, PostesConnus::Aujourdhui),
                        jours, PostesConnus::Aujourdhui);
    std::set<DayNumber> ajoutees;
    for (const auto& [jour, prevue] : journees) {
        if (absences.contains(jour))
            continue;
        const std::vector<F_GHRSAL> pointees = heuresPointees(contexte, prevue);
        if (pointees.empty())
            pointages.push_back(prevue);
        else
            std::ranges::copy(pointees, std::back_inserter(pointages));
        ajoutees.insert(jour);
    }
    return ajoutees;
}

} // namespace ravo
