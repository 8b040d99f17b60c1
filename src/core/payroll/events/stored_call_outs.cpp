#include "core/payroll/events/stored_call_outs.h"

#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/events/open_days.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/withheld_hours.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace ravo {
namespace {

// One that was corrected once it was paid has several events, with the same times.
using Horaires = std::tuple<int, int>;
Horaires horairesDe(const F_GHRSAL& e)
{
    return {debutEnMinutes(e), finEnMinutes(e)};
}

bool createIntervention(ContexteEvaluation& contexte, const F_GHR& nature, F_GHRSAL intervention,
                        double heures)
{
    const F_GHRSAL telle = intervention;
    intervention.NoEnreg = 0;
    intervention.IdGHrSal = 0;
    intervention.EV_DateCreation = 0;
    intervention.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
    intervention.EV_DateValidite =
        validiteDuJour(&nature, *contexte.fiche, intervention.EV_PeriodeDebut);
    intervention.CT_Nombre = Operand::ofValue(heures, Operand::Entered);
    intervention.EV_FlagsControl = {};
    for (const int flag :
         {EtatEvenement::Importe, EtatEvenement::JourConfirme, EtatEvenement::Valorise})
        intervention.EV_FlagsControl.set(flag);
    for (const int flag : {EtatEvenement::FinDeNuit, EtatEvenement::DateeDuMatin})
        intervention.EV_FlagsControl.set(flag, telle.EV_FlagsControl.test(flag));
    if (!createEvenement(contexte, intervention))
        return false;
    valoriseA(contexte, nature, intervention, heures);
    return !contexte.ecritureRefusee;
}

} // namespace

std::vector<F_GHRSAL> heuresValides(ContexteEvaluation& contexte, const ShortString<4>& nature,
                                    DayNumber jour, bool (&isWanted)(const F_GHRSAL&))
{
    std::vector<F_GHRSAL> events = evenementsDuJour(contexte.donnees->file<F_GHRSAL>(),
                                                    contexte.salarie->SA_No_Salarie, nature, jour);
    std::erase_if(events, [&](const F_GHRSAL& e) { return isCancelled(e) || !isWanted(e); });
    return events;
}

bool estPointee(const F_GHRSAL& e)
{
    return isGenerated(e) && e.EV_FlagsControl.test(EtatEvenement::Importe) &&
           e.EV_HeureDebut != e.EV_HeureFin;
}

std::vector<F_GHRSAL> postesPointes(ContexteEvaluation& contexte, const ShortString<4>& nature,
                                    DayNumber jour)
{
    std::vector<F_GHRSAL> pointees;
    for (const F_GHRSAL& e : heuresValides(contexte, nature, jour, estPointee)) {
        const auto poste = std::ranges::find_if(
            pointees, [&](const F_GHRSAL& autre) { return estLeMemePoste(autre, e); });
        const double avant = poste == pointees.end() ? 0 : poste->CT_Nombre.value();
        F_GHRSAL& pointee = poste == pointees.end() ? pointees.emplace_back(e) : *poste;
        pointee.CT_Nombre = Operand::ofValue(avant + e.EV_Valeur, Operand::Entered);
    }
    return pointees;
}

std::vector<F_GHRSAL> interventionsConnues(ContexteEvaluation& contexte,
                                           const ShortString<4>& nature, DayNumber jour)
{
    std::map<Horaires, F_GHRSAL> tous;
    for (const F_GHRSAL& e : heuresValides(contexte, nature, jour, estUneIntervention)) {
        const auto [sien, isNew] = tous.try_emplace(horairesDe(e), e);
        const double avant = isNew ? 0 : sien->second.CT_Nombre.value();
        sien->second.CT_Nombre = Operand::ofValue(avant + e.EV_Valeur, Operand::Entered);
    }
    std::vector<F_GHRSAL> siennes;
    std::ranges::copy_if(std::views::values(tous), std::back_inserter(siennes),
                         [](const F_GHRSAL& e) { return e.CT_Nombre.value() > NegligibleHours; });
    return siennes;
}

bool enregistreLesInterventions(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour,
                                std::span<const F_GHRSAL> interventions)
{
    struct Intervention {
        F_GHRSAL telle;
        double due = 0; // less what is paid
        std::vector<F_GHRSAL> ouvertes;
    };
    std::map<Horaires, Intervention> toutes;
    for (F_GHRSAL e : interventions) {
        e.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
        roundHoraires(contexte, e, nature);
        toutes[horairesDe(e)] = {e, valeurPour(contexte, e, e.CT_Nombre), {}};
    }
    for (const F_GHRSAL& e : heuresValides(contexte, nature.NE_Code, jour, estUneIntervention)) {
        Intervention& sienne = toutes.try_emplace(horairesDe(e), Intervention{e}).first->second;
        if (isFrozen(e, &nature, *contexte.fiche))
            sienne.due -= e.EV_Valeur;
        else
            sienne.ouvertes.push_back(e);
    }
    for (const auto& [telle, due, ouvertes] : std::views::values(toutes)) {
        double heures = 0;
        for (const F_GHRSAL& e : ouvertes)
            heures += e.EV_Valeur;
        if (std::abs(heures - due) < NegligibleHours)
            continue;
        for (const F_GHRSAL& e : ouvertes)
            deleteEvenement(contexte, e);
        if (std::abs(due) > NegligibleHours && !createIntervention(contexte, nature, telle, due))
            return false;
    }
    return !contexte.ecritureRefusee;
}

} // namespace ravo
