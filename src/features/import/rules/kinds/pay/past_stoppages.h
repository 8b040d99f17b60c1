// The work stoppages of before, and those that a file tells again otherwise.
#pragma once

namespace ravo {

struct ContexteEvaluation;
struct F_ArretDeTravail;

// Answers an error, or 0.
int createArret(ContexteEvaluation& contexte, const F_ArretDeTravail& lue);

} // namespace ravo
