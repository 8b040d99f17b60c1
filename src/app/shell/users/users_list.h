// The administrator's list of the users.
#pragma once

namespace ravo {

constexpr int EcranListeUtilisateurs = 140;

void USR_ListeUtilisateurs();

} // namespace ravo
