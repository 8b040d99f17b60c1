// What a text still needs before it is shown: "%1 ligne(s) lue(s)" leaves the plural open.
#pragma once

#include <QString>

namespace ravo {

// Gives each "(s)" the number that stands before it in the text: "2 lignes lues", "0 refusée".
// One that has no number before it stays.
QString accordeEnNombre(const QString& texte);

// As a sentence that is shown alone. Remarks are written without a full stop, since a list may go
// on after them with names. A text of several lines is such a list, and stays.
QString enPhrase(const QString& texte);

} // namespace ravo
