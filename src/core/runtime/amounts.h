// Rounding and display of amounts.
#pragma once

#include <QString>

namespace ravo {

// The payroll rounding, the only one: to 6 decimals, which removes binary noise, then half away
// from zero. 2.675 gives 2.68. The result is never -0.
double ArrondiDecimales(int decimals, double value);

// One unit of the last decimal: 0.01 for 2.
double roundingStep(int decimals);

// French, unless the settings "intl/sdecimal" and "intl/sThousand" say otherwise.
QChar SeparateurDecimal();
QChar SeparateurMilliers();

// An amount right-aligned in `width`. This is display, not payroll rounding: exact ties go to even.
// What does not fit loses its separators, then shows width + 1 characters led by "*".
QString FormatMontant(int width, int decimals, bool withSign, double value, bool withSeparators);

// "-1 234,50": with its sign, as wide as it needs.
QString formatAmount(double value, int decimals = 2, bool withSeparators = true);

} // namespace ravo
