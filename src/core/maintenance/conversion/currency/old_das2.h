// The declared establishments as older versions kept them, in a file beside the company. They are
// converted in a copy, which takes the file's place once the company itself is converted.
#pragma once

#include "core/maintenance/conversion/currency/currency_conversion.h"

namespace ravo::currency {

QString cheminAncienneDAS2();
// True when there is no such file.
[[nodiscard]] bool convertAncienneDAS2(const MonnaiesDeConversion& monnaies);
// With `converted` false, its copy is forgotten.
void finishAncienneDAS2(bool converted);

} // namespace ravo::currency
