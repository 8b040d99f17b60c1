// The sheet that masks are laid out on: A4, measured in twips (1/1440 inch). It does not depend
// on any printer, so that a document has the same pages on paper, on screen and as PDF.
#pragma once

#include <cstdint>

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

    // The usual grid, or that of "/CARYX=lines,columns".
    static GridMetrics fromSwitches();

    int lineHeight() const { return TwipsPerInch / linesPerInch; }
    int linesPerPage(Orientation orientation) const
    {
        return (sheetHeight(orientation) - 2 * GridTop) * linesPerInch / TwipsPerInch;
    }
};

// Reads a switch of the form "first,second" or "second" alone. Other parts are left as they are.
void readSwitchPair(const char16_t* prefix, int& first, int& second);

} // namespace ravo
