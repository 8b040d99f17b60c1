// A drawn form as a plain value: a page, its bands, their objects and the cells of columns.
// Lengths are in twips, and an object is placed from the corner of its band.
#pragma once

#include "core/printing/mask/form_object.h"
#include "core/printing/mask/mask_descriptor.h"

#include <QRect>
#include <QString>

#include <vector>

namespace ravo {

// Whatever the screen, so that a file does not depend on the one it was drawn on.
constexpr int TwipsPerPixel = 15;
// No length of a form goes beyond this, about two metres.
constexpr int LongestFormLength = 10 * sheetWidth(Orientation::Portrait);

// Dialogs and margins count in tenths of a millimetre.
constexpr int WidestFormMargin = 1000;
int twipsOfTenths(int tenths);
int tenthsOfTwips(int twips);
// 1234 is "12.34", aligned right in `largeur` characters.
QString FormateCentiemes(int valeur, int largeur);

struct TObjetItem {
    FormObject object;
    MaskDescriptor data{};           // what a variable prints
    std::vector<TObjetItem> cells{}; // of a column, from left to right

    bool is(FormKind kind) const { return object.kind == kind; }
    bool hasData() const { return is(FormKind::Variable) || is(FormKind::PageBreak); }
    QRect rect() const { return {object.x, object.y, object.width, object.height}; }
    int fieldNumber() const { return data.word(MaskDescriptor::FieldNumber); }
    void setFieldNumber(int number) { data.setWord(MaskDescriptor::FieldNumber, number); }

    bool operator==(const TObjetItem&) const = default;
};

enum class BandKind : std::uint8_t { Header, Block, Join, End };

struct FormBand {
    static constexpr int RecordSize = 68;
    static constexpr int TitleLimit = 45;
    enum Flag { Fixed = 1, Buffered = 2 };

    BandKind kind = BandKind::Block;
    QByteArray title{};
    std::uint8_t flags = 0;
    int position = 0; // from the top of the page, when it is fixed
    int height = 100 * TwipsPerPixel;
    int block = 0, join = 0;
    std::vector<TObjetItem> objects{}; // the last one is on top

    // `place` is where the band stands in the work area, in pixels; no reader uses it.
    QByteArray record(int place = 0) const;
    static std::optional<FormBand> fromRecord(QByteArrayView record);

    bool operator==(const FormBand&) const = default;
};

struct Form {
    FormPage page;
    std::vector<FormBand> bands{};

    bool hasHeader() const;
    bool operator==(const Form&) const = default;
};

// Without a band.
Form newForm();
// With a block band as high as the page.
Form baseForm();
// A column is made without a cell.
TObjetItem newFormObject(FormKind kind, QPoint at, const FormPage& page);
// A cell like its column; `kind` is Frame for a label, or Variable.
TObjetItem newColumnCell(const TObjetItem& column, FormKind kind);
MaskDescriptor pageBreakData();
// Sets the size that is drawn, and the height of the font with it.
void setPointSize(FormObject& object, int points);

// The variables in the order in which they are stacked, the cells of columns included. The
// pointers last until an object is added or removed.
std::vector<TObjetItem*> variablesOf(TObjetItem& item);
std::vector<TObjetItem*> variablesOf(Form& form);

// The bands in the order of their kinds, one under the other, a fixed one at its position: where
// they fall on paper for one record.
struct PrintedBand {
    const FormBand* band;
    int top;
};
std::vector<PrintedBand> printedBands(const Form& form);

// What a report prints of a form: the objects of its block and end bands, the cells after their
// column. A page break sends what is drawn below it to the top of the next sheet.
struct FormSheet {
    std::vector<TObjetItem> objects{};
    int height = 0; // to the bottom of the lowest one
};
std::vector<FormSheet> printedSheets(const Form& form);

} // namespace ravo
