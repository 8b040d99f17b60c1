#include "cases.h"

#include <QFile>
#include <QStringList>
#include <QTextStream>

#include <cmath>
#include <optional>

namespace ravo {

namespace {

constexpr double FewestHours = 0.01;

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
    if (statusColumn < 0 || !header.contains("brut"))
        refuse(path, 1, "the header must name the columns statut and brut");

    std::vector<PayCase> cases;
    for (int line = 2; !text.atEnd(); ++line) {
        const QStringList cells = cellsOf(text.readLine());
        if (cells == QStringList(1))
            continue;
        const QString status = cells.value(statusColumn);
        if (status != statusName(true) && status != statusName(false))
            refuse(path, line, "statut must be cadre or non-cadre, not \"" + status + '"');
        const auto number = [&](const QString& column, std::optional<double> absent = {}) {
            const QString cell = cells.value(header.indexOf(column));
            if (absent && cell.isEmpty())
                return *absent;
            bool isNumber = false;
            const double value = cell.toDouble(&isNumber);
            if (!isNumber || !std::isfinite(value) || value < 0)
                refuse(path, line, column + " must be a number from 0, not \"" + cell + '"');
            return value;
        };
        cases.push_back({line, status == statusName(true), number("brut"),
                         number("heures", PayCase().heures), number("heures_sup", 0)});
        if (cases.back().heures < FewestHours)
            refuse(path, line, "heures must not be 0");
    }
    return cases;
}

} // namespace ravo
