#include "core/printing/form/drawing_code.h"
#include "core/printing/form/editing.h"
#include "support/core/sandbox.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using testing::ElementsAre;

const FormPage Page = newForm().page;

TObjetItem itemAt(QRect rect, FormKind kind = FormKind::Text)
{
    TObjetItem item = newFormObject(kind, {}, Page);
    place(item, rect, Page);
    return item;
}

std::vector<QRect> rectsOf(const std::vector<TObjetItem>& items)
{
    std::vector<QRect> rects;
    for (const TObjetItem& item : items)
        rects.push_back(item.rect());
    return rects;
}

TEST(FormEditing, AlignsAndEqualisesWithoutTouchingTheOtherAxis)
{
    using enum Alignment;
    const QRect a(100, 400, 500, 60), b(300, 200, 800, 90);
    const std::tuple<Alignment, QRect, QRect> cases[] = {
        {Left, a, {100, 200, 800, 90}},    {Right, {600, 400, 500, 60}, b},
        {Top, {100, 200, 500, 60}, b},     {Bottom, a, {300, 370, 800, 90}},
        {Widest, {100, 400, 800, 60}, b},  {Narrowest, a, {300, 200, 500, 90}},
        {Tallest, {100, 400, 500, 90}, b}, {Shortest, a, {300, 200, 800, 60}}};
    for (const auto& [alignment, first, second] : cases) {
        FormBand band{.objects = {itemAt(a), itemAt(b)}};
        Aligne(band, {0, 1}, alignment, Page);
        EXPECT_THAT(rectsOf(band.objects), ElementsAre(first, second)) << int(alignment);
    }
}

TEST(FormEditing, NothingLeavesItsBandNorGetsANegativeSize)
{
    FormBand band{.objects = {itemAt({100, 50, 90, 90}), itemAt({400, 300, 90, 90})}};
    InsereEspace(band, Qt::Vertical, 200, -1000, Page);
    EXPECT_THAT(rectsOf(band.objects), ElementsAre(QRect(100, 50, 90, 90), QRect(400, 0, 90, 90)));
    setBounds(band, {0, 1}, {-500, 10, 1, 1}, Page);
    EXPECT_THAT(rectsOf(band.objects), ElementsAre(QRect(0, 60, 90, 90), QRect(300, 10, 90, 90)));

    TObjetItem column = itemAt({0, 0, 0, 300}, FormKind::Column);
    column.cells.assign(2, newColumnCell(column, FormKind::Frame));
    setCellWidth(column, 0, 600);
    place(column, {0, 0, 1000, 450}, Page);
    EXPECT_THAT(rectsOf(column.cells), ElementsAre(QRect(0, 0, 600, 450), QRect(600, 0, 400, 450)));
    place(column, {0, 0, 100, 450}, Page);
    setCellWidth(column, 0, -40);
    EXPECT_EQ(column.object.width, 2 * TwipsPerPixel);

    EXPECT_EQ(itemAt({900, 30, 20, 20}, FormKind::PageBreak).rect(), QRect(0, 30, 11906, 150));
    EXPECT_EQ(snapped(170, 0), 170);
    EXPECT_EQ(FormateCentiemes(5, 6), "  0.05");
}

TEST(FormEditing, MovesRowsAsOneBlock)
{
    const std::tuple<ObjectRanks, int, QByteArray, ObjectRanks> cases[] = {
        {{2, 4}, 0, "24013", {0, 1}},
        {{0, 2}, 3, "13024", {2, 3}},
        {{1}, 99, "02341", {4}},
        {{0}, -1, "01234", {0}},
        {{0, 4}, 3, "12304", {3, 4}}};
    for (const auto& [ranks, target, order, moved] : cases) {
        std::vector<TObjetItem> rows(5);
        for (char digit = '0'; TObjetItem & row : rows)
            row.object.text += digit++;
        EXPECT_EQ(moveRows(rows, ranks, target), moved);
        QByteArray texts;
        for (const TObjetItem& row : rows)
            texts += row.object.text;
        EXPECT_EQ(texts, order);
    }
}

// The statements of one object, 1 inch by a half at 1 inch from the corner.
QString statementsOf(FormKind kind, const std::function<void(FormObject&)>& change)
{
    Form form = newForm();
    form.bands = {{.objects = {itemAt({1440, 1440, 1440, 720}, kind)}}};
    change(form.bands[0].objects[0].object);
    const QString code = ExporteCpp(form, {"F", {}, [](const FormObject&) {
                                               return FormFontMetrics{144, 288, 72};
                                           }});
    const QStringList lines = code.split("\r\n");
    EXPECT_EQ(lines.mid(1, 2).join(""), "Void F(){");
    return lines.mid(6, lines.size() - 14).join('\n');
}

TEST(DrawingCode, WritesEachKindOfObject)
{
    using enum FormKind;
    const QString box = "PPoint(2540,2540),Dimension(2540,1270)";
    const auto text = [](const char* text) { return [=](FormObject& o) { o.text = text; }; };
    const std::tuple<FormKind, std::function<void(FormObject&)>, QString> cases[] = {
        {Frame, text(""), "AddRectL(" + box + ");"},
        {Frame, [](FormObject& o) { o.background = 9; }, "AddFontRect(" + box + ",2);"},
        {Text, [](FormObject& o) { o.background = 9; }, "AddRectNoBorder(" + box + ",2);"},
        {Frame,
         [](FormObject& o) {
             o.sides = {false, true, false, false};
         },
         "AddLinesL(PPoint(5080,2540),Dimension(0,1270));"},
        {Line, [](FormObject& o) { o.thickness = o.height = 240; },
         "AddLinesGB(PPoint(2540,2540),Dimension(2540,0));"},
        {RoundedFrame, [](FormObject& o) { o.cornerWidth = o.cornerHeight = 144; },
         "AddRoundRectL(" + box + ",Dimension(254,254));"},
        {RoundedFrame, [](FormObject& o) { o.cornerWidth = o.width, o.cornerHeight = o.height; },
         "AddBrushEllipse(PRect(" + box + "),1);"},
        {Picture, text("ACC_INx"), "BR_INV(2540,2540,2540,1270);"},
        {Picture, text("S3_Eur();"), "S3_Euro(2540,2540,2540,1270,GRCENTER|GRMIDDLE);"},
        {Picture, text("BITMAP12"),
         "pCerfa->AddDIBitmap (" + box + ",12);\nAddRectL(" + box + ");"},
        {Text, text(R"(a "b" \)"), R"(S3A(2540,2540,2540,1270,"a \"b\" \\",GRLEFT|GRBOTTOM);)"},
        {Text, [](FormObject& o) { o.text = "x", o.font.face = "Verdana"; }, ""},
        {Text,
         [](FormObject& o) {
             o.text = "un deux-trois six";
             o.textFlags = form_text::Wrapped | form_text::Centre;
             o.font.underline = true;
             setPointSize(o, 14);
         },
         "S4A(2540,2540,2540,635,\"un deux-\",GRCENTER|GRBOTTOM);\n"
         "AddLinesL(PPoint(2540,3175),Dimension(2540,0));\n"
         "S4A(2540,3048,2540,635,\"trois six\",GRCENTER|GRBOTTOM);\n"
         "AddLinesL(PPoint(2540,3683),Dimension(2540,0));"}};
    for (const auto& [kind, change, expected] : cases)
        EXPECT_EQ(statementsOf(kind, change), expected);
}

} // namespace
} // namespace ravo::test
