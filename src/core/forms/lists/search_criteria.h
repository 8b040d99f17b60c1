// What the user looks for in a list: a code or a label.
#pragma once

#include "core/runtime/value_ref.h"

#include <QString>

namespace ravo {

// "*X" contains, "X*" begins with, "X" equals; blind to case, accents and outer blanks. An empty
// text never matches, and a star alone matches nothing.
bool matchesPattern(const QString& text, const QString& pattern);

struct CriteresRecherche {
    QString code;
    int numero = 0; // for a list whose codes are numbers
    QString libelle;

    bool hasCode() const { return !code.trimmed().isEmpty() || numero != 0; }
    bool hasLibelle() const { return !libelle.trimmed().isEmpty(); }
    bool isEmpty() const { return !hasCode() && !hasLibelle(); }

    // The first criterion that is given decides; with none, every record matches.
    bool matches(const ValueRef& recordCode, const ValueRef& recordLabel) const;
};

} // namespace ravo
