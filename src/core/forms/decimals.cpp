#include "core/forms/decimals.h"

#include "core/runtime/amounts.h"

#include <algorithm>
#include <array>

namespace ravo {
namespace {

std::array<int, 17> decimalsByKind = {0, 1, 2, 3, 4, 5};

bool isKnown(int genre)
{
    return genre >= 0 && genre < int(decimalsByKind.size());
}

} // namespace

int SAISVARS_NbDecimales(int genre)
{
    return isKnown(genre) ? decimalsByKind[genre] : 0;
}

void SAISVARS_FixeNbDecimales(int genre, int decimales)
{
    if (isKnown(genre))
        decimalsByKind[genre] = decimales;
}

int decimalsNeeded(double value, int fewest, int most)
{
    int decimals = std::min(fewest, most);
    while (decimals < most && ArrondiDecimales(decimals, value) != ArrondiDecimales(most, value))
        ++decimals;
    return decimals;
}

} // namespace ravo
