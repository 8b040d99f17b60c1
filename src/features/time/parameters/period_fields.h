// The two ends of a period, neither of which may be empty. A check that refuses has said why.
#pragma once

#include "core/forms/handlers.h"
#include "core/forms/pushed_end.h"

namespace ravo {

// A later start pushes the end.
Answer saisieDebut(FieldCall& call, Day& fin, PushedEnd& poussee);
// An end before the start is refused.
Answer saisieFin(FieldCall& call, DayNumber debut);

} // namespace ravo
