#include "cases.h"

#include <QFile>
#include <QStringList>
#include <QTextStream>

#include <cmath>

namespace ravo {

namespace {

QStringList cellsOf(const QString& line)
{
    QStringList cells(1);
    bool quoted = false;
    for (const QChar character : line) {
        if (character == '"')
            quoted = !quoted;
        else if (character == ',' && !quoted)
            cells.emplace_back();
        else
            cells.last() += character;
    }
    for (QString& cell : cells)
        cell = cell.trimmed();
    return cells;
}

[[noreturn]] void refuse(const QString& path, int line, const QString& reason)
{
    throw RunError(QString("%1, line %2: %3").arg(path, QString::number(line), reason));
}

} // namespace

QString statusName(bool cadre)
{
    return cadre ? "cadre" : "non-cadre";
}

std::vector<PayCase> readCases(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        throw RunError(path + ": " + file.errorString());
    QTextStream text(&file);

    const QStringList header = cellsOf(text.readLine());
    const qsizetype statusColumn = header.indexOf("statut");
    const qsizetype grossColumn = header.indexOf("brut");
    if (statusColumn < 0 || grossColumn < 0)
        refuse(path, 1, "the header must name the columns statut and brut");

    std::vector<PayCase> cases;
    for (int line = 2; !text.atEnd(); ++line) {
        const QStringList cells = cellsOf(text.readLine());
        if (cells == QStringList(1))
            continue;
        const QString status = cells.value(statusColumn);
        if (status != statusName(true) && status != statusName(false))
            refuse(path, line, "statut must be cadre or non-cadre, not \"" + status + '"');
        bool isNumber = false;
        const double gross = cells.value(grossColumn).toDouble(&isNumber);
        if (!isNumber || !std::isfinite(gross) || gross < 0)
            refuse(path, line, "brut must be an amount, not \"" + cells.value(grossColumn) + '"');
        cases.push_back({line, status == statusName(true), gross});
    }
    return cases;
}

} // namespace ravo
