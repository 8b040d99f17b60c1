// The two forms of a mask that are made of lines of characters: text pages and sheets.
#include "core/printing/compiler/form_writer.h"
#include "core/printing/mask/frame_codes.h"

namespace ravo::mask_source {

namespace {

using D = MaskDescriptor;

class LineFormWriter : public FormWriter {
public:
    using FormWriter::FormWriter;

protected:
    virtual int lineCount(const Element& element) const = 0;
    virtual void writeElement(const Element& element) = 0;

    void writeLiteral(const QByteArray& literal)
    {
        if (literal.isEmpty())
            return;
        if (literal.startsWith('@') || literal.startsWith('#') ||
            isGraphicMarker(literal.front())) {
            writeDescriptor(D::system(mask_code::CellBegin, int(literal.size())));
            writeGuardedLiteral(literal);
            writeDescriptor(D::system(mask_code::CellEnd));
        } else {
            writeLine(literal);
        }
    }

    void writeJoinedCell(const Cell& cell, int width)
    {
        MaskDescriptor begin = D::system(mask_code::CellBegin, std::min(width, 255));
        alignField(begin, cell.alignment());
        writeDescriptor(begin);
        writePiecesAndEndCell(cell);
    }

private:
    int measure(const Band& band) const override
    {
        int lines = 0;
        for (const Element& element : band.elements)
            lines += element.kind == Element::Line ? 1 : lineCount(element);
        return lines;
    }

    int keptRoom(const Band& block) const override
    {
        constexpr int UsualRowHeight = 280;
        return (block.keep + UsualRowHeight - 1) / UsualRowHeight;
    }

    void describe(MaskDescriptor& control, const Band& band, int room) const override
    {
        if (control.kind() != MaskKind::Blocks)
            return;
        const int lines = measure(band) + room + measure(mask_.footer);
        if (lines > 255)
            band.place.refuse("the block has too many lines");
        control.set(D::Lines, lines);
    }

    void writeContents(const Band& band) override
    {
        for (const Element& element : band.elements) {
            place_ = element.place;
            if (element.kind == Element::Call)
                writeControl(*element.cells.front().soleField());
            else if (element.kind == Element::Line || element.kind == Element::Part)
                writeAsWritten(element);
            else if (lineCount(element) > 0)
                writeElement(element);
        }
    }

    void writeAsWritten(const Element& line)
    {
        for (const Piece& piece : line.cells.front().pieces) {
            if (piece.field)
                writeDescriptor(*piece.field);
            else
                writeLiteral(piece.literal);
        }
        if (line.kind == Element::Line)
            writeLineEnd();
    }
};

class TextWriter : public LineFormWriter {
public:
    using LineFormWriter::LineFormWriter;

private:
    static int columnAt(int x)
    {
        return (x * GridColumnsPerInch + TwipsPerInch / 2) / TwipsPerInch;
    }

    // A rule costs a whole line here, so only bold rows (headings, totals) keep theirs.
    static bool ruled(const Element& row, const std::optional<FormColour>& rule)
    {
        return rule && row.style.font.weight > FormFont().weight;
    }

    int lineCount(const Element& element) const override
    {
        constexpr int SmallestGap = 2 * TwipsPerMillimetre;
        const Style::Decoration& decoration = element.style.decoration;
        if (element.kind == Element::Row)
            return 1 + ruled(element, decoration.above) + ruled(element, decoration.below);
        return element.kind == Element::Space && element.height >= SmallestGap;
    }

    void writeElement(const Element& element) override
    {
        if (element.kind == Element::Space)
            return writeLineEnd();
        if (ruled(element, element.style.decoration.above))
            writeRule(element);
        pending_.fill(' ', std::max(columnAt(element.x), 0));
        for (const Cell& cell : element.cells) {
            const int indent = columnAt(cell.style.indent);
            pending_.append(indent, ' ');
            // The last column of a cell is left blank to part it from the next one.
            writeCell(cell,
                      std::max(columnAt(cell.x + cell.width) - columnAt(cell.x) - indent - 1, 1));
            pending_.append(' ');
        }
        while (pending_.endsWith(' '))
            pending_.chop(1);
        flush();
        writeLineEnd();
        if (ruled(element, element.style.decoration.below))
            writeRule(element);
    }

    void writeRule(const Element& row)
    {
        pending_.fill(' ', std::max(columnAt(row.x), 0));
        pending_.append(columnAt(row.x + row.width) - columnAt(row.x), HorizontalFrameCode);
        flush();
        writeLineEnd();
    }

    void writeCell(const Cell& cell, int width)
    {
        const Align align = cell.alignment();
        const MaskDescriptor* sole = cell.soleField();
        if (cell.pieces.empty() || cell.isLiteral()) {
            const QByteArray text = cell.isLiteral() ? cell.pieces.front().literal.left(width) : "";
            const qsizetype spare = width - text.size();
            const qsizetype before = align == Align::Right    ? spare
                                     : align == Align::Centre ? spare / 2
                                                              : 0;
            pending_.append(before, ' ').append(text).append(spare - before, ' ');
            return;
        }
        flush();
        if (sole && (sole->type() == PrintedType::Real || sole->type() == PrintedType::Int32)) {
            // Given the cell's width, a number that is too long shows it instead of losing digits.
            MaskDescriptor field = *sole;
            alignField(field.set(D::Width, std::min(width, 255)), align);
            writeDescriptor(field);
        } else {
            writeJoinedCell(cell, width);
        }
    }

    void flush()
    {
        for (qsizetype start = 0; start < pending_.size(); start += MaskLineLimit)
            writeLiteral(pending_.mid(start, MaskLineLimit));
        pending_.clear();
    }

    QByteArray pending_;
};

class SheetWriter : public LineFormWriter {
public:
    using LineFormWriter::LineFormWriter;

private:
    int lineCount(const Element& element) const override
    {
        return element.kind == Element::Row && element.style.inSheet;
    }

    void writeElement(const Element& row) override
    {
        const auto separate = [this] { writeDescriptor(D::system(mask_code::NextCell)); };
        for (bool first = true; const Cell& cell : row.cells) {
            if (!std::exchange(first, false))
                separate();
            writeCell(cell);
            for (int spanned = 1; spanned < cell.style.span && row.cells.size() > 1; ++spanned) {
                separate();
                writeLiteral(" ");
            }
        }
        writeLineEnd();
    }

    void writeCell(const Cell& cell)
    {
        if (cell.pieces.empty()) {
            writeLiteral(" ");
        } else if (const MaskDescriptor* sole = cell.soleField()) {
            // A spreadsheet reads a number only without thousands separators.
            MaskDescriptor field = *sole;
            field.addFlag(mask_flag::InCell);
            if (isNumber(field))
                field.set(
                    field.type() == PrintedType::Constant ? D::ConstantThousands : D::Thousands, 0);
            writeDescriptor(field);
        } else if (cell.isLiteral() && cell.pieces.front().literal.size() <= MaskLineLimit) {
            writeLiteral(cell.pieces.front().literal);
        } else {
            writeJoinedCell(cell, 0);
        }
    }
};

} // namespace

QByteArray writeTextForm(const Mask& mask)
{
    return TextWriter(mask).write();
}

QByteArray writeSheetForm(const Mask& mask)
{
    return SheetWriter(mask).write();
}

} // namespace ravo::mask_source
