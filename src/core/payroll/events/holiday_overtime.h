// The overtime that a planning has in a week with a public holiday off. None of its hours is worked
// (article L3121-28), but the day costs nothing to whoever has a monthly salary (article L3133-3):
// he is paid what the week would have had with it.
#pragma once

#include "core/payroll/events/computed_events.h"

namespace ravo {

// Beyond `seuil`, where overtime begins, and what he worked of it by himself. `travail`: the hours
// of that period, `faites` in all.
double heuresSupDesFeries(ContexteEvaluation& contexte, Periode periode, Events travail,
                          double faites, double seuil);

} // namespace ravo
