// Input masks: the shape of codes such as employee numbers and accounts, in ten numbered slots.
//
// A form has one character for each position: "A" letter or digit, "T" text, "E" digit, "L" letter,
// "B", "F" or "M" anything. Any other character is a literal.
#pragma once

#include <QString>

#include <optional>

namespace ravo {

constexpr int masqueDesCodes = 9; // shared: each screen defines it for its own codes
constexpr int masqueMatricule = 10;

struct MasqueSaisie {
    QString forme;
    QChar remplissageA = u' '; // also fills "T" positions
    QChar remplissageE = u' ';
    QChar remplissageL = u' ';
    bool cadreADroite = false; // the last run typed moves to the right of its positions

    // Fills the positions that `text` does not reach. With `maximum`, gives the greatest text
    // that begins so: the upper bound of a search.
    QString complete(QString text, bool maximum = false, int maxLength = 255) const;

    // Whether every character of a stored or imported code fits its position.
    bool accepts(QStringView text) const;

    // What a field shows of what is being typed: the same, with the literals put in their places.
    // Nothing when a character does not fit or the text is too long.
    std::optional<QString> arrange(QStringView typed) const;
};

// A slot outside 1 to 10 is ignored, and reads as an empty mask.
void MASQUE_Definit(int slot, const QString& forme, QChar remplissageA = u' ',
                    QChar remplissageE = u' ', QChar remplissageL = u' ', int justification = 0);
MasqueSaisie MASQUE_Lit(int slot);

[[nodiscard]] QString MASQUE_Applique(int slot, bool maximum, const QString& text,
                                      int maxLength = 255);
bool MASQUE_Verifie(int slot, QStringView text);

} // namespace ravo
