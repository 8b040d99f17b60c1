// What the runs of working time share: the periods that they go through, and the events that they
// make there.
#pragma once

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/period_rules.h"

#include <QScopedValueRollback>
#include <QStringList>

#include <algorithm>
#include <map>
#include <optional>
#include <span>
#include <vector>

namespace ravo {

constexpr double NegligibleHours = 0.005; // they are typed, and paid, to the hundredth

using Events = std::span<F_GHRSAL>;
using Flags = std::initializer_list<int>;

bool hasAny(const F_GHRSAL& evenement, Flags flags);
DayNumber endOfPeriod(DayNumber debut, const DescripteurPeriodicite& periodicite, DayNumber last);
// The period up to his departure; nothing when he had left, or was not hired yet.
std::optional<Periode> whileEmployed(const F_RENSSAL& fiche, Periode periode);
bool isPaidEvent(ContexteEvaluation& contexte, const F_GHRSAL& evenement);
// The sum of the valued events whose nature has that option.
double sumOf(ContexteEvaluation& contexte, Events evenements, int option);
void reportUnvalued(ContexteEvaluation& contexte, Events evenements, int option);
// What the period's events give each cumul, for the constants that sum cumuls over events.
std::map<int, double> GHR_CumuleNaturesACumuler(ContexteEvaluation& contexte, Events evenements);
// Creates an event and values it. Answers it with no record number when it could not be.
F_GHRSAL createComputed(ContexteEvaluation& contexte, const ShortString<4>& code, Periode periode,
                        std::optional<double> valeur, int flag);
void setFlag(ContexteEvaluation& contexte, F_GHRSAL& evenement, int flag, bool wanted);

void GHR_RegenerationAutomatique(ContexteEvaluation& contexte, Periode periode,
                                 const QStringList& naturesExclues);

// Deletes an event and takes what it gave out of the open history.
void removeEvenement(ContexteEvaluation& contexte, const F_GHRSAL& evenement);

// Calls `step` on each whole period of the range, with the events that end in it.
template <typename Step>
void forEachPeriod(ContexteEvaluation& contexte, Periode range,
                   const DescripteurPeriodicite& periodicite, const Step& step)
{
    std::vector<F_GHRSAL> evenements = evenementsFinissant(contexte.donnees->file<F_GHRSAL>(),
                                                           contexte.salarie->SA_No_Salarie, range);
    std::erase_if(evenements, [](auto& e) { return isCancelled(e) || e.EV_PeriodeDebut == 0; });

    const QScopedValueRollback state(contexte.evenements);
    const QScopedValueRollback date(contexte.dateDePaie);
    const QScopedValueRollback start(contexte.debutPeriode);
    const QScopedValueRollback end(contexte.finPeriode);
    auto first = evenements.begin();
    for (DayNumber debut = range.debut; debut != 0 && debut <= range.fin;) {
        const Periode periode{debut, endOfPeriod(debut, periodicite, range.fin)};
        if (periode.fin < debut || periode.fin > range.fin)
            return;
        const auto last = std::find_if(first, evenements.end(),
                                       [&](auto& e) { return e.EV_PeriodeFin > periode.fin; });
        contexte.evenements.periode = periode;
        EVT_InitContexteEvaluation(contexte, periode.fin, periode);
        step(periode, Events(first, last));
        first = last;
        debut = addDays(periode.fin, 1);
    }
}

// Removes the events that pass the test, and answers the others. Nothing, and none is removed,
// when one of them is paid.
template <typename Own>
std::optional<Events> withoutOwn(ContexteEvaluation& contexte, Events evenements, const Own& isOwn)
{
    if (std::ranges::any_of(evenements,
                            [&](auto& e) { return isOwn(e) && isPaidEvent(contexte, e); }))
        return std::nullopt;
    const auto own = std::ranges::stable_partition(evenements, std::not_fn(isOwn));
    for (const F_GHRSAL& evenement : own)
        removeEvenement(contexte, evenement);
    return Events(evenements.begin(), own.begin());
}

} // namespace ravo
