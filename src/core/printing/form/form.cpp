#include "core/printing/form/form.h"

#include "core/forms/user_settings.h"
#include "core/printing/form/editing.h"
#include "core/printing/mask/binary.h"

namespace ravo {

namespace {

using D = MaskDescriptor;

constexpr double TwipsPerTenth = TwipsPerMillimetre / 10;

namespace band_at {
constexpr int Kind = 0, Title = 1, Flags = 47, PositionField = 48, Place = 52, NextPlace = 56;
constexpr int Height = 60, Block = 64, Join = 66;
} // namespace band_at

bool isBoxed(FormKind kind)
{
    return kind == FormKind::Frame || kind == FormKind::Picture || kind == FormKind::HiddenText ||
           kind == FormKind::RoundedFrame;
}

QSize firstSizeInPixels(FormKind kind)
{
    return isBoxed(kind)              ? QSize(96, 48)
           : kind == FormKind::Column ? QSize(180, 60)
                                      : QSize(48, 16);
}

MaskDescriptor newVariableData()
{
    constexpr int UsualLength = 30;
    return D().setCode("01").set(D::Kind, PrintedType::Text).set(D::Width, UsualLength);
}

} // namespace

int twipsOfTenths(int tenths)
{
    return qRound(tenths * TwipsPerTenth);
}

int tenthsOfTwips(int twips)
{
    return qRound(twips / TwipsPerTenth);
}

QString FormateCentiemes(int valeur, int largeur)
{
    return QString("%1").arg(valeur / 100.0, largeur, 'f', 2);
}

QByteArray FormBand::record(int place) const
{
    using namespace band_at;
    const QByteArray stored = title.left(TitleLimit);
    QByteArray bytes =
        (QByteArray(1, char(kind)) + char(stored.size()) + stored).leftJustified(RecordSize, 0);
    bytes[Flags] = char(flags);
    setNumberAt<qint32>(bytes, PositionField, position);
    setNumberAt<qint32>(bytes, Place, place);
    setNumberAt<qint32>(bytes, NextPlace, place + 1);
    setNumberAt<qint32>(bytes, Height, height);
    setNumberAt<quint16>(bytes, Block, block);
    setNumberAt<quint16>(bytes, Join, join);
    return bytes;
}

std::optional<FormBand> FormBand::fromRecord(QByteArrayView record)
{
    using namespace band_at;
    const int titleLength = numberAt<quint8>(record, Title);
    if (record.size() != RecordSize || titleLength > TitleLimit)
        return std::nullopt;
    return FormBand{.kind = BandKind(record[Kind]),
                    .title = record.sliced(Title + 1, titleLength).toByteArray(),
                    .flags = numberAt<quint8>(record, Flags),
                    .position = numberAt<qint32>(record, PositionField),
                    .height = numberAt<qint32>(record, Height),
                    .block = numberAt<quint16>(record, Block),
                    .join = numberAt<quint16>(record, Join)};
}

bool Form::hasHeader() const
{
    return std::ranges::count(bands, BandKind::Header, &FormBand::kind) > 0;
}

Form newForm()
{
    constexpr int MarginPixels = 20, GridTenths = 20;
    FormPage page;
    page.margins.fill(tenthsOfTwips(MarginPixels * TwipsPerPixel));
    page.gridX = page.gridY = twipsOfTenths(GridTenths);
    page.display = FormPage::Margins | FormPage::Labels | FormPage::Grid | FormPage::Outlines |
                   FormPage::Numbers;
    page.fontsFirst = true;
    return {page};
}

Form baseForm()
{
    Form form = newForm();
    form.page.orientation = Orientation::Portrait;
    form.bands = {{.kind = BandKind::Block,
                   .title = "Page",
                   .height = sheetHeight(Orientation::Portrait) - TwipsPerPixel}};
    return form;
}

TObjetItem newFormObject(FormKind kind, QPoint at, const FormPage& page)
{
    constexpr int UsualPoints = 8;
    TObjetItem item;
    FormObject& object = item.object;
    object.kind = kind;
    object.textFlags = form_text::Left | form_text::SingleLine;
    const bool western = interfaceSettings().AlphabetOccidental;
    object.font.face = western ? "Arial Narrow" : "Arial";
    object.font.characterSet = western ? FormFont::DefaultSet : FormFont::ArabicSet;
    setPointSize(object, UsualPoints);
    if (isBoxed(kind)) {
        object.border = FormBorder::Normal;
        object.sides.fill(true);
    }
    if (kind == FormKind::Line)
        object.thickness = TwipsPerPixel;
    if (item.hasData())
        item.data = kind == FormKind::PageBreak ? pageBreakData() : newVariableData();
    place(item, {at, firstSizeInPixels(kind) * TwipsPerPixel}, page);
    return item;
}

TObjetItem newColumnCell(const TObjetItem& column, FormKind kind)
{
    constexpr int WidthInPixels = 250;
    TObjetItem cell{column.object};
    cell.object.marker = ColumnMarker;
    cell.object.kind = kind;
    cell.object.width = WidthInPixels * TwipsPerPixel;
    if (cell.hasData())
        cell.data = newVariableData();
    return cell;
}

MaskDescriptor pageBreakData()
{
    return D::system(mask_code::FormEnd);
}

void setPointSize(FormObject& object, int points)
{
    object.size = points * 10;
    object.font.height = -qRound(double(points) * TwipsPerPoint / TwipsPerPixel);
}

std::vector<TObjetItem*> variablesOf(TObjetItem& item)
{
    std::vector<TObjetItem*> variables;
    if (item.is(FormKind::Variable))
        variables.push_back(&item);
    for (TObjetItem& cell : item.cells) {
        if (cell.is(FormKind::Variable))
            variables.push_back(&cell);
    }
    return variables;
}

std::vector<TObjetItem*> variablesOf(Form& form)
{
    std::vector<TObjetItem*> variables;
    for (FormBand& band : form.bands) {
        for (TObjetItem& item : band.objects)
            std::ranges::copy(variablesOf(item), std::back_inserter(variables));
    }
    return variables;
}

std::vector<PrintedBand> printedBands(const Form& form)
{
    std::vector<PrintedBand> bands;
    for (const FormBand& band : form.bands)
        bands.push_back({&band, 0});
    std::ranges::stable_sort(bands, {}, [](const PrintedBand& each) { return each.band->kind; });
    int next = 0;
    for (auto& [band, top] : bands) {
        top = band->flags & FormBand::Fixed ? band->position : next;
        next = top + band->height;
    }
    return bands;
}

std::vector<FormSheet> printedSheets(const Form& form)
{
    std::vector<TObjetItem> items;
    std::vector<int> starts{0};
    int height = 0;
    for (const FormBand& band : form.bands) {
        if (band.kind != BandKind::Block && band.kind != BandKind::End)
            continue;
        for (TObjetItem item : band.objects) {
            item.object.y += height;
            if (item.is(FormKind::PageBreak))
                starts.push_back(item.object.y);
            else
                items.push_back(std::move(item));
        }
        height += band.height;
    }
    std::ranges::sort(starts);
    starts.erase(std::unique(starts.begin(), starts.end()), starts.end());

    std::vector<FormSheet> sheets(starts.size());
    for (TObjetItem& item : items) {
        const auto rank =
            std::ranges::upper_bound(starts, std::max(item.object.y, 0)) - starts.begin() - 1;
        item.object.y -= starts[rank];
        sheets[rank].height =
            std::max(sheets[rank].height, item.object.y + std::max(item.object.height, 0));
        auto& objects = sheets[rank].objects;
        const std::vector<TObjetItem> cells = std::exchange(item.cells, {});
        objects.push_back(std::move(item));
        objects.insert(objects.end(), cells.begin(), cells.end());
    }
    while (sheets.size() > 1 && sheets.back().objects.empty())
        sheets.pop_back();
    return sheets;
}

} // namespace ravo
