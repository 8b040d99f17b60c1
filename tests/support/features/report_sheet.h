// Runs a report object with no window, and reads back what it exports as a spreadsheet.
//
//     const auto livre = createEdition(GenreEdition::LivreDePaie);
//     const Sheet sheet = sheetOf(*livre);
//     EXPECT_EQ(amountOf(sheet.row("Net à payer")[2]), 1234.56);
#pragma once

#include <QStringList>

#include <vector>

namespace ravo {
class TObjetEdition;
}

namespace ravo::test {

struct Sheet : std::vector<QStringList> {
    // Those that have a cell which starts with this text; row() throws unless there is just one.
    Sheet rows(const QString& start) const;
    QStringList row(const QString& start) const;
};

Sheet readSheet(const QString& path);
// The test fails unless the report is made.
Sheet sheetOf(TObjetEdition& edition);

// 0 for an empty cell; throws on a text.
double amountOf(const QString& cell);
// In cents, which add up and compare exactly.
long long cents(double amount);
inline long long cents(const QString& cell)
{
    return cents(amountOf(cell));
}

} // namespace ravo::test
