// Whoever leaves the company before a training session that he is enrolled in.
#pragma once

#include "core/payroll/training/participants.h"

namespace ravo {

// Those in the sessions that start after his departure, but those of a closed exercise.
std::vector<Inscription> inscriptionsApresSonDepart(const ShortString<10>& matricule);
// Their sessions then cost what those who stay do. All of them or none.
[[nodiscard]] bool retireInscriptions(const std::vector<Inscription>& inscriptions);

} // namespace ravo
