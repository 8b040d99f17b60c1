// Who works on public holidays may have one off all the same, when his line stands still: his clock
// says 0 for it. It is then as one that his planning takes off, and costs him nothing (article
// L3133-3).
#pragma once

#include <span>

namespace ravo {

class HeuresPrevues;
struct ContexteEvaluation;
struct F_GHRSAL;

// Takes such days off the planned hours. One of a week in which he worked on a day off was moved,
// and stays a day of work.
void chomeLesFeriesArretes(ContexteEvaluation& contexte, HeuresPrevues& prevues,
                           std::span<const F_GHRSAL> evenements);

} // namespace ravo
