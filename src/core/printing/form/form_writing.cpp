#include "core/printing/form/form_writing.h"

#include "core/printing/output/printers.h"
#include "core/printing/output/spool_file.h"

namespace ravo {

namespace {

using D = MaskDescriptor;

constexpr QByteArrayView EndMark = "@X\r\n";

template <typename Item, typename Visit>
void withCells(Item& item, Visit visit)
{
    visit(item);
    for (auto& cell : item.cells)
        visit(cell);
}

// The lines of the fonts that these objects add to the table.
QByteArray addFonts(FormFonts& fonts, const std::vector<TObjetItem>& items)
{
    QByteArray lines;
    for (const TObjetItem& item : items) {
        withCells(item, [&](const TObjetItem& each) {
            if (const int known = fonts.count(); fonts.NumeroPolice(each.object.font) > known)
                lines.append(fontLine(each.object.font)).append(LineEnd).append(EndMark);
        });
    }
    return lines;
}

QByteArray addFonts(FormFonts& fonts, const Form& form)
{
    QByteArray lines;
    for (const PrintedBand& printed : printedBands(form))
        lines += addFonts(fonts, printed.band->objects);
    return lines;
}

QByteArray objectLines(FormFonts& fonts, const std::vector<TObjetItem>& items)
{
    QByteArray lines;
    for (const TObjetItem& item : items) {
        withCells(item, [&](const TObjetItem& each) {
            FormObject object = each.object;
            object.fontNumber = fonts.NumeroPolice(object.font);
            if (each.hasData())
                lines.append('@').append(each.data.raw());
            lines.append(maskLinesOf(object)).append(EndMark);
        });
    }
    return lines;
}

QByteArray descriptorLine(const MaskDescriptor& descriptor, const QByteArray& record = {})
{
    return QByteArray("@").append(descriptor.raw()).append(record).append(LineEnd);
}

MaskDescriptor control(std::string_view code, MaskKind kind, MaskStep step)
{
    return D::control(kind, step, 0)
        .setCode(code)
        .set(D::HasHeight, true)
        .set(D::RepeatsHeading, kind == MaskKind::Level);
}

QByteArray markerLine(std::string_view code, MaskKind kind, MaskStep step,
                      const QByteArray& record = {})
{
    return descriptorLine(control(code, kind, step).set(D::Lines, 1), record).append(EndMark);
}

MaskDescriptor controlOf(const FormBand& band)
{
    D line = control("DD", MaskKind::Level, MaskStep::Begin);
    if (band.kind == BandKind::Block)
        line = control("AB", MaskKind::Blocks, MaskStep::Item)
                   .set(D::Number, band.block)
                   .set(D::RepeatKey, band.join);
    else if (band.kind == BandKind::Join)
        line = control("AJ", MaskKind::Repeat, MaskStep::Item).set(D::Number, band.join);
    line.setInt32(D::Height, band.height);
    if (band.flags & FormBand::Fixed)
        line.addFlag(mask_flag::AbsolutePosition).setInt32(D::Position, band.position);
    if (band.flags & FormBand::Buffered)
        line.addFlag(mask_flag::Buffered);
    return line;
}

} // namespace

int FormFonts::NumeroPolice(const FormFont& font)
{
    const int rank = int(std::ranges::find(fonts_, font) - fonts_.begin());
    if (rank == count())
        fonts_.push_back(font);
    return rank + 1;
}

FormFont FormFonts::PoliceDuNumero(int numero) const
{
    return numero >= 1 && numero <= count() ? fonts_[numero - 1]
                                            : FormFont::decode(QByteArray(FormFont::Size, 0));
}

QByteArray formFile(const Form& form)
{
    using enum MaskStep;
    FormFonts fonts;
    const QByteArray fontTable = addFonts(fonts, form);
    int place = 0;
    const auto bandsOf = [&](BandKind kind) {
        constexpr int TitleStrip = 16;
        QByteArray lines;
        for (const FormBand& band : form.bands) {
            if (band.kind != kind)
                continue;
            if (kind != BandKind::End)
                lines += descriptorLine(controlOf(band), band.record(place)).append(EndMark);
            lines += objectLines(fonts, band.objects);
            place += band.height / TwipsPerPixel + TitleStrip;
        }
        return lines;
    };
    FormPage page = form.page;
    page.version = CurrentFormVersion;

    QByteArray file = bandsOf(BandKind::Header);
    file.insert(page.fontsFirst ? 0 : file.size(), fontTable);
    file += markerLine("DB", MaskKind::Blocks, Begin);
    file += bandsOf(BandKind::Block);
    file += markerLine("FB", MaskKind::Blocks, End);
    file += markerLine("DJ", MaskKind::Repeat, Begin);
    file += bandsOf(BandKind::Join);
    file += markerLine("FJ", MaskKind::Repeat, End);
    file += descriptorLine(D::system(mask_code::FormEnd, 1));
    file += markerLine("FD", MaskKind::Level, End, page.encode());
    return file + bandsOf(BandKind::End);
}

QByteArray clipboardBytes(const std::vector<TObjetItem>& items)
{
    FormFonts fonts;
    const QByteArray fontTable = addFonts(fonts, items);
    return fontTable + objectLines(fonts, items);
}

QByteArray formSpool(const Form& form)
{
    constexpr int PagesAndOne = 2;
    QByteArray spool = EnteteSpool{PagesAndOne, destination_code::Graphic, CompactModel}.encode();
    if (form.page.orientation == Orientation::Paysage)
        spool.append(LandscapeCommand).append(LineEnd);
    FormFonts fonts;
    const auto write = [&](FormObject object, int top) {
        const int known = fonts.count();
        object.fontNumber = fonts.NumeroPolice(object.font);
        if (object.fontNumber > known)
            spool.append(fontLine(object.font)).append(LineEnd);
        if (object.kind == FormKind::Variable)
            object.text = variableLabel(object, form.page);
        object.y += top;
        spool.append(compactFormObject(object.head(), object.text, object.tail())).append(LineEnd);
    };
    for (const PrintedBand& printed : printedBands(form)) {
        for (const TObjetItem& item : printed.band->objects)
            withCells(item, [&](const TObjetItem& each) { write(each.object, printed.top); });
    }
    return spool.append(SpoolPageEnd);
}

QByteArray variableLabel(const FormObject& variable, const FormPage& page)
{
    return page.shows(FormPage::Labels) ? '$' + variable.text : QByteArray();
}

QByteArray FormMaskWriter::EcritPreambule(const Form& form)
{
    return addFonts(fonts_, form);
}

FormMaskWriter::Description FormMaskWriter::EcritDescription(const Form& form, int top)
{
    Description description;
    int height = 0;
    const auto number = [&](TObjetItem& item) {
        item.object.y += top + height;
        if (!item.hasData())
            return;
        description.fields.push_back({++lastField_, item});
        item.setFieldNumber(lastField_);
    };
    for (const PrintedBand& printed : printedBands(form)) {
        FormBand band = *printed.band;
        if (band.kind != BandKind::Block && band.kind != BandKind::End)
            continue;
        std::vector<TObjetItem> objects = std::exchange(band.objects, {});
        for (TObjetItem& item : objects)
            withCells(item, number);
        description.bytes += objectLines(fonts_, objects);
        if (height == 0)
            description.band = band;
        height += band.height;
    }
    description.band.height = height;
    return description;
}

} // namespace ravo
