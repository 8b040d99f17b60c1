#include "core/forms/typing.h"

#include "core/forms/field_input.h"
#include "core/forms/field_text.h"
#include "core/forms/valeur.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/text_forms.h"

#include <QDate>
#include <QRegularExpression>

#include <algorithm>
#include <span>

namespace ravo {
namespace {

// The greatest value of each part of a date and of a time.
constexpr QStringView dateLimits[] = {u"31", u"12", u"9999"};
constexpr QStringView timeLimits[] = {u"23", u"59"};

// A separator stays as it was typed, since only the whole number tells what it means: "1.250,50".
// So the decimals are counted when it is read.
std::optional<QString> shapeNumber(const DescripteurChamp& field, const QString& text)
{
    constexpr int digitsOfGroup = 3;
    const qsizetype last = std::max(text.lastIndexOf(u'.'), text.lastIndexOf(u','));
    if (last >= 0 && text.size() - last - 1 > std::max(decimalsOf(field), digitsOfGroup))
        return std::nullopt;
    if (text.startsWith(u'-') && !allowsNegative(field))
        return std::nullopt;

    // "-" and "," alone are the beginning of a number, and "1 2" that of 1 250.
    static const QRegularExpression blanks("\\s", QRegularExpression::UseUnicodePropertiesOption);
    const QString digits = QString(text).remove(blanks);
    const bool complete = !digits.isEmpty() && digits.back().isDigit();
    const std::optional<double> number = parseNumber(complete ? digits : digits + '0');
    if (!number || (complete && !fitsField(field, *number)))
        return std::nullopt;
    return text;
}

// Digits go into the parts one after the other. A separator typed early completes its part, and so
// does a digit that no part of two begins with: "5/2/2026" is the 5th of February, "930" half
// past 9.
std::optional<QString> shapeParts(const QString& text, std::span<const QStringView> limits,
                                  QStringView separators)
{
    QStringList parts{QString()};
    for (const QChar c : text) {
        const bool separator = separators.contains(c);
        if (separator && !parts.last().isEmpty())
            parts.last() = parts.last().rightJustified(2, u'0');
        else if (!c.isDigit())
            return std::nullopt;

        if (separator || parts.last().size() == limits[parts.size() - 1].size())
            parts << QString();
        if (std::size_t(parts.size()) > limits.size())
            return std::nullopt;
        if (!separator)
            parts.last() += c;
        if (parts.last().size() == 1 && parts.last() > limits[parts.size() - 1])
            parts.last().prepend(u'0');
        if (parts.last() > limits[parts.size() - 1])
            return std::nullopt;
    }
    return parts.join(separators[0]);
}

std::optional<QString> shapeDateOrTime(const QString& text, bool atEnd,
                                       std::span<const QStringView> limits, QStringView separators)
{
    if (atEnd)
        return shapeParts(text, limits, separators);
    // A correction in the middle goes through wrong values; the whole is checked when it is read.
    const auto allowed = [&](QChar c) { return c.isDigit() || c == separators[0]; };
    return std::ranges::all_of(text, allowed) ? std::optional(text) : std::nullopt;
}

QString inTypedCase(const DescripteurChamp& field, const QString& text)
{
    const Casse mode = Casse(field.MinMaj);
    return mode == Casse::Initiale ? text : ConvertitCasse(text, mode);
}

QString whyNumberRefused(const DescripteurChamp& field, const QString& text)
{
    const std::optional<double> number = parseNumber(text);
    const QString typed = text.trimmed();
    if (typed.startsWith(u'-') && (number || typed.size() == 1) && !allowsNegative(field))
        return "Ce nombre ne peut pas être négatif.";
    if (!number)
        return "Cette zone attend un nombre.";
    if (!fitsField(field, ArrondiDecimales(decimalsOf(field), *number)))
        return "Ce nombre est trop grand pour cette zone.";
    const int decimals = decimalsOf(field);
    if (decimals == 0)
        return "Cette zone attend un nombre entier.";
    return QString("Ce nombre a au plus %1 décimale%2.").arg(decimals).arg(decimals > 1 ? "s" : "");
}

int wrapped(int value, int first, int count)
{
    return first + ((value - first) % count + count) % count;
}

} // namespace

std::optional<QString> shapeTypedText(const DescripteurChamp& field, const MasqueSaisie& mask,
                                      const QString& text, bool atEnd)
{
    if (text.isEmpty())
        return text;
    if (isIntegerType(field.TypeChamp) || isRealType(field.TypeChamp))
        return shapeNumber(field, text);

    switch (field.TypeChamp) {
    case FieldKind::Date:
        return shapeDateOrTime(text, atEnd, dateLimits, u"/.- ");
    case FieldKind::Time:
        return shapeDateOrTime(text, atEnd, timeLimits, u":hH. ");
    case FieldKind::Constant:
        return ConvertitCasse(text);
    case FieldKind::FixedMask:
    case FieldKind::Mask:
        if (mask.forme.isEmpty())
            return inTypedCase(field, text);
        return mask.arrange(inTypedCase(field, text));
    case FieldKind::Password:
    case FieldKind::Path:
        return text;
    default:
        return inTypedCase(field, text);
    }
}

QString whyRefused(const DescripteurChamp& field, const QString& text, int capacity)
{
    const bool real = isRealType(field.TypeChamp);
    if ((real || field.TypeChamp == FieldKind::Constant) && mayHaveThousands(text)) {
        const QStringList parts = text.trimmed().split(QRegularExpression("[.,]"));
        return QString("« %1 » se lit de deux façons : écrivez %2 ou %3.")
            .arg(text.trimmed(), parts.join(QString()), parts.join(SeparateurDecimal()));
    }
    if (real || isIntegerType(field.TypeChamp))
        return whyNumberRefused(field, text);
    switch (field.TypeChamp) {
    case FieldKind::Date:
        return QString("« %1 » n'est pas une date valide (jj/mm/aaaa, de 1920 à 2069).").arg(text);
    case FieldKind::Time:
        return QString("« %1 » n'est pas une heure valide (hh:mm).").arg(text);
    case FieldKind::Constant:
        return QString("« %1 » n'est ni un nombre ni le code d'une constante.").arg(text);
    default:
        if (capacity > 0 && text.size() > capacity)
            return QString("Cette zone contient au plus %1 caractère%2.")
                .arg(capacity)
                .arg(capacity > 1 ? "s" : "");
        return "Ce caractère n'est pas admis à cette place.";
    }
}

DayNumber stepDate(DayNumber day, SteppedPart part, int step)
{
    if (day == 0)
        day = DonneDateDuJour();
    const QDate date = toQDate(day);
    QDate next;
    switch (part) {
    case SteppedPart::Whole:
        next = date.addDays(step);
        break;
    case SteppedPart::First:
        next = date.addDays(wrapped(date.day() + step, 1, date.daysInMonth()) - date.day());
        break;
    case SteppedPart::Second:
        next = date.addMonths(wrapped(date.month() + step, 1, 12) - date.month());
        break;
    case SteppedPart::Third:
        next = date.addYears(step);
        break;
    }
    const DayNumber stepped = fromQDate(next);
    return stepped != 0 ? stepped : day;
}

int stepTime(int minutes, SteppedPart part, int step)
{
    const Heure time = HEURE_Decompose(minutes);
    switch (part) {
    case SteppedPart::Whole:
        return wrapped(minutes + step, 0, minutesParJour);
    case SteppedPart::First:
        return HEURE_Compose(wrapped(time.heures + step, 0, 24), time.minutes);
    default:
        return HEURE_Compose(time.heures, wrapped(time.minutes + step, 0, 60));
    }
}

} // namespace ravo
