// What a training session leaves to those who followed it.
#pragma once

#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_PARTICIPANT.h"

#include <vector>

namespace ravo {

// Once it is over, and past its first step, each of its participants has the skills of its course,
// at its level or at his own if that is higher: but those whose record says no, or who have failed.
// For the transaction of whoever saves the session or a participant.
[[nodiscard]] bool apporteCompetences(const F_FORMATION& session);

// What he has of it, and still as it was then: of no use once he is found not to have followed it.
std::vector<F_DESCOMP> competencesApportees(const F_PARTICIPANT& participant,
                                            const F_FORMATION& session);
// All of them or none.
[[nodiscard]] bool retireCompetences(const std::vector<F_DESCOMP>& apportees);

} // namespace ravo
