#include "print/job/mask/page_geometry.h"

#include "platform/switches.h"

namespace ravo {

GridMetrics GridMetrics::fromSwitches()
{
    GridMetrics grid;
    readSwitchPair(u"/CARYX=", grid.linesPerInch, grid.columnsPerInch);
    return grid;
}

void readSwitchPair(const char16_t* prefix, int& first, int& second)
{
    const QString value = switchValue(prefix, Qt::CaseInsensitive).value_or(QString());
    const auto read = [&](int section, int& target) {
        constexpr int Largest = 300;
        if (const int number = value.section(u',', section, section).toInt(); number > 0)
            target = std::min(number, Largest);
    };
    read(-1, second);
    if (value.contains(u','))
        read(0, first);
}

} // namespace ravo
