// The record screen of a user.
#pragma once

#include "core/session/records/F_USER.h"

namespace ravo {

constexpr int EcranFicheUtilisateur = 141;
constexpr int EcranMaFiche = 142;

// Both run modally. A new user takes the settings and the rights of `model`, when there is one.
void createUtilisateur(const F_USER* model);
void editUtilisateur(const F_USER& user, int ecran);

} // namespace ravo
