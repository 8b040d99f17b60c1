#include "core/payroll/constants/plan_text.h"

#include <QFile>
#include <QFileInfo>

#include <cmath>

namespace ravo {

namespace {

constexpr int LongestConstantCode = 10;

void addClauses(PlanEntry& entry, const QStringList& cells, const QString& place)
{
    for (const QString& cell : cells) {
        QStringList words = cell.split(' ', Qt::SkipEmptyParts);
        if (words.isEmpty())
            throw PlanError(place, "clause vide");
        const QString keyword = words.takeFirst();
        entry.clauses.push_back({place, keyword, words});
    }
}

} // namespace

PlanError::PlanError(const QString& place, const QString& reason)
    : std::runtime_error((place + " : " + reason).toStdString())
{
}

QString PlanClause::word(int index) const
{
    if (index >= words.size())
        refuse("clause incomplète");
    return words[index];
}

int PlanClause::integer(int index, int lowest, int highest) const
{
    bool ok = false;
    const int number = word(index).toInt(&ok);
    if (!ok || number < lowest || number > highest)
        refuse(QString("« %1 » n'est pas un entier de %2 à %3")
                   .arg(word(index))
                   .arg(lowest)
                   .arg(highest));
    return number;
}

Operand PlanClause::value(int index) const
{
    const QString text = word(index);
    if (text[0].isUpper() && text.size() <= LongestConstantCode)
        return Operand::ofCode(text);
    bool ok = false;
    const double number = text.toDouble(&ok);
    if (!ok || !std::isfinite(number))
        refuse(QString("« %1 » n'est ni un nombre ni un code de constante").arg(text));
    return Operand::ofValue(number);
}

int PlanClause::choice(int index, const QStringList& choices) const
{
    const int position = int(choices.indexOf(word(index)));
    if (position < 0)
        refuse(QString("« %1 » au lieu de %2").arg(word(index), choices.join(' ')));
    return position;
}

void PlanClause::expectWords(int fewest, int most) const
{
    if (words.size() < fewest)
        refuse("clause incomplète");
    if (words.size() > most)
        refuse(QString("« %1 » est en trop").arg(words[most]));
}

void PlanClause::refuse(const QString& reason) const
{
    throw PlanError(place, keyword + " : " + reason);
}

void PlanClause::refuseKeyword() const
{
    refuse("clause inconnue");
}

int PlanEntry::number(int highest) const
{
    return PlanClause{place, "code", {code}}.integer(0, 1, highest);
}

QString PlanEntry::codeWithin(std::size_t capacity) const
{
    if (std::size_t(code.size()) > capacity)
        refuse(QString("le code dépasse %1 caractères").arg(capacity));
    return code;
}

QString PlanEntry::titleWithin(std::size_t capacity) const
{
    if (std::size_t(title.size()) > capacity)
        refuse(QString("l'intitulé dépasse %1 caractères").arg(capacity));
    return title;
}

void PlanEntry::refuse(const QString& reason) const
{
    throw PlanError(place, code + " : " + reason);
}

std::vector<PlanEntry> readPlanFile(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        throw PlanError(path, file.errorString());

    std::vector<PlanEntry> entries;
    const QString name = QFileInfo(path).fileName();
    for (int number = 1; !file.atEnd(); ++number) {
        const QString line = QString::fromUtf8(file.readLine());
        const QString content = line.simplified();
        if (content.isEmpty() || content.startsWith('#'))
            continue;

        const QString place = QString("%1:%2").arg(name).arg(number);
        QStringList cells = content.split('|');
        if (!line[0].isSpace()) {
            if (cells.size() < 2 || cells[0].isEmpty())
                throw PlanError(place, "un code et un intitulé sont attendus");
            entries.push_back({place, cells[0].trimmed(), cells[1].trimmed(), {}});
            cells.remove(0, 2);
        } else if (entries.empty()) {
            throw PlanError(place, "cette ligne ne continue aucune entrée");
        }
        addClauses(entries.back(), cells, place);
    }
    return entries;
}

} // namespace ravo
