// Texts that count leave the plural open: "%1 ligne(s) lue(s)".
#pragma once

#include <QString>

namespace ravo {

// Gives each "(s)" the number that stands before it in the text: "2 lignes lues", "0 refusée".
// One that has no number before it stays.
QString accordeEnNombre(const QString& texte);

} // namespace ravo
