// The records that hang on a fund or repeat its data. Those that write are meant for the caller's
// transaction, and answer false at the first refusal.
#pragma once

#include "core/datamodel/tables/funds.h"

#include <QStringList>

namespace ravo {

class EnsembleMarques;

// Its DUCS codes and its break codes.
bool caisseADesCodes(int code);
[[nodiscard]] bool copyCodesDeLaCaisse(int source, int code);

// Gives its name, address and affiliation number to the establishments whose main fund it is. One
// that didn't have the number of `avant`, the fund until now, has its own and keeps it.
[[nodiscard]] bool carryCaissePrincipale(const F_KES& caisse, const F_KES& avant);

// The codes of the establishments, other than `exclus`, that keep a copy of the fund. Without
// `avecModifiees`, a copy that was edited by hand does not count.
QStringList etablissementsDeLaCaisse(int code, const EnsembleMarques& exclus, bool avecModifiees);
// Brings their copies up to date, except those edited by hand.
[[nodiscard]] bool carryCaisseToCopies(const F_KES& caisse, const QStringList& etablissements);

} // namespace ravo
