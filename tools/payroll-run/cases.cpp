#include "cases.h"

#include <QFile>
#include <QTextStream>

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

namespace ravo {

namespace {

constexpr double FewestHours = 0.01;
const QStringList LabelColumns{"salarie", "mois", "contrat", "effectif", "statut"};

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

PayCases readCases(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        throw RunError(path + ": " + file.errorString());
    QTextStream text(&file);

    const QStringList header = cellsOf(text.readLine());
    if (!header.contains("statut") || !header.contains("brut"))
        refuse(path, 1, "the header must name the columns statut and brut");

    PayCases cases;
    for (const QString& column : header) {
        if (LabelColumns.contains(column))
            cases.labels << column;
    }
    std::map<QString, int> employees;
    for (int line = 2; !text.atEnd(); ++line) {
        const QStringList cells = cellsOf(text.readLine());
        if (cells == QStringList(1))
            continue;
        const auto cell = [&](const QString& column) {
            return cells.value(header.indexOf(column));
        };
        const auto choice = [&](const QString& column, const QStringList& choices) {
            const qsizetype chosen = header.contains(column) ? choices.indexOf(cell(column)) : 0;
            if (chosen < 0)
                refuse(path, line,
                       QString("%1 must be %2, not \"%3\"")
                           .arg(column, choices.join(" or "), cell(column)));
            return int(chosen);
        };
        const auto number = [&](const QString& column, std::optional<double> absent = {}) {
            if (absent && cell(column).isEmpty())
                return *absent;
            bool isNumber = false;
            const double value = cell(column).toDouble(&isNumber);
            if (!isNumber || !std::isfinite(value) || value < 0)
                refuse(path, line,
                       column + " must be a number from 0, not \"" + cell(column) + '"');
            return value;
        };

        PayCase row;
        row.line = line;
        row.cadre = choice("statut", {"non-cadre", "cadre"}) == 1;
        row.contrat = Contrat(choice("contrat", {"CDI", "CDD", "apprentissage"}));
        row.brut = number("brut");
        row.prime = number("prime", 0);
        row.heures = number("heures", row.heures);
        row.heuresSup = number("heures_sup", 0);
        row.heuresComp = number("heures_comp", 0);
        row.effectif = int(number("effectif", row.effectif));
        row.mois = int(number("mois", 1));
        if (row.heures < FewestHours)
            refuse(path, line, "heures must not be 0");
        if (row.mois < 1 || row.mois > 12)
            refuse(path, line, "mois must be a month from 1 to 12");
        const QString name = header.contains("salarie") ? cell("salarie") : QString::number(line);
        row.employee = employees.emplace(name, line).first->second;
        if (std::ranges::any_of(cases.rows, [&](const PayCase& other) {
                return header.contains("salarie") && other.employee == row.employee &&
                       other.mois >= row.mois;
            }))
            refuse(path, line, "the months of an employee must follow each other");
        for (const QString& label : cases.labels)
            row.labels << cell(label);
        cases.rows.push_back(row);
    }
    if (!cases.rows.empty()) {
        const auto [first, last] = std::ranges::minmax(cases.rows, {}, &PayCase::mois);
        cases.firstMonth = first.mois;
        cases.lastMonth = last.mois;
    }
    return cases;
}

} // namespace ravo
