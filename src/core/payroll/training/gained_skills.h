// What a training session leaves to those who followed it.
#pragma once

#include "core/datamodel/records/F_FORMATION.h"

namespace ravo {

// Once it is over, and past its first step, each of its participants has the skills of its course,
// at its level or at his own if that is higher: but those whose record says no, or who have failed.
// For the transaction of whoever saves the session or a participant.
[[nodiscard]] bool apporteCompetences(const F_FORMATION& session);

} // namespace ravo
