// The numbered sets of characters that a text field may be restricted to (CarPermis).
#pragma once

#include <QString>

#include <bitset>

namespace ravo {

class JeuCaracteres {
public:
    // Items parted by ";": a code of code page 1252, a range "48..57", or the letter of a class:
    // A letters, C digits, D punctuation, E codes 128 to 168, G codes 169 to 255, M accented
    // letters, T everything.
    explicit JeuCaracteres(QStringView definition);

    bool contains(QChar character) const;

private:
    void addClass(QChar letter);
    void add(int first, int last);

    std::bitset<256> codes_;
};

// The set of text "CAR<nn>". Set 0, like any set that is not defined, allows everything.
JeuCaracteres SUNT_JeuCaracteres(int numero);

} // namespace ravo
