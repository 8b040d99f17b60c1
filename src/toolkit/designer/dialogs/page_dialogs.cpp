#include "toolkit/designer/dialogs/page_dialogs.h"

#include "core/platform/code_pages.h"
#include "core/printing/form/editing.h"
#include "core/runtime/choice_tables.h"
#include "toolkit/designer/dialogs/designer_dialog.h"
#include "toolkit/designer/form_output.h"

namespace ravo {

namespace {

class TDialParam1 : public DesignerDialog {
public:
    explicit TDialParam1(const FormPage& page) : page_(page)
    {
        constexpr int PrinterMargins = 223;
        bind("orientation", page_.orientation);
        for (int side = 0; side < 4; ++side)
            bindNumber(SideNames[side], page_.margins[side], 0, WidestFormMargin);
        bindLength("gridX", gridX_, WidestFormMargin);
        bindLength("gridY", gridY_, WidestFormMargin);
        for (int bit = 0; const char* name : {"margins", "labels", "grid", "outlines", "numbers"}) {
            shown_[bit] = page.display >> bit & 1;
            bind(name, shown_[bit++]);
        }
        bind("fontsFirst", page_.fontsFirst);
        onButton(PrinterMargins, [this] {
            page_.margins = askPrinterMargins(page_.orientation).value_or(page_.margins);
        });
    }

    FormPage typed() const
    {
        FormPage page = page_;
        page.gridX = gridX_.twips();
        page.gridY = gridY_.twips();
        for (int bit = 0; const bool shown : shown_)
            ValueRef(page.display).setBit(bit++, shown);
        return page;
    }

private:
    FormPage page_;
    TypedLength gridX_ = page_.gridX, gridY_ = page_.gridY;
    std::array<bool, 5> shown_{}; // by bit of FormPage::Display
};

} // namespace

void MiseEnPageFormulaire(Form& form)
{
    const auto dialog = std::make_shared<TDialParam1>(form.page);
    if (!runDialog(designer_screen::Page, dialog))
        return;
    form.page = dialog->typed();
    for (FormBand& band : form.bands) {
        for (TObjetItem& item : band.objects) {
            if (item.is(FormKind::PageBreak))
                place(item, item.rect(), form.page);
        }
    }
}

bool editBand(FormBand& band)
{
    constexpr int PositionOffered = 1;
    auto title = typedText<FormBand::TitleLimit>(band.title);
    TypedLength height = band.height, position = band.position;
    bool fixed = band.flags & FormBand::Fixed;
    const auto dialog = std::make_shared<DesignerDialog>();
    dialog->bind("title", title);
    dialog->bindLength("height", height);
    dialog->bind("fixed", fixed);
    dialog->bindLength("position", position);
    dialog->enabledIf(PositionOffered, [&] { return fixed; });
    dialog->onValidate(fixed, [](FieldCall&) { return Answer::YesRedisplay; });
    if (!runDialog(designer_screen::Band, dialog))
        return false;
    band.title = storedText(title);
    band.height = height.twips();
    band.position = position.twips();
    band.flags = (band.flags & ~FormBand::Fixed) | (fixed ? FormBand::Fixed : 0);
    return true;
}

std::optional<SpaceRequest> askSpace(const FormBand& band, Qt::Orientation axis, bool removing)
{
    constexpr int TitleTable = 7404, HeightFamily = 10, WidthFamily = 11;
    const bool across = axis == Qt::Horizontal;
    QString title = fromCp1252(band.title);
    bool after = false;
    TypedLength amount;
    const auto dialog = std::make_shared<DesignerDialog>();
    dialog->title = LibelleCodeTable(TitleTable, 1 + across + 2 * removing).trimmed();
    dialog->bind("band", title);
    dialog->bind("after", after);
    dialog->bindLength("amount", amount);
    if (!runDialog(designer_screen::Space, dialog, {0, 1, across ? WidthFamily : HeightFamily}))
        return std::nullopt;
    return SpaceRequest{after, amount.twips()};
}

std::optional<RepetitionRequest> askRepetition()
{
    constexpr int MostCopies = 200;
    bool across = false;
    TypedLength spacing;
    int count = 1;
    const auto dialog = std::make_shared<DesignerDialog>();
    dialog->bind("across", across);
    dialog->bindLength("spacing", spacing);
    dialog->bindNumber("count", count, 1, MostCopies);
    if (!runDialog(designer_screen::Repetition, dialog))
        return std::nullopt;
    return RepetitionRequest{across ? Qt::Horizontal : Qt::Vertical, spacing.twips(), count};
}

} // namespace ravo
