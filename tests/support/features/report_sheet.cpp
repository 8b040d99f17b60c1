#include "support/features/report_sheet.h"

#include "core/platform/code_pages.h"
#include "core/printing/output/printers.h"
#include "core/report-objects/report.h"
#include "support/core/sandbox.h"

#include <QRegularExpression>

namespace ravo::test {

Sheet Sheet::rows(const QString& start) const
{
    Sheet found;
    std::ranges::copy_if(*this, std::back_inserter(found), [&](const QStringList& cells) {
        return std::ranges::any_of(cells, [&](const QString& c) { return c.startsWith(start); });
    });
    return found;
}

QStringList Sheet::row(const QString& start) const
{
    const Sheet found = rows(start);
    if (found.size() != 1)
        throw std::runtime_error(
            QString("%1 rows hold \"%2\"").arg(found.size()).arg(start).toStdString());
    return found.front();
}

Sheet readSheet(const QString& path)
{
    static const QRegularExpression cell(R"re(=?"((?:[^"]|"")*)";)re");
    Sheet sheet;
    for (const QString& line : fromCp1252(contentOf(path)).split("\r\n", Qt::SkipEmptyParts)) {
        QStringList& cells = sheet.emplace_back();
        for (const QRegularExpressionMatch& match : cell.globalMatch(line))
            cells << match.captured(1).replace("\"\"", "\"").trimmed();
    }
    return sheet;
}

Sheet sheetOf(TObjetEdition& edition)
{
    const QString path = "report.csv";
    QFile::remove(path);
    edition.output = {.code = destination_code::Spreadsheet, .fileName = path, .nameGiven = true};
    EXPECT_EQ(edition.execute(), ResultatEdition::Faite);
    return readSheet(path);
}

double amountOf(const QString& cell)
{
    QString digits = cell;
    digits.remove(QRegularExpression("\\s", QRegularExpression::UseUnicodePropertiesOption));
    bool valid = true;
    const double amount = digits.isEmpty() ? 0 : digits.replace(',', '.').toDouble(&valid);
    if (!valid)
        throw std::runtime_error("not an amount: " + cell.toStdString());
    return amount;
}

long long cents(double amount)
{
    return std::llround(amount * 100);
}

} // namespace ravo::test
