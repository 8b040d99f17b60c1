// Hands an exchange file over, and notes in the company what was sent.
#pragma once

#include "features/exchange/rules/exchange.h"

namespace ravo {

// The company gets its identifier at its first exchange, and keeps it. Answers the last day that
// the other program has declared, 0 for none; nothing when the identifier could not be kept.
std::optional<DayNumber> Exter_OuvreConnexion(GenreEchange genre);

// Where the file is written before it is handed over.
QString Exter_CheminDuFichier();

struct EnvoiEchange {
    QString depot;  // where the file is; empty when it was not handed over
    QString raison; // what went wrong, even after the file was handed over
};
// The file goes into the deposit folder; then the stoppages, the certificates and the moment of the
// exchange are marked together. Without an amount to assess them on, no stoppage is marked.
[[nodiscard]] EnvoiEchange Exter_EnvoieFichier(const DemandeEchange& demande,
                                               const EchangeEcrit& ecrit, const QString& chemin);

} // namespace ravo
