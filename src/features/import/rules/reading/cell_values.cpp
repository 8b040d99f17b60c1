#include "features/import/rules/reading/cell_values.h"

#include "core/forms/field_input.h"
#include "core/forms/screen_choices.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "features/import/rules/reading/workbook.h"
#include "features/import/rules/report.h"

#include <QDate>
#include <QLocale>
#include <QRegularExpression>

namespace ravo {
namespace {

constexpr int significant = 12; // digits of a number

// The number that some choices have in their wording: "04 - Non-cadre".
const QRegularExpression numbered("^0*([0-9]+) - (.+)$");

// What a choice may be called: "Marié(e)", "Marié" and "Mariée"; "04 - Non-cadre", "Non-cadre" and
// "4", as a spreadsheet takes its zero.
QStringList namesOfChoice(const QString& wording)
{
    static const QRegularExpression ending("\\(.*\\)");
    const auto number = numbered.match(wording);
    return {wording, QString(wording).remove(ending), QString(wording).remove('(').remove(')'),
            number.captured(1), number.captured(2)};
}

QString plainName(QString text)
{
    static const QRegularExpression zeros("^0+(?=[0-9])"), hyphen("(?<=[^ ])-(?=[^ ])");
    text.remove(u'.').replace(u'’', u'\'').replace(hyphen, " ");
    return foldText(text.simplified()).remove(zeros);
}

} // namespace

bool designe(const QString& cellule, const QString& libelle)
{
    const QStringList names = namesOfChoice(libelle);
    return std::ranges::any_of(names, [given = plainName(cellule)](const QString& name) {
        return !name.isEmpty() && plainName(name) == given;
    });
}

namespace cell_values {

std::optional<DayNumber> dateThatLostItsZero(const QString& cell)
{
    static const QRegularExpression fiveDigits("^[1-9][0-9]{4}$");
    return cell.contains(fiveDigits) ? parseDate('0' + cell) : std::nullopt;
}

bool mayHaveThousands(const QString& cell, bool isText)
{
    static const QRegularExpression grouped("^[-+]?[1-9][0-9]{0,2}\\.[0-9]{3}$");
    return cell.contains(grouped) && (isText || cell.endsWith('0'));
}

std::optional<QString> dateOf(const QString& given)
{
    // A database writes a day with its midnight.
    static const QRegularExpression midnight("[ T]00?:00(:00(\\.0+)?)?Z?$");
    const QString cell = QString(given).remove(midnight);
    QDate date = QDate::fromString(QString(cell).replace('-', '/'), "yyyy/MM/dd");
    bool number = false;
    const int days = cell.section('.', 0, 0).toInt(&number);
    constexpr int first = 1000; // below, it is no date that someone would mean
    constexpr int last = 99999;
    if (number && days > first && days <= last && !cell.startsWith('0'))
        date = QDate(1899, 12, 30).addDays(days);
    const std::optional<DayNumber> typed = parseDate(cell);
    if (!date.isValid())
        date = QLocale(QLocale::French).toDate(cell.toLower(), "d MMMM yyyy");
    if (!date.isValid() && typed)
        return FormateDate(*typed);
    return date.isValid() ? std::optional(date.toString("dd/MM/yyyy")) : std::nullopt;
}

QString timeOf(const QString& cell)
{
    constexpr int minutesPerHour = 60;
    constexpr int minutesPerDay = 24 * minutesPerHour;
    bool number = false;
    const double day = cell.toDouble(&number);
    if (!number || !cell.contains('.') || day < 0 || day >= 1)
        return cell.section(':', 0, 1);
    const int minutes = qRound(day * minutesPerDay);
    return QString("%1:%2")
        .arg(minutes / minutesPerHour)
        .arg(minutes % minutesPerHour, 2, 10, QChar('0'));
}

QString endTimeOf(const QString& cell)
{
    static const QRegularExpression midnight("^(24([:hH.]?00(:00)?|[hH])?|1\\.0+)$");
    return cell.trimmed().contains(midnight) ? QString("0:00") : timeOf(cell);
}

QString amountOf(const QString& cell, int room)
{
    constexpr int fewestDecimals = 4;
    bool number = false;
    const double value = cell.toDouble(&number);
    if (!number)
        return cell;
    QString text = QString::number(value, 'g', significant);
    for (int decimals = significant; text.size() > room && decimals >= fewestDecimals; --decimals)
        text = QString::number(value, 'f', decimals);
    return text;
}

QString withoutUnit(const QString& cell)
{
    static const QRegularExpression unit("(?<=[0-9]) ?[%€]$");
    return QString(cell).remove(unit);
}

QString yesOrNo(const QString& cell)
{
    const QString folded = foldText(cell);
    const bool yes = folded == "TRUE" || folded == "VRAI" || folded == "OUI" || folded == "X";
    const bool no = folded == "FALSE" || folded == "FAUX" || folded == "NON";
    return yes ? "O" : no ? "N" : cell;
}

std::optional<int> rankOfChoice(const QString& cell, int table)
{
    const QString yes = table == tableOuiNon ? yesOrNo(cell) : QString();
    if (yes == "O" || yes == "N")
        return yes == "O";
    constexpr int titles = 2, abbreviatedTitles = 22;
    const bool isTitle = table == titles || table == abbreviatedTitles;
    bool hasNumbers = false;
    for (const int each : isTitle ? std::vector{titles, abbreviatedTitles} : std::vector{table}) {
        for (const CodeTable::Entry& entry : codeTable(each).entries) {
            const QString wording = LibelleCodeTable(each, entry.code).trimmed();
            if (designe(cell, wording))
                return entry.code - 1;
            hasNumbers |= wording.contains(numbered);
        }
    }
    bool isNumber = false;
    const int rank = plainName(cell).toInt(&isNumber);
    return isNumber && !hasNumbers ? std::optional(rank) : std::nullopt;
}

QString choicesOf(int table)
{
    constexpr int room = 90;
    QString all;
    for (const CodeTable::Entry& entry : codeTable(table).entries) {
        if (all.size() > room)
            return all + ", …";
        all += (all.isEmpty() ? "" : ", ") + LibelleCodeTable(table, entry.code).trimmed();
    }
    return all;
}

QString numeroSecu(const QString& cell, QString& key)
{
    static const QRegularExpression separators("[^0-9A-Za-z]"),
        whole("^[0-9]{6}[0-9ABab][0-9]{6}([0-9]{2})?$");
    constexpr int length = 13;
    const QString digits = QString(cell).remove(separators);
    if (!digits.contains(whole))
        return cell;
    key = digits.mid(length);
    return digits.left(length).toUpper();
}

bool isWording(const DescripteurChamp& field, const QString& cell)
{
    constexpr int longestCode = 10;
    static const QRegularExpression words("\\p{L}{2}.*[ '-].*\\p{L}{2}");
    const bool isText =
        field.TypeChamp == FieldKind::Text || field.TypeChamp == FieldKind::FixedText;
    return isText && field.NoFonction == 0 && field.LG > longestCode && cell.contains(words) &&
           !cell.contains('@') && !field.NomDonnee.endsWith("Expression");
}

QString withZeros(const QString& cell, const QString& title)
{
    static const std::map<QString, int> widths = {{"IDCC", 4}, {"Département de naissance", 2}};
    const auto width = widths.find(title);
    const bool isNumber = std::ranges::all_of(cell, [](QChar c) { return c.isDigit(); });
    return width == widths.end() || cell.isEmpty() || !isNumber
               ? cell
               : cell.rightJustified(width->second, '0');
}

} // namespace cell_values
} // namespace ravo
