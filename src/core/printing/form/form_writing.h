// The bytes of a drawn form: as its own file, which is also a mask; as part of another mask; on the
// clipboard; and as one printed page.
//
// The file is: the font table, before or after the header band; the "DD" line and the objects of
// that band; "DB", an "AB" line and its objects for each block band, "FB"; the same with "DJ", "AJ"
// and "FJ" for the join bands; "UY"; the "FD" line, which carries the page record.
#pragma once

#include "core/printing/form/form.h"

namespace ravo {

class FormFonts {
public:
    // From 1. A font that the table lacks is added.
    int NumeroPolice(const FormFont& font);
    // All zeros for a number that the table lacks.
    FormFont PoliceDuNumero(int numero) const;
    int count() const { return int(fonts_.size()); }

private:
    std::vector<FormFont> fonts_;
};

QByteArray formFile(const Form& form);
// The objects, after a font table of their own.
QByteArray clipboardBytes(const std::vector<TObjetItem>& items);
// A spool of one page, where a variable shows its label when the form displays labels.
QByteArray formSpool(const Form& form);

// The text that stands for a variable while it has no value.
QByteArray variableLabel(const FormObject& variable, const FormPage& page);

// Writes forms into a mask that the caller builds around them. One writer serves a whole mask, so
// that its forms share a font table and their fields follow each other.
class FormMaskWriter {
public:
    // A variable or a page break, and the number that it was written with.
    struct Field {
        int number;
        TObjetItem item; // with the number that it has in the form
    };

    struct Description {
        QByteArray bytes;
        // The first block band without its objects, as high as all that was written.
        FormBand band;
        std::vector<Field> fields;
    };

    // The first field written takes the number after this one.
    explicit FormMaskWriter(int lastField = 0) : lastField_(lastField) {}

    // The font lines that this form adds to the table. A page of a spool reads one table only:
    // write those of all the forms together, in the heading.
    QByteArray EcritPreambule(const Form& form);
    // The objects of the block bands, then of the end bands, from `top` down and with no band line.
    Description EcritDescription(const Form& form, int top = 0);
    int lastField() const { return lastField_; }

private:
    FormFonts fonts_;
    int lastField_;
};

} // namespace ravo
