// The identification screen.
#pragma once

#include "core/workstation/user_session.h"

namespace ravo {

constexpr int EcranIdentification = 18;

// Null when the user gives up.
std::unique_ptr<UserSession> OPUT_IdentifieUtilisateur();

} // namespace ravo
