// What a social security number tells of its holder. It begins with 1 for a man and with 2 for a
// woman: his title must agree. Then come the year, the month and the department of his birth.
#pragma once

#include "core/runtime/stored_types.h"

#include <QStringList>

namespace ravo {

struct F_RENSSAL;

// Numbers that begin otherwise, as that of who waits for his own, tell nothing.
bool contreditCivilite(bool monsieur, const QString& nir);
bool contreditNaissance(DayNumber naissance, const QString& nir);
// What was just typed and goes against the number, or the number against it, as remarks.
QStringList contradictionsDuNIR(const F_RENSSAL& avant, const F_RENSSAL& apres);

// His number once it is entered, without its key: until then his record has the first digits,
// guessed from his civil status, which no paper is to show.
QString numeroSecuComplet(const F_RENSSAL& fiche);
// The same with its key.
QString numeroSecuEtCle(const F_RENSSAL& fiche);

// The one of his record, else that of his number; empty when neither tells it.
QString departementDeNaissance(const F_RENSSAL& fiche);

} // namespace ravo
