// The graphic form of a mask: rows become positioned objects with fonts, shading and rules.
#include "core/printing/compiler/form_writer.h"

namespace ravo::mask_source {

namespace {

using D = MaskDescriptor;

class PageWriter : public FormWriter {
public:
    using FormWriter::FormWriter;

private:
    bool isPageHeading(const Band& band) const { return &band == &mask_.root.heading; }
    int footerTop() const
    {
        return sheetHeight(mask_.orientation) - mask_.bottom - mask_.footer.height();
    }

    int measure(const Band& band) const override { return band.height(); }

    int keptRoom(const Band& block) const override
    {
        return std::max(block.keep, block.until ? footerTop() - mask_.top - *block.until : 0);
    }

    void describe(MaskDescriptor& control, const Band& band, int room) const override
    {
        int height = band.height();
        std::optional<int> position;
        if (band.at)
            position = mask_.top + *band.at;
        if (isPageHeading(band))
            height += mask_.top;
        if (&band == &mask_.footer) {
            // Every block leaves this height free, and with it the bottom margin.
            height += mask_.bottom;
            position = footerTop();
        }
        control.set(D::HasHeight, true).setInt32(D::Height, height);
        if (position)
            control.addFlag(mask_flag::AbsolutePosition).setInt32(D::Position, *position);
        if (control.kind() != MaskKind::Blocks)
            return;

        if (band.at && !band.child)
            room = 0;
        control.setWord(D::KeptRoom, room);
        if (position.value_or(mask_.top + mask_.root.heading.height()) + height + room >=
            footerTop())
            band.place.refuse("the block can never fit between the heading and the footer");
    }

    void writeContents(const Band& band) override
    {
        top_ = isPageHeading(band) ? mask_.top : 0;
        if (isPageHeading(band))
            fontTableOffset_ = written();
        for (const Element& element : band.elements) {
            place_ = element.place;
            writeElement(element);
        }
    }

    // The fonts are repeated on every page, so that any page can be copied on its own.
    QByteArray finish(QByteArray lines) override
    {
        QByteArray table;
        for (const FormFont& font : fonts_)
            table += fontLine(font) + "\r\n@X\r\n";
        return lines.insert(fontTableOffset_, table);
    }

    void writeElement(const Element& element)
    {
        const FormObject box = objectAt(element.x, element.y, element.width, element.height);
        switch (element.kind) {
        case Element::Row:
            return writeRow(element, box);
        case Element::Frame:
            writeBackground(box, element.style.decoration);
            return writeRules(box, element.style.decoration);
        case Element::Rule:
            return writeRule(box, element.style.decoration.stroke.value_or(element.style.colour),
                             element.style.decoration.thickness);
        case Element::Picture: {
            FormObject picture = box;
            picture.kind = FormKind::Picture;
            return writeCell(picture, element.cells.front());
        }
        case Element::Call:
            return writeControl(*element.cells.front().soleField());
        case Element::Drawn:
            return writeDrawn(element);
        case Element::Letter:
            return writeLetter(element, box);
        case Element::PageEnd:
            return writeDescriptor(D::system(mask_code::FormEnd));
        case Element::Line:
        case Element::Part:
        case Element::Space:
            return;
        }
    }

    void writeDrawn(const Element& element)
    {
        FormObject object = element.drawn;
        object.fontNumber = numberOf(object.font);
        if (object.marker != ColumnMarker)
            object.y += top_ + element.y;
        if (element.cells.empty())
            return writeObject(object);
        if (element.cells.front().isLiteral())
            object.kind = FormKind::Text;
        writeCell(object, element.cells.front());
    }

    // An empty frame says where the paragraphs go.
    void writeLetter(const Element& letter, FormObject place)
    {
        place.kind = FormKind::Frame;
        place.height = 0;
        writeObject(place);
        writeLine(letter.paragraphs);
        writeLineEnd();
        for (const Cell& cell : letter.cells) {
            writeLine("#C" + cell.pieces[0].literal.trimmed() + ';');
            writeDescriptor(*cell.pieces[1].field);
            writeLineEnd();
        }
    }

    FormObject objectAt(int x, int y, int width, int height) const
    {
        FormObject object;
        object.x = mask_.left + x;
        object.y = top_ + y;
        object.width = width;
        object.height = height;
        object.pattern = TransparentPattern;
        return object;
    }

    void writeRow(const Element& row, const FormObject& box)
    {
        const Style::Decoration& decoration = row.style.decoration;
        writeBackground(box, decoration);
        for (const Cell& cell : row.cells) {
            const FormObject cellBox = objectAt(cell.x, row.y, cell.width, row.height);
            writeBackground(cellBox, cell.style.decoration);
            if (!cell.pieces.empty())
                writeCell(textObject(cellBox, cell), cell);
            writeRules(cellBox, cell.style.decoration);
            if (decoration.grid)
                writeRule(objectAt(cell.x, row.y, 0, row.height), *decoration.grid,
                          decoration.thickness);
        }
        if (decoration.grid)
            writeRule(objectAt(row.x + row.width, row.y, 0, row.height), *decoration.grid,
                      decoration.thickness);
        writeRules(box, decoration);
    }

    int numberOf(const FormFont& font)
    {
        const auto rank = std::ranges::find(fonts_, font) - fonts_.begin();
        if (rank == std::ssize(fonts_))
            fonts_.push_back(font);
        return int(rank) + 1;
    }

    FormObject textObject(FormObject object, const Cell& cell)
    {
        const Style& style = cell.style;
        object.kind = cell.isLiteral() ? FormKind::Text : FormKind::Variable;
        object.fontNumber = numberOf(style.font);
        object.size = style.points * 10;
        object.colour = style.colour;
        object.leader = style.leader;
        object.angle = style.angle;
        object.vertical = style.vertical;
        object.x += style.indent + style.padding;
        object.width -= style.indent + 2 * style.padding;
        const Align align = cell.alignment();
        object.textFlags = align == Align::Right    ? form_text::Right
                           : align == Align::Centre ? form_text::Centre
                                                    : form_text::Left;
        object.textFlags |= style.lines > 1 ? form_text::Wrapped : form_text::SingleLine;
        return object;
    }

    void writeBackground(FormObject box, const Style::Decoration& decoration)
    {
        if (!decoration.fill && !decoration.stroke && !decoration.pattern)
            return;
        if (decoration.fill || decoration.pattern) {
            box.background = decoration.fill.value_or(FormWhite);
            box.pattern = decoration.pattern;
        }
        // Only a rounded frame has an outline of its own colour; its corners may be square.
        box.kind =
            decoration.stroke || decoration.radius ? FormKind::RoundedFrame : FormKind::Frame;
        box.colour = decoration.stroke.value_or(box.background);
        box.cornerWidth = box.cornerHeight = 2 * decoration.radius;
        writeObject(box);
    }

    void writeRules(FormObject box, const Style::Decoration& decoration)
    {
        const int height = std::exchange(box.height, 0);
        if (decoration.above)
            writeRule(box, *decoration.above, decoration.thickness);
        box.y += height;
        if (decoration.below)
            writeRule(box, *decoration.below, decoration.thickness);
    }

    // A line object is drawn inside its rectangle, half a thickness from each side.
    void writeRule(FormObject line, FormColour colour, int thickness)
    {
        line.kind = FormKind::Line;
        line.colour = colour;
        line.thickness = thickness;
        line.x -= thickness / 2;
        line.y -= thickness / 2;
        line.width += thickness;
        line.height += thickness;
        writeObject(line);
    }

    void writeCell(FormObject object, const Cell& cell)
    {
        if (cell.isLiteral()) {
            object.text = cell.pieces.front().literal;
            writeObject(object);
        } else if (const MaskDescriptor* sole = cell.soleField();
                   sole && (cell.alignment() != Align::Left || sole->type() == PrintedType::Text)) {
            writeObject(object, sole);
        } else {
            // Inside a cell, values lose the blanks that pad them to their width.
            const MaskDescriptor begin = D::system(mask_code::CellBegin);
            writeRecord(object, &begin);
            writePiecesAndEndCell(cell);
            writeLineEnd();
        }
    }

    void writeObject(const FormObject& object, const MaskDescriptor* field = nullptr)
    {
        writeRecord(object, field);
        writeLineEnd();
    }

    void writeRecord(const FormObject& object, const MaskDescriptor* field)
    {
        if (object.text.size() > FormObject::TextLimit)
            place_.refuse(
                QString("a text is longer than %1 characters").arg(FormObject::TextLimit));
        if (field)
            writeBytes(QByteArray("@").append(field->raw()));
        writeBytes(maskLinesOf(object));
    }

    std::vector<FormFont> fonts_;
    qsizetype fontTableOffset_ = 0;
    int top_ = 0;
};

} // namespace

QByteArray writePageForm(const Mask& mask)
{
    return PageWriter(mask).write();
}

} // namespace ravo::mask_source
