// The standard caption and key of each numbered button, and the names of keys: the texts
// "BTN<nnn>", "MESS" and "ACCL".
#pragma once

#include <QString>

namespace ravo {

// A key as screens and menus number it: by its character, else by its PC scan code.
struct Touche {
    int caractere = 0;
    int codeEtendu = 0;

    bool operator==(const Touche&) const = default;
};

// Empty when there is none.
QString STRACCEL_NomTouche(Touche touche);
QString STRACCEL_TexteBouton(int numero);

// The key of a button; both codes are 0 when it has none.
Touche STRACCEL_Touche(int numero);

// The same key for Qt; Qt::Key_unknown when there is no such key.
QKeyCombination keyCombination(Touche touche);

} // namespace ravo
