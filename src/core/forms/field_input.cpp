#include "core/forms/field_input.h"

#include "core/forms/field_text.h"
#include "core/forms/valeur.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"

#include <QDate>
#include <QRegularExpression>

#include <cmath>
#include <utility>

namespace ravo {
namespace {

constexpr int memoLineLength = 250;

QString withoutBlanks(QStringView text)
{
    QString kept;
    for (const QChar c : text) {
        if (!c.isSpace())
            kept += c;
    }
    return kept;
}

// "1 250,50" or "- 7", but not "12 34": two numbers side by side are no amount.
bool hasBlanksInPlace(const QString& number)
{
    static const QRegularExpression grouped(
        "^[-+]?\\s*(\\S*|[0-9]{1,3}(\\s[0-9]{3})+([.,][0-9]*)?)$",
        QRegularExpression::UseUnicodePropertiesOption);
    return number.contains(grouped);
}

// "1.250,50" and "1.250.000": the first of two separators groups thousands.
QString withoutThousands(const QString& digits)
{
    static const QRegularExpression separator("[.,]");
    const QStringList groups = digits.split(separator);
    if (groups.size() < 3)
        return digits;
    const QChar thousands = digits[groups[0].size()];
    const QChar last = digits[digits.size() - groups.last().size() - 1];
    const bool decimals = last != thousands || groups.last().size() != 3;
    const QString whole = groups.first(groups.size() - (decimals ? 1 : 0)).join(thousands);
    static const QRegularExpression grouped("^[-+]?[0-9]{1,3}([.,][0-9]{3})+$");
    if (!whole.contains(grouped))
        return digits;
    return QString(whole).remove(thousands) + (decimals ? ',' + groups.last() : QString());
}

// Whether the number is in the range of the field's type, whatever the length of the field.
bool fitsType(FieldKind type, double number)
{
    switch (type) {
    case FieldKind::Byte:
    case FieldKind::Enumeration:
        return std::in_range<std::uint8_t>(std::llround(number));
    case FieldKind::SmallInt:
        return std::in_range<std::int16_t>(std::llround(number));
    case FieldKind::Word:
        return std::in_range<std::uint16_t>(std::llround(number));
    case FieldKind::LongInt:
        return std::in_range<std::int32_t>(std::llround(number));
    default:
        return true;
    }
}

// Two digits are widened; three are a slip of the finger.
std::optional<DayNumber> dayOf(QStringView day, QStringView month, QStringView year)
{
    bool dayRead = false, monthRead = false, yearRead = false;
    const int d = int(day.toUInt(&dayRead));
    const int m = int(month.toUInt(&monthRead));
    const int y = int(year.toUInt(&yearRead));
    if (!dayRead || !monthRead || !yearRead || (year.size() != 2 && year.size() != 4))
        return std::nullopt;
    return checkedDay(d, m, year.size() == 2 ? widenYear(y) : y);
}

std::optional<int> timeOf(int hours, int minutes)
{
    if (hours > 23 || minutes > 59)
        return std::nullopt;
    return HEURE_Compose(hours, minutes);
}

QString inFieldCase(const DescripteurChamp& field, const QString& text)
{
    return field.MinMaj == 0 ? text : ConvertitCasse(text, Casse(field.MinMaj));
}

QString completedCode(const MasqueSaisie& mask, const QString& code)
{
    return code.isEmpty() ? code : mask.complete(code);
}

// A text that is a number gives a literal; any other is the code of a constant.
bool storeOperand(const DescripteurChamp& field, const QString& text, const ValueRef& target)
{
    const std::optional<double> number = parseNumber(text);
    const bool stored = number ? target.setNumber(ArrondiDecimales(decimalsOf(field), *number))
                               : target.setText(trimmedRight(text));
    if (stored && target.operand())
        target.operand()->flags |= Operand::Entered;
    return stored;
}

// "12,5,0", "12:30" and "100 %" are mistyped numbers, not names of constants.
bool isOperand(const QString& text, const ValueRef& target)
{
    static const QRegularExpression numberLike("^[-+0-9.,:%€\\s]+$");
    return parseNumber(text) ||
           !(text.contains(numberLike) || text.contains(u',') || text.size() > target.capacity());
}

// "1.250" is 1250 where nobody would type three decimals. Where a rate has them, it is refused, and
// so is "1,250" where nobody would type them.
std::optional<QString> withoutDoubt(const DescripteurChamp& field, const QString& text)
{
    const bool hasThree = decimalsOf(field) >= 3;
    if (mayHaveThousands(text, isIntegerType(field.TypeChamp)))
        return hasThree ? std::nullopt : std::optional(QString(text).remove(u'.').remove(u','));
    return !hasThree && mayHaveThousands(text, true) ? std::nullopt : std::optional(text);
}

bool storeTypedOperand(const DescripteurChamp& field, const QString& text, const ValueRef& target)
{
    const QString typed = isBlank(text) ? "0" : ConvertitCasse(text.trimmed());
    const std::optional<QString> number = withoutDoubt(field, typed);
    return number && isOperand(*number, target) && storeOperand(field, *number, target);
}

bool storeTypedNumber(const DescripteurChamp& field, const QString& text, const ValueRef& target)
{
    const std::optional<QString> clear = withoutDoubt(field, text);
    if (!clear)
        return false;
    const std::optional<double> typed = isBlank(text) ? 0.0 : parseNumber(*clear);
    if (!typed || (isIntegerType(field.TypeChamp) && *typed != std::trunc(*typed)))
        return false;
    const double number = ArrondiDecimales(decimalsOf(field), *typed);
    return fitsField(field, number) && target.setNumber(number);
}

bool storeTypedCode(const DescripteurChamp& field, const QString& text, const ValueRef& target,
                    const MasqueSaisie& mask)
{
    const bool fixed = field.TypeChamp == FieldKind::FixedMask;
    std::optional<QString> code = inFieldCase(field, fixed ? trimmedRight(text) : text.trimmed());
    if (!mask.forme.isEmpty())
        code = mask.arrange(*code);
    if (!code || code->size() > target.capacity())
        return false;
    return target.setText(fixed ? *code : completedCode(mask, *code));
}

QString tidiedText(const DescripteurChamp& field, const QString& text)
{
    switch (field.TypeChamp) {
    case FieldKind::Password:
    case FieldKind::Path:
        return text;
    case FieldKind::Memo: {
        QString lines = text;
        while (lines.endsWith(u'\n') || lines.endsWith(u'\r'))
            lines.chop(1);
        return lines;
    }
    default:
        return inFieldCase(field, trimmedRight(text));
    }
}

ImportError importNumber(FieldKind type, const QString& text, const ValueRef& target)
{
    const std::optional<double> number = parseNumber(text);
    static const QRegularExpression integer("^[-+]?[0-9]+$");
    const bool wantsInteger = !isRealType(type);
    if (!number || (wantsInteger && !withoutBlanks(text).contains(integer)))
        return ImportError::NotANumber;
    return fitsType(type, *number) && target.setNumber(*number) ? ImportError::None
                                                                : ImportError::TooLarge;
}

ImportError importYesOrNo(const QString& text, const ValueRef& target)
{
    const bool yes = QStringView(u"1Oo").contains(text.back());
    if (!yes && !QStringView(u"0Nn").contains(text.back()))
        return ImportError::NotYesOrNo;
    target.setNumber(yes);
    return ImportError::None;
}

// One letter for each character of the layout; "/" stands for anything but a digit.
QStringView datePattern(DispositionDate layout)
{
    switch (layout) {
    case DispositionDate::JJ_MM_AA:
        return u"dd/mm/yy";
    case DispositionDate::JJMMAA:
        return u"ddmmyy";
    case DispositionDate::JJMMAAAA:
        return u"ddmmyyyy";
    case DispositionDate::AAAAMMJJ:
        return u"yyyymmdd";
    case DispositionDate::JJ_MM_AAAA:
        return u"dd/mm/yyyy";
    case DispositionDate::AAMMJJ:
        return u"yymmdd";
    default:
        return {};
    }
}

std::optional<DayNumber> importedDay(const QString& text, DispositionDate layout)
{
    const QStringView pattern = datePattern(layout);
    if (pattern.isEmpty() || text.size() < pattern.size())
        return std::nullopt;
    QString day, month, year;
    for (qsizetype i = 0; i < pattern.size(); ++i) {
        if (pattern[i] != u'/')
            (pattern[i] == u'd' ? day : pattern[i] == u'm' ? month : year) += text[i];
        else if (text[i].isDigit())
            return std::nullopt;
    }
    if (QString(day + month + year).remove(u'0').trimmed().isEmpty())
        return 0;
    return dayOf(day, month, year);
}

std::optional<int> importedTime(const QString& text)
{
    if (const std::optional<int> time = parseTime(text)) // "8:30" and "8h30" too
        return time;
    bool hoursRead = false, minutesRead = false;
    const int hours = int(text.left(2).toUInt(&hoursRead));
    const int minutes = int(text.mid(text.size() == 5 ? 3 : 2, 2).toUInt(&minutesRead));
    return hoursRead && minutesRead ? timeOf(hours, minutes) : std::nullopt;
}

int anneeDuJour()
{
    return QDate::currentDate().year();
}

std::function<int()> anneeDesDates = anneeDuJour;

// "7/7", with the year that is being worked on.
QString withYear(const QString& text)
{
    static const QRegularExpression dayAndMonth("^([0-9]{1,2})[-/. ]([0-9]{1,2})[-/. ]?$");
    const QRegularExpressionMatch parts = dayAndMonth.match(text.trimmed());
    return parts.hasMatch()
               ? QString("%1/%2/%3").arg(parts.captured(1), parts.captured(2)).arg(anneeDesDates())
               : text;
}

bool storeIfRead(std::optional<int> value, const ValueRef& target)
{
    // A day number may be bound as an unsigned word.
    if (value && *value < 0 && target.type() == ValueRef::Type::UInt16)
        value = std::uint16_t(*value);
    return value && target.setNumber(*value);
}

} // namespace

std::optional<double> parseNumber(QStringView text)
{
    // Two cells pasted from a spreadsheet are no number, where a blank only groups thousands.
    const QString trimmed = text.trimmed().toString();
    if (trimmed.contains(u'\t') || trimmed.contains(u'\n') || !hasBlanksInPlace(trimmed))
        return std::nullopt;
    QString digits = withoutBlanks(trimmed);
    if (SeparateurMilliers() != u'.' && SeparateurMilliers() != u',')
        digits.remove(SeparateurMilliers());
    // Alone, a point or a comma is the decimal one, whichever the settings group thousands with.
    digits = withoutThousands(digits).replace(u',', u'.').replace(SeparateurDecimal(), u'.');

    static const QRegularExpression number("^[-+]?([0-9]+\\.?[0-9]*|\\.[0-9]+)([eE][-+][0-9]+)?$");
    bool read = false;
    const double value = digits.toDouble(&read);
    if (!read || !digits.contains(number))
        return std::nullopt;
    return value;
}

bool mayHaveThousands(QStringView text, bool isWhole)
{
    static const QRegularExpression grouped("^[-+]?[1-9][0-9]{0,2}([.,])[0-9]{3}$");
    const QRegularExpressionMatch number = grouped.match(text.trimmed().toString());
    return number.hasMatch() && (isWhole || number.capturedView(1) != SeparateurDecimal());
}

std::optional<DayNumber> parseDate(QStringView text)
{
    const QString typed = text.trimmed().toString();
    if (typed.isEmpty())
        return 0;
    static const QRegularExpression date(
        "^(?|([0-9]{1,2})[-/. ]([0-9]{1,2})[-/. ]([0-9]+)|([0-9]{2})([0-9]{2})([0-9]+))$");
    const QRegularExpressionMatch parts = date.match(typed);
    return dayOf(parts.capturedView(1), parts.capturedView(2), parts.capturedView(3));
}

void setAnneeDesDates(std::function<int()> annee)
{
    anneeDesDates = annee ? std::move(annee) : anneeDuJour;
}

std::optional<int> parseTime(QStringView text)
{
    const QString typed = text.trimmed().toString();
    if (typed.isEmpty())
        return 0;
    static const QRegularExpression time("^([0-9]{1,2})[:hH.]?([0-9]{2})?$");
    const QRegularExpressionMatch parts = time.match(typed);
    if (!parts.hasMatch())
        return std::nullopt;
    return timeOf(parts.capturedView(1).toInt(), parts.capturedView(2).toInt());
}

bool fitsField(const DescripteurChamp& field, double number)
{
    if (number < 0 && !allowsNegative(field))
        return false;
    const int digits = std::max(field.LG - decimalsOf(field), 1);
    return (field.LG == 0 || std::abs(number) < std::pow(10.0, digits)) &&
           fitsType(field.TypeChamp, number);
}

int maxTypedLength(const DescripteurChamp& field, const ValueRef& value)
{
    const int length = field.TypeChamp == FieldKind::Memo ? field.LG * memoLineLength : field.LG;
    return length > 0 ? std::min(length, value.capacity()) : value.capacity();
}

bool storeTypedText(const DescripteurChamp& field, const QString& text, const ValueRef& target,
                    const MasqueSaisie& mask)
{
    if (isIntegerType(field.TypeChamp) || isRealType(field.TypeChamp))
        return storeTypedNumber(field, text, target);

    switch (field.TypeChamp) {
    case FieldKind::Date:
        return storeIfRead(parseDate(withYear(text)), target);
    case FieldKind::Time:
        return storeIfRead(parseTime(text), target);
    case FieldKind::Constant:
        return storeTypedOperand(field, text, target);
    case FieldKind::FixedMask:
    case FieldKind::Mask:
        return storeTypedCode(field, text, target, mask);
    default:
        const QString tidied = tidiedText(field, text);
        return tidied.size() <= target.capacity() && target.setText(tidied);
    }
}

ImportError storeImportedText(const DescripteurChamp& field, const QString& text,
                              const ValueRef& target)
{
    if (isBlank(text))
        return ImportError::None;
    if (isIntegerType(field.TypeChamp) || isRealType(field.TypeChamp))
        return importNumber(field.TypeChamp, text, target);

    switch (field.TypeChamp) {
    case FieldKind::FixedText:
    case FieldKind::FixedMask:
        target.setText(text);
        break;
    case FieldKind::Text:
        target.setText(trimmedRight(text));
        break;
    case FieldKind::Mask:
        target.setText(completedCode(MASQUE_Lit(field.Numero), trimmedRight(text)));
        break;
    case FieldKind::Boolean:
        return importYesOrNo(text, target);
    case FieldKind::Enumeration:
        return importNumber(field.TypeChamp, text, target);
    case FieldKind::Date:
        return storeIfRead(importedDay(text, DispositionDate(field.FormatS)), target)
                   ? ImportError::None
                   : ImportError::Date;
    case FieldKind::Constant:
        return isOperand(trimmedRight(text), target) && storeOperand(field, text, target)
                   ? ImportError::None
                   : ImportError::NotANumber;
    case FieldKind::Time:
        return storeIfRead(importedTime(text), target) ? ImportError::None : ImportError::Time;
    default:
        break;
    }
    return ImportError::None;
}

} // namespace ravo
