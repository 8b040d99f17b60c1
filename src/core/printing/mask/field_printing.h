// The printed text of a value, by field type, and of the system fields.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/printing/mask/mask_descriptor.h"
#include "core/printing/output/line_writer.h"

namespace ravo {

struct PrintedValue {
    QByteArray text;
    LineWriter::Piece piece = LineWriter::Piece::Text;
};

// Beside the letter cases of a text (Casse): an official number, in groups.
constexpr int InGroups = 4;

// The descriptor that binders and handlers see, without its value.
DescripteurChamp fieldOf(const MaskDescriptor& descriptor);

// In a data file a date takes its century, if the user's preference says so.
void widenYearInFiles(DescripteurChamp& field);

// Stands for a value that nobody binds, which a handler can still read and set.
class SpareValue {
public:
    ValueRef as(FieldKind kind);

private:
    QString text_;
    double number_ = 0;
    Operand operand_;
};

// Pads or cuts to `width`.
QByteArray aligned(const QByteArray& text, int width, TextAlignment alignment);

PrintedValue printedText(const QString& text, int width,
                         TextAlignment alignment = TextAlignment::Left);
PrintedValue printedAmount(int width, int decimals, bool withSign, NumberAlignment alignment,
                           bool withThousands, double value);
// With a four-digit year when the width allows.
PrintedValue printedDate(DayNumber day, int width);

// The value may be of any stored type: the field's type only says how it is shown.
PrintedValue printedValue(const DescripteurChamp& field, DestinationType destination);

// The system fields that are texts: letters A to H and J. Blanks for the others.
PrintedValue printedSystemField(char letter, int width, TextAlignment alignment, int page,
                                DayNumber date);

} // namespace ravo
