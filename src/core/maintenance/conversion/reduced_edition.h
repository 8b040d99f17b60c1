// A company of the reduced edition, which bears a mark in its payroll parameters, becomes a full
// one the first time that it is opened here.
#pragma once

namespace ravo {

enum class ConversionLumane { Faite = 0, SansCopie = 1, MarqueRestee = 2 };

// Keeps a copy of the open company beside it, "<name>_conversion.rvb", then clears the mark. A
// failed copy is told, and changes nothing.
ConversionLumane CONVLUMANE_Convertit();

} // namespace ravo
