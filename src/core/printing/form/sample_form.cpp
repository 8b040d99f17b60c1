#include "core/printing/form/sample_form.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/form/editing.h"
#include "core/printing/form/form_writing.h"
#include "core/runtime/files.h"

#include <QDir>

namespace ravo {

namespace {

using D = MaskDescriptor;
using namespace form_text;

const QString LogoName = "Newetats/EXEMPLE.PNG";
constexpr FormColour Navy = 4, Sky = 9, Grey = 12;
constexpr int EmployeeFile = 5, NumberField = 1, NameField = 3, FirstNameField = 4;
constexpr int Bold = 700;

// The rectangle is in millimetres.
TObjetItem drawn(FormKind kind, QRect rect, QStringView text = {}, int points = 10)
{
    const auto twips = [](int millimetres) { return twipsOfTenths(10 * millimetres); };
    TObjetItem item = newFormObject(kind, {}, {});
    place(item, {twips(rect.x()), twips(rect.y()), twips(rect.width()), twips(rect.height())}, {});
    item.object.text = toCp1252(text);
    item.object.vertical = kind == FormKind::Line ? Bottom : Middle;
    setPointSize(item.object, points);
    return item;
}

void bindToEmployee(TObjetItem& variable, int field)
{
    variable.data.set(D::File, EmployeeFile).set(D::Field, field);
}

FormBand letterhead()
{
    TObjetItem logo = drawn(FormKind::Picture, {15, 12, 20, 20}, LogoName);
    logo.object.border = FormBorder::None;

    TObjetItem title = drawn(FormKind::Text, {40, 12, 100, 12}, u"Badges du personnel", 22);
    title.object.font.weight = Bold;

    TObjetItem hint = drawn(FormKind::Text, {40, 24, 100, 8}, u"À découper, puis à faire signer");
    hint.object.font.italic = true;

    TObjetItem stamp = drawn(FormKind::RoundedFrame, {150, 14, 45, 16}, u"Modèle", 12);
    stamp.object.textFlags = form_text::Centre | SingleLine;
    stamp.object.font.weight = Bold;
    stamp.object.background = Sky;
    stamp.object.cornerWidth = stamp.object.cornerHeight = twipsOfTenths(60);
    stamp.object.thickness = twipsOfTenths(10);

    TObjetItem rule = drawn(FormKind::Line, {15, 36, 180, 0});
    rule.object.colour = Navy;
    return {.kind = BandKind::Header,
            .title = toCp1252(u"Papier à lettres"),
            .height = twipsOfTenths(400),
            .objects = {logo, title, hint, stamp, rule}};
}

TObjetItem nameRow()
{
    TObjetItem row = drawn(FormKind::Column, {20, 12, 0, 9}, {}, 12);
    row.object.border = FormBorder::Normal;
    row.object.sides.fill(true);
    row.object.indentX = twipsOfTenths(20);
    const auto add = [&](FormKind kind, QStringView text, int tenths) -> TObjetItem& {
        TObjetItem& cell = row.cells.emplace_back(newColumnCell(row, kind));
        cell.object.text = toCp1252(text);
        cell.object.width = twipsOfTenths(tenths);
        return cell;
    };
    add(FormKind::Frame, u"Salarié", 200).object.background = Sky;
    bindToEmployee(add(FormKind::Variable, u"Nom", 550), NameField);
    bindToEmployee(add(FormKind::Variable, u"Prénom", 450), FirstNameField);
    RecalculePositions(row);
    return row;
}

FormBand badge()
{
    TObjetItem card = drawn(FormKind::Frame, {15, 4, 180, 32}, u" Badge ");
    card.object.textFlags = Left | OnFrame;
    card.object.indentX = twipsOfTenths(50);
    card.object.vertical = Top;
    card.object.thickness = twipsOfTenths(15);

    TObjetItem number = drawn(FormKind::Variable, {40, 24, 40, 6}, u"Matricule");
    bindToEmployee(number, NumberField);

    TObjetItem slash = drawn(FormKind::Line, {150, 12, 38, 14});
    slash.object.vertical = Top;
    slash.object.thickness = 2 * TwipsPerPixel;
    slash.object.colour = Grey;
    return {.kind = BandKind::Block,
            .title = toCp1252(u"Un badge par salarié"),
            .height = twipsOfTenths(390),
            .objects = {card, nameRow(), drawn(FormKind::Text, {20, 24, 20, 6}, u"Numéro :"),
                        number, drawn(FormKind::Text, {150, 27, 38, 6}, u"Visa \"RH\""), slash}};
}

FormBand footer()
{
    constexpr int Height = 200;
    TObjetItem notice = drawn(FormKind::Text, {15, 2, 180, 6}, u"Document interne", 8);
    notice.object.textFlags = form_text::Centre | SingleLine;
    return {.kind = BandKind::Join,
            .title = "Pied de page",
            .flags = FormBand::Fixed,
            .position = sheetHeight(Orientation::Portrait) - twipsOfTenths(Height),
            .height = twipsOfTenths(Height),
            .objects = {notice, drawn(FormKind::PageBreak, {0, 12, 0, 0})}};
}

bool exists(const QString& name)
{
    return QFile::exists(productPath(name));
}

} // namespace

Form sampleForm()
{
    Form form = newForm();
    form.page.orientation = Orientation::Portrait;
    form.page.margins = {150, 150, 100, 100};
    form.bands = {letterhead(), badge(), footer()};
    return form;
}

bool installSampleForm()
{
    return QDir().mkpath(productPath("Newetats")) &&
           (exists(LogoName) || VARINST_CopieFichier(dataFolder() + "forms/logo.png", LogoName)) &&
           (exists(SampleFormName) || replaceFile(SampleFormName, formFile(sampleForm())));
}

bool installBaseForms()
{
    return QDir().mkpath(productPath("GA")) &&
           std::ranges::all_of(std::array{BaseFormName, BasePayslipName}, [](const QString& name) {
               return exists(name) || replaceFile(name, formFile(baseForm()));
           });
}

} // namespace ravo
