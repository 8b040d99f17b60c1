#include "core/payroll/letters/merge_fields.h"

#include "core/forms/field_input.h"
#include "core/runtime/amounts.h"

#include <QDate>
#include <QLocale>
#include <QRegularExpression>

#include <algorithm>
#include <optional>

namespace ravo {
namespace {

const QLocale french(QLocale::French);

// The words of an instruction: quoted texts, operators, and whatever blanks part. A value inside
// belongs to its word, whatever it holds.
QStringList wordsOf(const QString& instruction)
{
    const auto isOperator = [](QChar c) { return QStringView(u"=<>").contains(c); };
    const auto isQuote = [](QChar c) { return QStringView(u"\"“”").contains(c); };
    QStringList words;
    for (qsizetype at = 0; at < instruction.size();) {
        if (instruction[at].isSpace()) {
            ++at;
            continue;
        }
        const bool quoted = isQuote(instruction[at]);
        const bool comparing = isOperator(instruction[at]);
        qsizetype end = quoted ? at + 1 : at;
        while (end < instruction.size()) {
            const QChar c = instruction[end];
            if (quoted ? isQuote(c) : c.isSpace() || isQuote(c) || isOperator(c) != comparing)
                break;
            end = c == fieldStart ? endOfMark(instruction, end) + 1 : end + 1;
        }
        words << instruction.mid(quoted ? at + 1 : at, end - at - quoted);
        at = quoted ? end + 1 : end;
    }
    return words;
}

bool isCalled(const QString& word, const char* name)
{
    return word.compare(QLatin1String(name), Qt::CaseInsensitive) == 0;
}

// "00000" pads a code. Otherwise a French amount with as many decimals as the picture shows, and
// what stands before and after it.
std::optional<QString> numberAs(const QString& picture, double number)
{
    static const QRegularExpression pattern(
        "^([^#0]*?)([#0](?:[#0., \u00A0\u202F]*[#0])?)([^#0]*)$");
    static const QRegularExpression decimals("[.,]([0#]+)$");
    static const QRegularExpression code("^0{2,}$");
    const QRegularExpressionMatch parts = pattern.match(picture);
    QString around = parts.captured(1) + parts.captured(3);
    static const QRegularExpression quoted("'[^']*'");
    if (!parts.hasMatch() || around.remove(quoted).contains(QRegularExpression("[;xX+`'-]")))
        return std::nullopt;
    const QString digits = parts.captured(2);
    const QString shown =
        digits.contains(code)
            ? QString::number(qint64(number)).rightJustified(digits.size(), u'0')
            : formatAmount(number, int(decimals.match(digits).captured(1).size()));
    return parts.captured(1).remove(u'\'') + shown + parts.captured(3).remove(u'\'');
}

// "d MMMM yyyy", or "jj/MM/aaaa" as French users write it.
std::optional<QString> dateAs(const QString& picture, QDate date)
{
    QString format;
    bool quoted = false;
    for (QChar c : picture) {
        if (c == u'\'')
            quoted = !quoted;
        else if (!quoted && c.isLetter()) {
            if (QStringView(u"jJD").contains(c))
                c = u'd';
            else if (QStringView(u"aAY").contains(c))
                c = u'y';
            else if (!QStringView(u"dMy").contains(c))
                return std::nullopt; // a time
        }
        format += c;
    }
    return french.toString(date, format);
}

// A value under one switch, "\#", "\@" or "\*"; nothing for one that is not known.
std::optional<QString> shownAs(QChar option, const QString& picture, const QString& value)
{
    if (option == u'#') {
        QString plain = value;
        plain.remove(' ').remove(QChar(0xA0)).remove(QChar(0x202F)).replace(',', '.');
        bool isNumber = false;
        const double number = plain.toDouble(&isNumber);
        const std::optional<QString> shown = numberAs(picture, number);
        return isNumber || !shown ? shown : value;
    }
    if (option == u'@') {
        const QDate date = QDate::fromString(value.trimmed(), "dd/MM/yyyy");
        const std::optional<QString> shown =
            dateAs(picture, date.isValid() ? date : QDate(2000, 1, 1));
        return date.isValid() || !shown ? shown : value;
    }
    if (option != u'*')
        return std::nullopt;
    const QString first = value.left(1).toUpper() + value.mid(1);
    for (const auto& [name, text] : {std::pair("MERGEFORMAT", value),
                                     {"CHARFORMAT", value},
                                     {"Upper", value.toUpper()},
                                     {"Lower", value.toLower()},
                                     {"FirstCap", first}}) {
        if (isCalled(picture, name))
            return text;
    }
    return std::nullopt;
}

// Applies the switches that end an instruction.
std::optional<QString> withSwitches(QString value, const QStringList& words)
{
    for (qsizetype at = 0; at < words.size(); ++at) {
        const QString& word = words[at];
        if (word.size() < 2 || word[0] != u'\\')
            return std::nullopt;
        const bool joined = word.size() > 2; // "\#0,00"
        const std::optional<QString> shown =
            shownAs(word[1], joined ? word.mid(2) : words.value(++at), value);
        if (!shown)
            return std::nullopt;
        value = *shown;
    }
    return value;
}

// "12 450,50" or "31/12/2026", as letters show them.
std::optional<double> magnitudeOf(const QString& text)
{
    const QDate date = QDate::fromString(text, "dd/MM/yyyy");
    return date.isValid() ? std::optional<double>(date.toJulianDay()) : parseNumber(text);
}

std::optional<bool> compare(const QString& left, const QString& sign, const QString& right)
{
    const std::optional<double> leftValue = magnitudeOf(left), rightValue = magnitudeOf(right);
    const bool numbers = leftValue && rightValue;
    const double difference = numbers ? *leftValue - *rightValue : 0;
    const int order = numbers ? (difference > 0) - (difference < 0) : left.compare(right);
    const auto same = [&] {
        static const QRegularExpression wildcards("[*?]");
        return numbers ? order == 0
               : right.contains(wildcards)
                   ? QRegularExpression::fromWildcard(right).match(left).hasMatch()
                   : order == 0;
    };
    if (sign == "=")
        return same();
    if (sign == "<>")
        return !same();
    if (sign == "<" || sign == "<=")
        return order < 0 || (order == 0 && sign == "<=");
    if (sign == ">" || sign == ">=")
        return order > 0 || (order == 0 && sign == ">=");
    return std::nullopt;
}

using Values = std::function<QString(const QString& name)>;

std::optional<QString> evaluate(const QString& instruction, const Values& value);

// A word with the values that stand in it.
std::optional<QString> filled(const QString& word, const Values& value)
{
    QString text;
    for (qsizetype at = 0; at < word.size(); ++at) {
        if (word[at] != fieldStart) {
            text += word[at];
            continue;
        }
        const qsizetype end = endOfMark(word, at);
        const std::optional<QString> inside = evaluate(word.mid(at + 1, end - at - 1), value);
        if (!inside)
            return std::nullopt;
        text += *inside;
        at = end;
    }
    return text;
}

// Nothing for what is not understood.
std::optional<QString> evaluate(const QString& instruction, const Values& value)
{
    const QStringList words = wordsOf(instruction);
    if (isCalled(words.value(0), "MERGEFIELD") && words.size() >= 2)
        return withSwitches(value(words[1]), words.mid(2));
    // IF left sign right "when it holds" "otherwise"
    if (!isCalled(words.value(0), "IF") || words.size() < 5)
        return std::nullopt;
    QStringList operands;
    for (const QString& word : words.mid(1, 5)) {
        const std::optional<QString> text = filled(word, value);
        if (!text)
            return std::nullopt;
        operands << *text;
    }
    const std::optional<bool> holds =
        compare(operands[0].trimmed(), operands[1], operands[2].trimmed());
    if (!holds)
        return std::nullopt;
    const bool hasOther = words.size() > 5 && !words[5].startsWith(u'\\');
    return withSwitches(*holds     ? operands[3]
                        : hasOther ? operands[4]
                                   : QString(),
                        words.mid(hasOther ? 6 : 5));
}

} // namespace

MergeKind kindOfField(const QString& instruction)
{
    const QString name = wordsOf(instruction).value(0).toUpper();
    const bool depends = instruction.contains(fieldStart);
    if (name == "MERGEFIELD" || (name == "IF" && depends))
        return evaluate(instruction, [](const QString&) { return QString("0"); })
                   ? MergeKind::Value
                   : MergeKind::Unknown;
    static const QStringList ofMerges{"ADDRESSBLOCK", "GREETINGLINE", "MERGEREC",
                                      "MERGESEQ",     "NEXT",         "NEXTIF",
                                      "SKIPIF",       "ASK",          "FILLIN"};
    // The address of a link may hold a value; the word processor reads it when it is followed.
    return ofMerges.contains(name) || (depends && name != "HYPERLINK") ? MergeKind::Unknown
                                                                       : MergeKind::None;
}

QStringList namesInField(const QString& instruction)
{
    QStringList names;
    const QStringList words = wordsOf(instruction);
    if (isCalled(words.value(0), "MERGEFIELD"))
        return {words.value(1)};
    for (qsizetype at = 0; (at = instruction.indexOf(fieldStart, at)) >= 0;) {
        const qsizetype end = endOfMark(instruction, at);
        names << namesInField(instruction.mid(at + 1, end - at - 1));
        at = end;
    }
    return names;
}

QString evaluateField(const QString& instruction, const Values& value)
{
    return evaluate(instruction, value).value_or(QString());
}

qsizetype endOfMark(const QString& text, qsizetype start)
{
    int depth = 0;
    for (qsizetype at = start; at < text.size(); ++at) {
        if (text[at] == fieldStart)
            ++depth;
        else if (text[at] == fieldEnd && --depth == 0)
            return at;
    }
    return text.size() - 1;
}

} // namespace ravo
