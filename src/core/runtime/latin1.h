// Texts for files in ISO 8859-1.
#pragma once

#include <QString>

namespace ravo {

// Writes otherwise the letters of the company's texts that this alphabet lacks: "œ", typographic
// quotes, "€". `inconnu` stands for any other.
QString enLatin1(const QString& texte, QChar inconnu = u'?');

} // namespace ravo
