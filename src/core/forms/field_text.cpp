#include "core/forms/field_text.h"

#include "core/forms/decimals.h"
#include "core/forms/valeur.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace ravo {
namespace {

constexpr int fixedTextShown = 80;
constexpr int mostDecimals = 5;
constexpr int fewestDecimals = 2; // of what isn't a whole number
constexpr int libelleOui = 4;
constexpr int libelleNon = 5;
constexpr int styleImage = 5;
constexpr int styleListe = 6;
constexpr int styleNumeros = 10; // of a set: its codes as numbers

QString yesOrNo(bool yes)
{
    const QString text = LibelleCodeC(yes ? libelleOui : libelleNon);
    return text.isEmpty() ? (yes ? "Oui" : "Non") : text;
}

QString choiceText(const DescripteurChamp& field, const ValueRef& value)
{
    return LibelleCodeTable(field.CodeMulti, int(value.integer()) + 1);
}

QStringList memberTexts(const DescripteurChamp& field, const ValueRef& value)
{
    QStringList texts;
    for (const CodeTable::Entry& entry : codeTable(field.CodeMulti).entries) {
        if (!value.testBit(setMember(value, entry.code)))
            continue;
        texts << (field.GereEcran == styleNumeros
                      ? QString::number(entry.code - 1)
                      : trimmedRight(LibelleCodeTable(field.CodeMulti, entry.code)));
    }
    return texts;
}

QString setText(const DescripteurChamp& field, const ValueRef& value)
{
    QString text;
    for (const QString& member : memberTexts(field, value)) {
        text += member + ';';
        if (text.size() > field.LG)
            break;
    }
    return text;
}

bool usesSeparators(const DescripteurChamp& field)
{
    return field.Millier && field.TypeChamp != FieldKind::Byte;
}

QString fixedNumber(const DescripteurChamp& field, double number)
{
    return FormatMontant(field.LG, decimalsOf(field), allowsNegative(field), number,
                         usesSeparators(field));
}

// Amounts line up on their decimals. What measures or defines something shows those that it has: a
// headcount of 19, a rate of 13,00 or of 0,016.
int decimalsShown(const DescripteurChamp& field, double number)
{
    constexpr std::array rates{4, 5, GenreDecimales::Taux, GenreDecimales::ConstantesAlignees};
    constexpr std::array measures{3, GenreDecimales::Constantes, GenreDecimales::Definitions};
    const int most = decimalsOf(field);
    if (std::ranges::count(rates, field.Decimales) != 0)
        return decimalsNeeded(number, fewestDecimals, most);
    if (std::ranges::count(measures, field.Decimales) == 0)
        return most;
    const int needed = decimalsNeeded(number, 0, most);
    return needed == 0 ? 0 : std::max(needed, std::min(fewestDecimals, most));
}

QString freeNumber(const DescripteurChamp& field, double number)
{
    const int decimals = decimalsShown(field, number);
    const bool showsAsZero = std::abs(number) < roundingStep(decimals) / 2;
    return formatAmount(showsAsZero ? 0 : number, decimals, usesSeparators(field));
}

QString freeDate(const DescripteurChamp& field, DayNumber day)
{
    const QString text = FormateDate(day);
    switch (DispositionDate(field.FormatS)) {
    case DispositionDate::MM_AA:
    case DispositionDate::MM_AA_Bis:
        return text.mid(3);
    case DispositionDate::JJ:
        return text.left(2);
    default:
        return text;
    }
}

bool holdsCode(const ValueRef& value)
{
    return value.operand() && value.operand()->isCode();
}

} // namespace

bool isIntegerType(FieldKind type)
{
    return type >= FieldKind::Byte && type <= FieldKind::LongInt;
}

bool isRealType(FieldKind type)
{
    return type >= FieldKind::Real48 && type <= FieldKind::Extended;
}

int decimalsOf(const DescripteurChamp& field)
{
    if (isIntegerType(field.TypeChamp))
        return 0;
    if (field.Decimales == GenreDecimales::Definitions)
        return mostDecimals;
    return SAISVARS_NbDecimales(field.Decimales == GenreDecimales::ConstantesAlignees
                                    ? GenreDecimales::Constantes
                                    : field.Decimales);
}

bool allowsNegative(const DescripteurChamp& field)
{
    return field.Signe && field.TypeChamp != FieldKind::Byte && field.TypeChamp != FieldKind::Word;
}

int setMember(const ValueRef& set, int code)
{
    // The members are the letters themselves; a short set keeps only the bytes that hold letters.
    constexpr std::size_t bytesUpToZ = 'Z' / 8 + 1;
    return set.bytes().size() >= bytesUpToZ ? codeLetter(code).unicode() : code - 1;
}

QString fieldText(const DescripteurChamp& field, const ValueRef& value)
{
    if (isIntegerType(field.TypeChamp) || isRealType(field.TypeChamp))
        return fixedNumber(field, value.number());

    switch (field.TypeChamp) {
    case FieldKind::FixedText:
    case FieldKind::FixedMask:
        return fixedWidth(value.text().left(fixedTextShown), field.LG);
    case FieldKind::Text:
    case FieldKind::Path:
    case FieldKind::Mask:
    case FieldKind::EMail:
    case FieldKind::Url:
        return value.text();
    case FieldKind::Boolean:
        return yesOrNo(value.integer() != 0);
    case FieldKind::Enumeration:
        return field.GereEcran == styleImage || field.GereEcran > styleListe
                   ? QString()
                   : choiceText(field, value);
    case FieldKind::Date:
        return FormateDate(DayNumber(value.integer()), field.LG, DispositionDate(field.FormatS));
    case FieldKind::Set:
        return setText(field, value);
    case FieldKind::Constant:
        return holdsCode(value) ? fixedWidth(value.text(), value.capacity())
                                : fixedNumber(field, value.number());
    case FieldKind::Time:
        return HEURE_Formate(int(value.integer()), field.LG);
    default:
        return {};
    }
}

QString displayText(const DescripteurChamp& field, const ValueRef& value)
{
    if (isIntegerType(field.TypeChamp) || isRealType(field.TypeChamp))
        return freeNumber(field, value.number());

    switch (field.TypeChamp) {
    case FieldKind::FixedText:
    case FieldKind::FixedMask:
    case FieldKind::Memo:
        return value.text();
    case FieldKind::Enumeration:
        return trimmedRight(choiceText(field, value));
    case FieldKind::Date:
        return freeDate(field, DayNumber(value.integer()));
    case FieldKind::Set:
        return memberTexts(field, value).join(", ");
    case FieldKind::SetMember:
        return yesOrNo(value.testBit(field.Valeur));
    case FieldKind::Constant:
        return holdsCode(value) ? value.text() : freeNumber(field, value.number());
    case FieldKind::Time:
        return value.integer() == 0 ? QString() : HEURE_Formate(int(value.integer()));
    default:
        return fieldText(field, value);
    }
}

std::optional<QString> stateText(const DescripteurChamp& field, Answer state)
{
    switch (state) {
    case Answer::Totalled:
        return "(Totalisé)";
    case Answer::Calculated:
        return "(Calculé)";
    case Answer::Dashes:
        return QString(std::max(field.LG, 1), u'-');
    case Answer::Hidden:
    case Answer::Erased:
    case Answer::ExtendedHidden:
        return QString();
    default:
        return std::nullopt;
    }
}

Qt::Alignment alignmentOf(const DescripteurChamp& field)
{
    if (field.Cadrage == cadrageCentre)
        return Qt::AlignHCenter;
    const bool number = isIntegerType(field.TypeChamp) || isRealType(field.TypeChamp) ||
                        field.TypeChamp == FieldKind::Constant;
    const bool right = field.Cadrage == cadrageDroite || (number && field.Cadrage != cadrageGauche);
    return right ? Qt::AlignRight : Qt::AlignLeft;
}

} // namespace ravo
