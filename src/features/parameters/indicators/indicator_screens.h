// What the screens of indicators call of each other.
#pragma once

#include "toolkit/screens/standard/record_options.h"

namespace ravo {

namespace EcransIndicateurs {
constexpr int Valeur = 553;
constexpr int Valeurs = 554;
constexpr int Cumul = 561;
constexpr int Cumuls = 562;
constexpr int ChoixDePeriode = 574;
constexpr int CumulsSociete = 1200;
constexpr int Indicateurs = 5813;
constexpr int Choix = 5814;
constexpr int Indicateur = 5815;
constexpr int Calcul = 5817;
constexpr int Effacement = 5818;
} // namespace EcransIndicateurs

bool BIL_L_ChoisitIndicateur(QString& code);
void BIL_G_OuvreIndicateur(const OptionsFiche& options);
void BIL_G_OuvreClavier();

} // namespace ravo
