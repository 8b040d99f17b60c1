// The commands that lists of records share, beside those that open or delete a record.
#pragma once

#include "toolkit/screens/standard/standard_context.h"

namespace ravo::Commande {

// Field commands: they act on the selected rows.
constexpr int Marquer = 52;
constexpr int Demarquer = 53;

// Screen commands.
constexpr int Serie = 13;
constexpr int ToutMarquer = 50; // every record of the file
constexpr int ToutDemarquer = 51;
constexpr int ToutAfficher = 97;
constexpr int RechercherSuivant = 98;
constexpr int FiltrerANouveau = 99;
constexpr int Rechercher = 121;
constexpr int Filtrer = 122;
constexpr int MarquerLignes = 210; // only the records that are rows
constexpr int DemarquerLignes = 211;

} // namespace ravo::Commande
