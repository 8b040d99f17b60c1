#include "core/printing/mask/field_printing.h"

#include "core/datamodel/company/company.h"
#include "core/forms/decimals.h"
#include "core/forms/field_text.h"
#include "core/forms/user_settings.h"
#include "core/platform/code_pages.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/official_numbers.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <QDateTime>

namespace ravo {

namespace {

using D = MaskDescriptor;
using Piece = LineWriter::Piece;

namespace label {
constexpr int Edition = 1, Publisher = 2, Notice = 40;
}

PrintedValue printedDateField(DescripteurChamp field, DestinationType destination)
{
    if (isDataFile(destination))
        widenYearInFiles(field);
    const auto day = DayNumber(field.donnee.integer());
    return {toCp1252(FormateDate(day, field.LG, DispositionDate(field.FormatS))), Piece::Date};
}

PrintedValue printedTime(int minutes, int width)
{
    const int hours = minutes / 60 == 24 ? 0 : minutes / 60;
    const QString text = zeroPadded(hours, 2) + u':' + zeroPadded(minutes % 60, 2);
    return printedText(text, width, TextAlignment::Right);
}

QString setMembers(const DescripteurChamp& field)
{
    QString text;
    int index = 0;
    for (const CodeTable::Entry& entry : codeTable(field.CodeMulti).entries) {
        if (field.donnee.testBit(setMember(field.donnee, entry.code)))
            text += QString::number(index) + u';';
        ++index;
    }
    return text;
}

// On a page a rate shows the decimals that it has, at least two: 0,016 and 125,00. Files and fixed
// columns have them all.
int decimalsPrinted(const DescripteurChamp& field, DestinationType destination)
{
    constexpr int fewest = 2;
    const int most = SAISVARS_NbDecimales(field.Decimales);
    if (field.Decimales != GenreDecimales::Taux || destination != DestinationType::GraphicPrinter)
        return most;
    return decimalsNeeded(field.donnee.number(), fewest, most);
}

} // namespace

DescripteurChamp fieldOf(const MaskDescriptor& descriptor)
{
    DescripteurChamp field;
    field.colonne = descriptor.bytes[0];
    field.ligne = descriptor.bytes[1];
    field.LG = descriptor[D::Width];
    if (descriptor[D::Code])
        field.Code = fromCp1252(descriptor.code());
    field.Help = descriptor.word(D::FieldNumber);
    field.EtatChamp = std::uint8_t(descriptor[D::Flags]);
    field.TypeChamp = FieldKind(descriptor[D::Kind]);
    field.CodeFile = descriptor[D::File];
    field.CodeChamp = descriptor[D::Field];
    field.NoFonction = descriptor.word(D::Handler);

    const FieldKind kind = field.TypeChamp;
    if (isIntegerType(kind) || isRealType(kind)) {
        field.Decimales = descriptor[D::Decimals];
        field.Signe = descriptor[D::Sign];
        field.Millier = descriptor[D::Thousands];
        field.Cadrage = descriptor[D::Alignment];
    } else if (kind == FieldKind::Constant) {
        field.Decimales = descriptor[D::ConstantDecimals];
        field.Signe = descriptor[D::ConstantSign];
        field.Millier = descriptor[D::ConstantThousands];
    } else if (kind == FieldKind::Date) {
        field.FormatA = descriptor[D::DateDisplay];
        field.FormatS = descriptor[D::DateLayout];
    } else if (kind == FieldKind::Enumeration || kind == FieldKind::Set) {
        field.CodeMulti = descriptor.word(D::CodeTable);
    } else if (kind == FieldKind::FixedText || kind == FieldKind::Text) {
        field.MinMaj = descriptor[D::LetterCase];
        field.Cadrage = descriptor[D::Alignment];
    }
    return field;
}

void widenYearInFiles(DescripteurChamp& field)
{
    using enum DispositionDate;
    const auto layout = DispositionDate(field.FormatS);
    if (!interfaceSettings().DatesAvecAnneeSur4 || field.FormatA == 1 || layout > JJMMAA)
        return;
    field.FormatS = int(layout == JJMMAA ? JJMMAAAA : JJ_MM_AAAA);
    field.LG += 2;
}

ValueRef SpareValue::as(FieldKind kind)
{
    if (kind == FieldKind::Constant)
        return operand_;
    const bool number =
        (kind >= FieldKind::Byte && kind <= FieldKind::Date) || kind == FieldKind::Time;
    return number ? ValueRef(number_) : ValueRef(text_);
}

QByteArray aligned(const QByteArray& text, int width, TextAlignment alignment)
{
    const qsizetype spare = std::max<qsizetype>(width - text.size(), 0);
    const qsizetype before = alignment == TextAlignment::Right    ? spare
                             : alignment == TextAlignment::Centre ? spare / 2
                                                                  : 0;
    return (QByteArray(before, ' ') + text).leftJustified(std::max(width, 0), ' ', true);
}

PrintedValue printedText(const QString& text, int width, TextAlignment alignment)
{
    return {aligned(toCp1252(text), width, alignment)};
}

PrintedValue printedAmount(int width, int decimals, bool withSign, NumberAlignment alignment,
                           bool withThousands, double value)
{
    const QByteArray text =
        toCp1252(FormatMontant(width, decimals, withSign, value, withThousands));
    const TextAlignment side = alignment == NumberAlignment::Left     ? TextAlignment::Left
                               : alignment == NumberAlignment::Centre ? TextAlignment::Centre
                                                                      : TextAlignment::Right;
    return {aligned(text.trimmed(), width, side), Piece::Amount};
}

PrintedValue printedDate(DayNumber day, int width)
{
    constexpr int FullDateWidth = 10;
    const auto layout =
        width >= FullDateWidth ? DispositionDate::JJ_MM_AAAA : DispositionDate::JJ_MM_AA;
    return {toCp1252(FormateDate(day, width, layout)), Piece::Date};
}

PrintedValue printedValue(const DescripteurChamp& field, DestinationType destination)
{
    const ValueRef& value = field.donnee;
    const int width = field.LG;
    // Rounded as a payslip prints it.
    const auto amount = [&](int decimals) {
        const double rounded = ArrondiDecimales(decimals, value.number());
        const PrintedValue printed = printedAmount(
            width, decimals, field.Signe, NumberAlignment(field.Cadrage), field.Millier, rounded);
        const bool blank = field.has(mask_flag::BlankWhenZero) && rounded == 0;
        return blank ? PrintedValue{QByteArray(width, ' '), Piece::Amount} : printed;
    };

    switch (field.TypeChamp) {
    case FieldKind::FixedText:
    case FieldKind::FixedMask:
        return printedText(trimmedRight(value.text()), width, TextAlignment(field.Cadrage));
    case FieldKind::Text:
    case FieldKind::Mask:
        return printedText(field.MinMaj == InGroups
                               ? officialNumberInGroups(value.text())
                               : ConvertitCasse(value.text(), Casse(field.MinMaj)),
                           width, TextAlignment(field.Cadrage));
    case FieldKind::Byte:
    case FieldKind::SmallInt:
    case FieldKind::Word:
    case FieldKind::LongInt:
        return amount(0);
    case FieldKind::Real48:
    case FieldKind::Single:
    case FieldKind::Double:
    case FieldKind::Extended:
        return amount(decimalsPrinted(field, destination));
    case FieldKind::Constant:
        if (value.operand() && value.operand()->kind != Operand::Literal)
            return printedText(value.operand()->code().text(), width);
        return amount(SAISVARS_NbDecimales(field.Decimales));
    case FieldKind::Boolean:
        return printedText(displayText(field, value), width);
    case FieldKind::Enumeration:
        return printedText(LibelleCodeTable(field.CodeMulti, int(value.integer()) + 1), width);
    case FieldKind::Date:
        return printedDateField(field, destination);
    case FieldKind::Set:
        return printedText(setMembers(field), width);
    case FieldKind::Time:
        return printedTime(int(value.integer()), width);
    case FieldKind::Memo:
        return {destination == DestinationType::GraphicPrinter ? toCp1252(value.text())
                                                               : QByteArray()};
    default:
        return {};
    }
}

PrintedValue printedSystemField(char letter, int width, TextAlignment alignment, int page,
                                DayNumber date)
{
    constexpr int PublisherLimit = 15;
    const auto text = [&](const QString& value) { return printedText(value, width, alignment); };
    switch (letter) {
    case 'A':
        return text(LibelleCodeC(label::Publisher).left(PublisherLimit));
    case 'B':
        return text(PrefixeProgramme());
    case 'C':
        return text(VersionProgramme.toString());
    case 'D':
        return printedDate(date ? date : fromQDate(QDate::currentDate()), width);
    case 'E':
        return printedAmount(width, 0, false, NumberAlignment::Right, false, page);
    case 'F':
        return text(SocieteCourante ? parametresSociete().PS_Raison.text() : QString());
    case 'G':
        return text(QTime::currentTime().toString("HH:mm"));
    case 'H':
        return text(LibelleCodeC(label::Edition));
    case 'J':
        return text(LibelleCodeC(label::Notice));
    default:
        return text({});
    }
}

} // namespace ravo
