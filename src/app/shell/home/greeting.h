// The assistants that greet a new user: one leads to the first screens to fill in, the other
// presents the program. An installation uses one of them, until the user asks not to see it again.
#pragma once

#include "core/session/installation_settings.h"

namespace ravo {

constexpr int EcranAssistantDemarrage = 2601;
constexpr int EcranAssistantUtilisateur = 20001;

// Runs the assistant if this is its moment and the user is still to see it.
void accueilleUtilisateur(AssistantAccueil moment);

void registerGreeting();

} // namespace ravo
