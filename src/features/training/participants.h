// The screens of a session's participants: each has a file of its own.
#pragma once

#include "core/payroll/training/participants.h"
#include "toolkit/screens/standard/record_options.h"

namespace ravo {

namespace EcranDesParticipants {
enum : int { Fiche = 829, Liste = 832, AbsencesDUneDate = 1328 };
} // namespace EcranDesParticipants

void openParticipant(OptionsFiche options, const F_FORMATION& session);
// The absences of one of his dates; nothing when the user leaves them.
std::optional<std::vector<F_ABSENCE_PARTIC>> saisitAbsencesDuJour(const DateDeParticipation& jour);

QString designationDe(const ShortString<10>& matricule);

} // namespace ravo
