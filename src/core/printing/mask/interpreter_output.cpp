// The lines of a mask that print something: texts, fields, system fields and graphic objects.
#include "core/forms/field_text.h"
#include "core/forms/handler_tables.h"
#include "core/forms/user_settings.h"
#include "core/platform/code_pages.h"
#include "core/printing/mask/binary.h"
#include "core/printing/mask/field_printing.h"
#include "core/printing/mask/form_object.h"
#include "core/printing/mask/interpreter.h"
#include "core/printing/output/output_files.h"
#include "core/printing/output/print_output.h"
#include "core/printing/print_hooks.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/trace.h"

#include <algorithm>

namespace ravo {

namespace {

using D = MaskDescriptor;
using Piece = LineWriter::Piece;

// The handler's answer that prints the text stored in the mask's object instead of the value.
constexpr auto KeepObjectText = Answer(49);
constexpr int OldHeadSize = 19;
constexpr int OldTextSize = 80;

bool isFontLine(const QByteArray& text)
{
    return text.size() > 1 && text[0] == AbsoluteMarker && text[1] == FontCommand;
}

// The blanks after a value would only swell the spool. Those before a number are of its record,
// which keeps 7 as "   7"; a text may be indented.
QByteArrayView withoutPadding(QByteArrayView text)
{
    while (text.endsWith(' '))
        text.chop(1);
    const QByteArrayView number = text.trimmed();
    const bool isNumber =
        std::ranges::all_of(number, [](char each) { return each >= '0' && each <= '9'; });
    return isNumber ? number : text;
}

Answer askHandler(DescripteurChamp& field)
{
    if (field.NoFonction == 0)
        return Answer::Yes;
    FieldCall call{FieldEvent::Print3, field, field.donnee};
    return SAISVARS_AppelleProcChamp(field.NoFonction, call);
}

} // namespace

QByteArray Interpreter::positioned(QByteArray command) const
{
    if (!command.isEmpty() && isGraphicMarker(command.front()) && !isFontLine(command))
        setNumberAt<quint32>(command, FormObject::YOffset,
                             numberAt<quint32>(command, FormObject::YOffset) + position_);
    return command;
}

void Interpreter::printText(const MaskLine& line)
{
    ++next_;
    if (line.text.isEmpty())
        return;
    const bool command =
        !std::exchange(afterText_, true) && mask_->graphic && isGraphicMarker(line.text.front());
    afterFontLine_ = command && isFontLine(line.text);
    justBroken_ = justBroken_ && afterFontLine_;
    if (command)
        writer_.writeRaw(positioned(line.text));
    else if (std::exchange(dropNextText_, false))
        ++next_;
    else
        writer_.write(line.text, Piece::MaskText);
}

void Interpreter::printLineEnd()
{
    ++next_;
    afterText_ = false;
    if (justBroken_ && !afterFontLine_)
        return;
    writer_.endLine();
    if (mask_->graphic && !std::exchange(afterFontLine_, false) && !inBand_)
        moveDown(GridMetrics().lineHeight());
}

void Interpreter::printObject(const MaskLine& line, QByteArrayView text)
{
    justBroken_ = false;
    QByteArray record = compactFormObject(positioned(line.text), text, line.objectTail);
    const auto colours = std::exchange(fieldColours_, std::nullopt);
    if (std::optional<FormObject> object = colours ? FormObject::decode(record) : std::nullopt) {
        FormObject box = *object;
        // Only a rounded frame has an outline of its own colour.
        box.kind = colours->outline ? FormKind::RoundedFrame : FormKind::Frame;
        box.pattern = 0;
        box.background = colours->background;
        box.colour = colours->outline.value_or(colours->background);
        writer_.writeRaw(compactFormObject(box.head(), {}, box.tail()));
        writer_.endLine();
        object->colour = colours->text;
        record = compactFormObject(object->head(), text, object->tail());
    }
    writer_.writeRaw(record);
}

DescripteurChamp Interpreter::bind(const MaskDescriptor& line) const
{
    DescripteurChamp field = fieldOf(line);
    field.NomDonnee = mask_->fieldNames.value(line.word(D::NameRank) - 1);
    if (*binder_)
        field.donnee = (*binder_)(field);
    return field;
}

void Interpreter::callHandler(const MaskDescriptor& line)
{
    // A call keeps the type of its value where a field has its width.
    MaskDescriptor value = line;
    value.set(D::Kind, line[D::Width]);
    DescripteurChamp field = bind(value);
    askHandler(field);
}

void Interpreter::printField(const MaskLine& line)
{
    ++next_;
    DescripteurChamp field = bind(line.descriptor);
    if (!field.donnee && !field.NomDonnee.isEmpty() && field.NoFonction == 0) {
        failed_ = true;
        return MERREUR(print_error::UnreadableMask, field.NomDonnee);
    }
    SpareValue spare;
    if (!field.donnee) {
        if (TraceActive())
            DEBUGW_EcritTraceEntiers(QString("IMPRESS Info_Champs.Buffer = Nil : " + field.Code),
                                     field.CodeFile, field.CodeChamp);
        field.donnee = spare.as(field.TypeChamp);
    }

    fieldColours_.reset();
    const Answer answer = askHandler(field);
    if (field.TypeChamp == FieldKind::None) {
        dropNextText_ = !line.text.isEmpty() && !line.carriesObject();
        return;
    }
    PrintedValue value;
    if (answer == KeepObjectText)
        value.text = line.objectText;
    else if (const std::optional<QString> note = stateText(field, answer))
        value = printedText(*note, field.LG);
    else if (answer == Answer::Disabled)
        value.text = QByteArray(std::min(field.LG, OldTextSize), 'X');
    else if (answer == Answer::No)
        value.text = QByteArray(field.LG, ' ');
    else
        value = printedValue(field, writer_.destination().type);
    // Between the tabs of a plain file, padding would be part of the value.
    if (line.descriptor.hasFlag(mask_flag::InCell) && !writer_.isSheet())
        value.text = value.text.trimmed();

    const bool shown = answer == Answer::Yes || answer == KeepObjectText;
    printValue(line, value, shown);
    if (shown && surroundings_.xml)
        surroundings_.xml->value(level().currentBlock, field.CodeFile, field.CodeChamp,
                                 fromCp1252(value.text));
}

void Interpreter::printValue(const MaskLine& line, const PrintedValue& value, bool marked)
{
    justBroken_ = false;
    if (openCell_)
        return writer_.write(value.text.trimmed(), value.piece);
    if (line.carriesObject()) {
        return printObject(line, withoutPadding(value.text));
    }
    if (mask_->graphic && line.text.size() >= OldHeadSize) {
        QByteArray head = positioned(line.text.left(OldHeadSize));
        head.back() = char(std::min<qsizetype>(value.text.size(), OldTextSize));
        afterText_ = true;
        return writer_.writeRaw(head + value.text.leftJustified(OldTextSize, ' ', true));
    }

    marked = marked && writer_.isSpool() && line.descriptor[D::Width] > 0 &&
             !interfaceSettings().AlphabetOccidental;
    if (marked)
        writer_.writeRaw({&FieldStartMark, 1});
    writer_.write(value.text, value.piece);
    if (marked)
        writer_.writeRaw({&FieldEndMark, 1});
}

void Interpreter::printSystemLine(const MaskLine& line)
{
    ++next_;
    const MaskDescriptor& descriptor = line.descriptor;
    const std::string_view code = descriptor.code();
    if (writer_.destination().type == DestinationType::XmlOnly)
        return;
    if (code == mask_code::SheetPrefix)
        return printSheetPrefix();
    if (code == mask_code::Literal)
        return writer_.write(line.text, Piece::Cell);
    if (code == mask_code::NextCell)
        return writer_.separateCells();
    if (code == mask_code::CellEnd)
        return endCell();
    if (code == mask_code::CellBegin) {
        openCell_ = &line;
        return writer_.beginCapture(line.carriesObject());
    }
    if (isGridSetting(descriptor))
        return;
    // The end of a form adds no blank page after its last page break.
    if (code == mask_code::FormEnd && std::exchange(justBroken_, line.carriesObject()) &&
        !line.carriesObject())
        return;
    printSystemField(line, char(descriptor[D::Field] ? 'A' + descriptor[D::Field] - 1
                                                     : descriptor[D::CodeLetter]));
}

void Interpreter::printSystemField(const MaskLine& line, char letter)
{
    const MaskDescriptor& descriptor = line.descriptor;
    if (letter == 'I')
        writer_.setAbsoluteHeight(false);
    else if (letter >= 'S' && letter <= 'X')
        writer_.writeSequence(letter - 'S');
    else if (letter == 'Y')
        endPage(true);
    else if (letter == 'Z')
        writer_.endLine();
    else
        printValue(line,
                   printedSystemField(letter, descriptor[D::Width],
                                      TextAlignment(descriptor[D::Alignment]), writer_.page(),
                                      surroundings_.date),
                   true);
}

// The next line starts with the name of a file for a text printer to send as it is.
void Interpreter::printSheetPrefix()
{
    if (next_ >= mask_->lines.size() || PRINT2_EstMasque())
        return;
    const QByteArray& text = mask_->lines[next_++].text;
    const qsizetype end = text.indexOf(';');
    writer_.writeRaw('\t' + text.left(std::max<qsizetype>(end, 0)) + '\t');
    writer_.write(text.mid(end + 1), Piece::MaskText);
}

void Interpreter::endCell()
{
    const MaskLine* begin = std::exchange(openCell_, nullptr);
    if (!begin)
        return;
    // A first piece that is empty leaves the blanks that part it from the next.
    QByteArray text = writer_.endCapture().trimmed();
    if (text.contains("(s)"))
        text = toCp1252(accordeEnNombre(fromCp1252(text)));
    if (begin->carriesObject())
        return printObject(*begin, text);
    const int width = begin->descriptor[D::Width];
    writer_.write(aligned(text, width ? width : std::max<int>(text.size(), 1),
                          TextAlignment(begin->descriptor[D::Alignment])),
                  Piece::Cell);
}

} // namespace ravo
