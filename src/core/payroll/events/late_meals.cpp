#include "core/payroll/events/late_meals.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/stored_weeks.h"

#include <algorithm>

namespace ravo {

Periode joursDesRepasApprisTard(ContexteEvaluation& contexte)
{
    const Periode appris = joursApprisTard(contexte);
    const F_RENSSAL& fiche = *contexte.fiche;
    if (!attendSonRappel(fiche, fiche.FP_Salaire_.DateDeCloture))
        return appris;
    const Periode replanifies = joursReplanifies(contexte, Replanifies::Tous);
    if (replanifies.debut == 0 || replanifies.fin < replanifies.debut)
        return appris;
    return appris.debut == 0 ? replanifies
                             : Periode{std::min(appris.debut, replanifies.debut),
                                       std::max(appris.fin, replanifies.fin)};
}

QScopedValueRollback<bool> planningDesRepas(ContexteEvaluation& contexte, PostesConnus connus)
{
    // Once a payslip has settled another one, that one gave them.
    const bool vientDeChanger = connus == PostesConnus::QuandPayes && !contexte.planningPaye &&
                                joursReplanifies(contexte, Replanifies::Tous).debut != 0;
    return QScopedValueRollback(contexte.planningPaye, contexte.planningPaye || vientDeChanger);
}

int repasPayes(ContexteEvaluation& contexte, Periode jours)
{
    if (jours.debut == 0)
        return 0;
    const auto planning = planningDesRepas(contexte, PostesConnus::QuandPayes);
    return joursAvecRepas(contexte, jours, PostesConnus::QuandPayes);
}

} // namespace ravo
