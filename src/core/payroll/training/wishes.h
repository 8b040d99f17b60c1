// The training that an employee has asked for: what was decided of it, and the enrolment that
// answers it.
#pragma once

#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"

#include <vector>

namespace ravo {

// ZR_SO_FlagInfosGenerales: the interview that it comes from is still being edited.
constexpr Byte souhaitProvisoire = 0x01;
constexpr int documentsDuSouhait = 120;

// Blank when there is none.
F_SOUHAIT souhaitNumero(int identifiant);
// His, by date.
std::vector<F_SOUHAIT> souhaitsDe(const ShortString<10>& matricule);

// Every status that it has had, the latest last.
std::vector<F_SOUHAITHISTOSTATUTS> statutsDe(const F_SOUHAIT& souhait);
// What a new one starts with, on the day of its request; blank when the company has no such status.
F_SOUHAITHISTOSTATUTS premierStatut(const F_SOUHAIT& souhait);

// The enrolment that answers a wish; blank when none does.
F_PARTICIPANT participationDe(const F_SOUHAIT& souhait);
// His oldest wish for the course of that session, else for its theme, that nobody has answered,
// refused or postponed; blank when he has none.
F_SOUHAIT souhaitPour(const ShortString<10>& matricule, const F_FORMATION& session);
// An enrolment that answers a wish takes over the request that was made. A blank wish leaves it as
// it is, and tied to none.
void attachToSouhait(F_PARTICIPANT& participation, const F_SOUHAIT& souhait);

} // namespace ravo
