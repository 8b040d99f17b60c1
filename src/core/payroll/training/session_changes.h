// What a session that is saved changes for those who are enrolled in it: the user chooses which of
// the changes apply, and to whom.
#pragma once

#include "core/payroll/training/sessions.h"

#include <set>

namespace ravo {

namespace ChangementSession {
enum : int {
    TypeAction = 1,
    Classification = 2,
    Cadre = 4,
    Convention = 8,
    Dates = 16,
    Couts = 32, // new lines
    Montants = 64,
    TypeFinancement = 128,
    OrganismeFinancement = 256,
    Recalcul = 512,
    LignesRetirees = 1024, // always applied: the lines of a participant are those of his session
};
} // namespace ChangementSession

// 0 for a session without participants.
int changementsDe(const SessionDeFormation& stockee, const SessionDeFormation& saisie);

// Rewrites the participants, inside the caller's transaction. Those who are not among `choisis`
// keep all but the lines that the session has lost.
[[nodiscard]] bool repercuteSurParticipants(const SessionDeFormation& stockee,
                                            const SessionDeFormation& saisie, int changements,
                                            const std::set<int>& choisis);

} // namespace ravo
