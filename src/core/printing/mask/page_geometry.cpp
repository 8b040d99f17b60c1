#include "core/printing/mask/page_geometry.h"

#include "core/platform/switches.h"

#include <QList>

#include <span>

namespace ravo {

namespace {

constexpr int Largest = 300;
constexpr QByteArrayView GridCommand = "#Grille";
constexpr int GridMetrics::*Sizes[] = {&GridMetrics::linesPerInch, &GridMetrics::columnsPerInch,
                                       &GridMetrics::letterHeight, &GridMetrics::letterWidth};
constexpr int GridMetrics::*Margins[] = {&GridMetrics::left, &GridMetrics::right, &GridMetrics::top,
                                         &GridMetrics::bottom};

// Reads a switch of the form "first,second" or "second" alone. Other parts are left as they are.
void readSwitchPair(const char16_t* prefix, int& first, int& second)
{
    const QString value = switchValue(prefix, Qt::CaseInsensitive).value_or(QString());
    const auto read = [&](int section, int& target) {
        if (const int number = value.section(u',', section, section).toInt(); number > 0)
            target = std::min(number, Largest);
    };
    read(-1, second);
    if (value.contains(u','))
        read(0, first);
}

} // namespace

GridMetrics GridMetrics::fromSwitches()
{
    GridMetrics grid;
    readSwitchPair(u"/CARYX=", grid.linesPerInch, grid.columnsPerInch);
    readSwitchPair(u"/TAILLE=", grid.letterHeight, grid.letterWidth);
    return grid;
}

QByteArray GridMetrics::command() const
{
    QByteArray line = GridCommand.toByteArray();
    for (const auto& members : {std::span(Sizes), std::span(Margins)}) {
        for (const auto member : members)
            line += ';' + QByteArray::number(this->*member);
    }
    return line;
}

std::optional<GridMetrics> GridMetrics::fromCommand(const QByteArray& line)
{
    if (!line.startsWith(GridCommand))
        return std::nullopt;
    const QList<QByteArray> parts = line.split(';');
    GridMetrics grid;
    qsizetype part = 1;
    for (const auto size : Sizes)
        grid.*size = std::clamp(parts.value(part++).toInt(), 1, Largest);
    for (const auto margin : Margins)
        grid.*margin =
            std::clamp(parts.value(part++).toInt(), 0, sheetHeight(Orientation::Portrait));
    return grid;
}

} // namespace ravo
