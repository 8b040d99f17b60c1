// The text of the two values that are not plain numbers: operands and times of day.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

// A number right-aligned in `width`, or the 10 characters of a code.
QString VALEUR_Formate(int width, int decimals, const Operand& valeur);

// The same number or the same code, whatever the flags.
bool VALEUR_Egale(const Operand& first, const Operand& second);

// A time is a number of minutes since midnight.
constexpr int minutesParJour = 24 * 60;

struct Heure {
    int heures = 0;
    int minutes = 0;
};

constexpr Heure HEURE_Decompose(int minutes)
{
    return {minutes / 60, minutes % 60};
}

constexpr int HEURE_Compose(int heures, int minutes)
{
    return heures * 60 + minutes;
}

// "hh:mm", hour 24 as "00"; cut on the right or padded on the left to `width`.
QString HEURE_Formate(int minutes, int width = 5);

} // namespace ravo
