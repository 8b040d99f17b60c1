// The social funds: their list, which is also their chooser, their record and their print.
#pragma once

#include "core/datamodel/tables/funds.h"
#include "core/forms/handlers.h"

namespace ravo {

class EnsembleMarques;
struct OptionsFiche;

constexpr int traitementCaisses = 115;
constexpr int plusGrandCodeCaisse = 32767;

namespace EcranCaisses {
constexpr int Liste = 164;
constexpr int Choix = 167;
constexpr int Marques = 387;
constexpr int MarquesInversees = 738; // the set holds the funds left out
constexpr int Fiche = 165;
constexpr int Edition = 166;
} // namespace EcranCaisses

void KES_L_GereCaisses();

// Modal; changes `code` only when the user chose a fund. Those below `plusPetit` are not offered.
bool KES_L_ChoisitCaisse(int& code, int plusPetit = 0);
// Modal: the user ticks funds. With `marqueesSeules`, the list shows only those of the set.
bool KES_L_ChoisitCaisse(EnsembleMarques& marques, int ecran = EcranCaisses::Marques,
                         bool marqueesSeules = false);

// From the list. With `parametrage`, a fund of the standard plan may be saved.
void KES_G_OuvreCaisse(const OptionsFiche& options, bool parametrage = false);
// Creates one, modally, starting from `code`. True when it was written; `code` is then its own.
bool KES_G_GereCaisse(int& code);

void KES_E_EditeCaisses();

// Validates a field that holds a fund's number: 0 is accepted, the zoom opens the list, and an
// unknown fund may be created. Without `interactif`, an unknown one opens the list at once.
Answer KES_ControleCaisse(FieldCall& call, bool interactif = true);

void declareFundSamples();

} // namespace ravo
