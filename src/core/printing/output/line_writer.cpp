#include "core/printing/output/line_writer.h"

#include "core/platform/code_pages.h"
#include "core/printing/mask/form_object.h"
#include "core/printing/mask/frame_codes.h"
#include "core/printing/output/print_output.h"

#include <QFile>

namespace ravo {

namespace {

using CharacterTable = std::array<char, 256>;

CharacterTable makeTable(bool withoutAccents)
{
    CharacterTable table;
    for (int byte = 0; byte < 256; ++byte)
        table[byte] = char(byte);
    for (const FrameCode& frame : FrameCodes)
        table[frame.code] = frame.plain;
    if (withoutAccents) {
        const QByteArray accented = toCp1252(u"ÇüéâäàåçêëèïîìÄÅÉôöòûùÿÖÜ¢áíóúñÑÀÂÈÊËÎÏÔÙÛ®¬");
        const QByteArrayView plain = "CueaaaaceeeiiiAAEooouuyOUcaiounNAAEEEIIOUU--";
        for (qsizetype i = 0; i < accented.size(); ++i)
            table[std::uint8_t(accented[i])] = plain[i];
    }
    return table;
}

void blankControls(QByteArray& text)
{
    for (char& character : text) {
        if (std::uint8_t(character) < ' ')
            character = ' ';
    }
}

} // namespace

LineWriter::LineWriter(Destination destination, OutputFile output, bool characterMode,
                       Orientation orientation, int modelNumber)
    : destination_(std::move(destination)), output_(std::move(output)),
      characterMode_(characterMode), orientation_(orientation), modelNumber_(modelNumber),
      linesPerPage_(destination_.linesPerPage)
{
    if (!characterMode_) {
        // Drawn pages must not depend on the text printer that somebody chose last.
        destination_.conversion = Conversion::None;
        destination_.sequences = {{sequence::PageEnd, SpoolPageEnd.toByteArray()},
                                  {sequence::LineEnd, LineEnd.toByteArray()}};
        linesPerPage_ = GridMetrics::fromSwitches().linesPerPage(orientation);
    }
    lineEnd_ = destination_.sequence(sequence::LineEnd);
    if (isSpool()) {
        put(EnteteSpool{.modelNumber = modelNumber_}.encode());
        if (!characterMode_ && orientation_ == Orientation::Paysage)
            put(LandscapeCommand.toByteArray().append(LineEnd));
    }
    put(destination_.sequence(sequence::JobStart));
}

LineWriter::~LineWriter()
{
    if (!closed_ && output_.startOffset > 0) {
        output_.file->close();
        QFile::resize(output_.file->fileName(), output_.startOffset);
    }
}

void LineWriter::useGrid(const GridMetrics& grid)
{
    if (characterMode_)
        return;
    linesPerPage_ = grid.linesPerPage(orientation_);
    writeRaw(grid.command().append(LineEnd));
    atLineStart_ = true;
}

void LineWriter::useScreenPage(int lines)
{
    if (lines > 0)
        linesPerPage_ = std::min(lines, linesPerPage_);
    screenColumn_ = 0;
}

QByteArray LineWriter::fitted(QByteArrayView text)
{
    constexpr qsizetype ScreenColumns = 132;
    const qsizetype room =
        ScreenColumns - std::exchange(*screenColumn_, *screenColumn_ + text.size());
    if (text.size() <= room)
        return text.toByteArray();
    return room > 0 ? text.first(room - 1).toByteArray() + toCp1252(u"»") : QByteArray();
}

void LineWriter::write(QByteArrayView text, Piece piece)
{
    QByteArray bytes = text.toByteArray();
    if (isSpool() && piece >= Piece::Text && !(capture_ && graphicCapture_))
        blankControls(bytes);
    if (capture_) {
        capture_->append(bytes);
    } else if (isSheet()) {
        writeSheetCell(std::move(bytes), piece);
    } else {
        // An empty run takes no column, and keeps the line from reading as a command.
        if (isSpool() && atLineStart_ && piece != Piece::MaskText && !bytes.isEmpty() &&
            (isGraphicMarker(bytes.front()) || bytes.front() == '#'))
            writeRaw(QByteArray(1, FieldStartMark) + FieldEndMark);
        writeSegment(bytes);
    }
}

bool LineWriter::isSheet() const
{
    const DestinationType type = destination_.type;
    return type == DestinationType::Worksheet || type == DestinationType::Csv ||
           type == DestinationType::Separated;
}

void LineWriter::separateCells()
{
    if (!isSheet())
        write("\t", Piece::MaskText);
}

void LineWriter::writeSheetCell(QByteArray text, Piece piece)
{
    const DestinationType type = destination_.type;
    if (text.isEmpty())
        return;
    if (type == DestinationType::Separated)
        return writeSegment(text + ';');
    if (type == DestinationType::Worksheet && piece == Piece::Amount)
        return writeSegment("  " + text + ';');

    QByteArray opening = "\"";
    const bool spreadsheet = destination_.code == destination_code::Spreadsheet;
    if (piece <= Piece::Text && (spreadsheet || destination_.code == destination_code::MailMerge)) {
        while (text.endsWith(' '))
            text.chop(1);
        if (spreadsheet) {
            // The formula keeps "007" a text. Its quotes do not protect a line end.
            opening.prepend('=');
            text.replace('\r', ' ').replace('\n', ' ');
        }
    }
    // Nor do they protect the separator: a reader would cut the cell there, and could take the
    // rest for a formula. The whole formula is then quoted as a cell.
    text.replace('"', "\"\"");
    if (opening.startsWith('=') && text.contains(';'))
        return writeSegment("\"=\"\"" + text.replace('"', "\"\"") + "\"\"\";");
    writeSegment(opening + text + "\";");
}

void LineWriter::writeSegment(QByteArrayView text)
{
    static const CharacterTable WithoutAccents = makeTable(true);
    static const CharacterTable WithoutFrames = makeTable(false);
    if (screenColumn_ && !capture_)
        return writeRaw(fitted(text));
    if (destination_.conversion >= Conversion::None)
        return writeRaw(text);
    const CharacterTable& table =
        destination_.conversion == Conversion::NoFrames ? WithoutFrames : WithoutAccents;
    QByteArray converted = text.toByteArray();
    for (char& character : converted)
        character = table[std::uint8_t(character)];
    writeRaw(converted);
}

void LineWriter::writeRaw(QByteArrayView bytes)
{
    if (capture_) {
        capture_->append(bytes);
        return;
    }
    if (bytes.isEmpty() || discarding())
        return;
    atLineStart_ = false;
    put(bytes);
    if (SpoolCopy* copy = SpoolCopy::following(*this))
        copy->write(bytes);
}

void LineWriter::writeSequence(int number)
{
    writeRaw(destination_.sequence(number));
}

void LineWriter::endLine()
{
    if (screenColumn_)
        screenColumn_ = 0;
    if (PRINT2_EstMasque())
        return;
    if (!absoluteHeight_)
        ++line_;
    if (discarding())
        return;
    atLineStart_ = true;
    put(lineEnd_);
    if (SpoolCopy* copy = SpoolCopy::following(*this))
        copy->write(LineEnd);
}

void LineWriter::endPage(bool formFeed)
{
    // A spool's reader sees a form feed only at the start of a line.
    if (isSpool() && !atLineStart_)
        endLine();
    line_ = 0;
    if (PRINT2_EstMasque())
        return;
    if (formFeed || isSpool())
        put(destination_.sequence(sequence::PageEnd));
    if (SpoolCopy* copy = SpoolCopy::following(*this))
        copy->endPage();
    finishedPages_ += 1 + (isSpool() ? std::exchange(extraPages_, 0) : 0);
}

bool LineWriter::close()
{
    put(destination_.sequence(sequence::JobEnd));
    QFile* file = output_.file.get();
    if (isSpool() && goesOn_) {
        if (!output_.device->seek(0))
            fail();
        put(EnteteSpool{finishedPages_ + 1, destination_.code, modelNumber_}.encode());
    }
    if (auto* device = qobject_cast<QFileDevice*>(output_.device); device && !device->flush())
        fail();
    if (goesOn_ && !output_.port.isEmpty() && !copyToPort(file->fileName(), output_.port))
        fail();
    const bool worthKeeping = finishedPages_ > 0 || !isSpool();
    if (goesOn_ && worthKeeping && output_.staged && !output_.staged->publish())
        fail();
    if (!goesOn_)
        return false;
    if (file)
        file->close();
    if (worthKeeping && output_.kept)
        output_.spool.keep();
    closed_ = true;
    return true;
}

void LineWriter::beginCapture(bool graphic)
{
    capture_.emplace();
    graphicCapture_ = graphic;
}

QByteArray LineWriter::endCapture()
{
    return std::exchange(capture_, std::nullopt).value_or(QByteArray());
}

void LineWriter::beginHiddenBlock()
{
    hiddenFromLine_ = line_;
}

bool LineWriter::dropHiddenBlock()
{
    if (!hiddenFromLine_)
        return false;
    line_ = *std::exchange(hiddenFromLine_, std::nullopt);
    return true;
}

void LineWriter::takeLines(int lines, int pages)
{
    line_ += lines;
    extraPages_ += pages;
}

bool LineWriter::discarding() const
{
    return hiddenFromLine_ || PRINT2_EstMasque();
}

void LineWriter::put(QByteArrayView bytes)
{
    if (!goesOn_ || !output_.device || bytes.isEmpty())
        return;
    const QByteArray converted =
        output_.oem ? toCp850(fromCp1252(bytes.toByteArray())) : QByteArray();
    if (output_.oem)
        bytes = converted;
    if (output_.device->write(bytes.data(), bytes.size()) != bytes.size())
        fail();
}

void LineWriter::fail()
{
    if (std::exchange(goesOn_, false))
        reportWriteFailure();
}

} // namespace ravo
