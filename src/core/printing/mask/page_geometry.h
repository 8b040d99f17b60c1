// The sheet that masks are laid out on: A4, measured in twips (1/1440 inch). It does not depend
// on any printer, so that a document has the same pages on paper, on screen and as PDF.
#pragma once

#include <QByteArray>

#include <algorithm>
#include <cstdint>
#include <optional>

namespace ravo {

// As print settings code it. A mask's page record uses the two numbers the other way round.
enum class Orientation : std::int16_t { ParDefaut = 0, Portrait = 1, Paysage = 2 };

constexpr int TwipsPerInch = 1440;
constexpr int TwipsPerPoint = 20;
constexpr double TwipsPerMillimetre = TwipsPerInch / 25.4;

// The character grid of text pages, and where it starts on the sheet.
constexpr int GridLinesPerInch = 8;
constexpr int GridColumnsPerInch = 17;
constexpr int GridLeft = TwipsPerInch / 4;
constexpr int GridTop = TwipsPerInch * 3 / 8;

constexpr int sheetWidth(Orientation orientation)
{
    return orientation == Orientation::Paysage ? 16838 : 11906;
}

constexpr int sheetHeight(Orientation orientation)
{
    return orientation == Orientation::Paysage ? 11906 : 16838;
}

struct GridMetrics {
    int linesPerInch = GridLinesPerInch;
    int columnsPerInch = GridColumnsPerInch;

    int left = GridLeft;
    int right = 0;
    int top = GridTop;
    int bottom = GridTop;
    // In 1/300 inch. The height is that of a cell with its leading.
    int letterHeight = 50;
    int letterWidth = 18;

    // The usual grid, or that of "/CARYX=lines,columns" and "/TAILLE=height,width".
    static GridMetrics fromSwitches();

    // The line that carries it in a spool; nothing for any other line.
    QByteArray command() const;
    static std::optional<GridMetrics> fromCommand(const QByteArray& line);

    int lineHeight() const { return TwipsPerInch / linesPerInch; }
    int linesPerPage(Orientation orientation) const
    {
        return std::max((sheetHeight(orientation) - top - bottom) * linesPerInch / TwipsPerInch, 1);
    }
    bool operator==(const GridMetrics&) const = default;
};

} // namespace ravo
