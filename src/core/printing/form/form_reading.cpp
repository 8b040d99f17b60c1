#include "core/printing/form/form_reading.h"

#include "core/platform/paths.h"
#include "core/printing/form/form_writing.h"
#include "core/printing/mask/binary.h"
#include "core/printing/mask/mask_reader.h"

#include <QFile>

namespace ravo {

namespace {

using D = MaskDescriptor;
using enum FormReading::Status;

constexpr QByteArrayView FileEnd = "\r\n@X\r\n";

bool isLength(int twips)
{
    return twips >= -LongestFormLength && twips <= LongestFormLength;
}

bool isDistance(int twips)
{
    return twips >= 0 && twips <= LongestFormLength;
}

bool isSound(const FormObject& object)
{
    return object.text.size() <= FormObject::TextLimit &&
           object.name.size() <= FormObject::NameLimit &&
           object.auxiliary.size() <= FormObject::AuxiliaryLimit &&
           std::ranges::all_of(std::array{object.x, object.y, object.width, object.height,
                                          object.indentX, object.indentY, object.cornerWidth,
                                          object.cornerHeight},
                               isLength);
}

// It comes last, and its version says how the objects before it are stored.
std::optional<FormPage> pageOf(const QByteArray& bytes)
{
    const qsizetype start = bytes.size() - FileEnd.size() - MaskReader::RecordLineSize;
    if (start < 0 || bytes[start] != '@' || !bytes.endsWith(FileEnd))
        return std::nullopt;
    const auto line = D::from(bytes.mid(start + 1));
    const FormPage page = FormPage::decode(bytes.mid(start + MaskReader::DescriptorEnd));
    const bool sound = line.kind() == MaskKind::Level && line.step() == MaskStep::End &&
                       FORM_TailleObjet(2, page.version) != 0 && isDistance(page.gridX) &&
                       isDistance(page.gridY) && std::ranges::all_of(page.margins, isLength);
    return sound ? std::optional(page) : std::nullopt;
}

std::optional<FormObject> compactObjectOf(const MaskLine& line)
{
    const QByteArray record =
        line.text + char(line.objectText.size()) + line.objectText + line.objectTail;
    const std::optional<FormObject> object = FormObject::decode(record);
    const int stored = numberAt<qint32>(record, FormObject::BodySizeOffset);
    const bool exact = object && FORM_TailleTexte(*object) == stored &&
                       record.size() == FormObject::HeadSize + stored;
    return exact ? object : std::nullopt;
}

std::optional<BandKind> bandOpenedBy(const MaskDescriptor& line)
{
    if (line.kind() == MaskKind::Level && line.step() == MaskStep::Begin)
        return BandKind::Header;
    if (line.step() != MaskStep::Item || line.kind() == MaskKind::Level)
        return std::nullopt;
    return line.kind() == MaskKind::Blocks ? BandKind::Block : BandKind::Join;
}

class FormReader {
public:
    FormReader(const QByteArray& bytes, Form start)
        : form_(std::move(start)), old_(FORM_ClasseVersion(form_.page.version) == 1),
          lines_(bytes, !old_)
    {
    }

    FormReading read()
    {
        while (!lines_.atEnd()) {
            if (const FormReading::Status status = readLine(); status != Done)
                return {status};
        }
        if (!old_)
            ResoutPolices();
        form_.page.version = CurrentFormVersion;
        return {Done, std::move(form_)};
    }

private:
    FormReading::Status readLine()
    {
        if (const auto line = old_ ? lines_.nextOldObject(form_.page.version) : std::nullopt)
            return addObject(*line, FORM_ConvertitTexte(line->text));
        const std::optional<MaskLine> line = lines_.next();
        if (!line)
            return Unreadable;
        if (line->carriesObject())
            return addObject(*line, compactObjectOf(*line));
        if (line->type == MaskLine::Descriptor)
            return readControl(*line);
        if (line->type == MaskLine::End || line->text.isEmpty())
            return Done;
        const FormFont font = FormFont::decode(line->text.mid(2));
        if (line->text.size() != 2 + FormFont::Size ||
            !line->text.startsWith(fontLine(font).left(2)))
            return Unreadable;
        fonts_.NumeroPolice(font);
        return Done;
    }

    FormReading::Status readControl(const MaskLine& line)
    {
        const D& control = line.descriptor;
        if (control.kind() == MaskKind::System && control.code() == mask_code::FormEnd)
            return line.text.isEmpty() ? Done : Unreadable;
        const bool section = control.kind() == MaskKind::Level ||
                             control.kind() == MaskKind::Blocks ||
                             control.kind() == MaskKind::Repeat;
        if (!section || control[D::Level] != 0)
            return CompiledMask;
        const std::optional<BandKind> kind = bandOpenedBy(control);
        if (!kind)
            return line.text.isEmpty() || control.kind() == MaskKind::Level ? Done : Unreadable;

        const std::optional<FormBand> band = FormBand::fromRecord(line.text);
        if (line.text.isEmpty() || (band && band->kind != *kind))
            return CompiledMask;
        if (!band || !isDistance(band->height) || !isLength(band->position) ||
            (kind == BandKind::Header && form_.hasHeader()))
            return Unreadable;
        form_.bands.push_back(*band);
        return Done;
    }

    FormReading::Status addObject(const MaskLine& line, const std::optional<FormObject>& object)
    {
        const std::optional<MaskLine> end = lines_.next();
        if (!object || !isSound(*object) || form_.bands.empty() || !end ||
            end->type != MaskLine::End)
            return Unreadable;
        TObjetItem item{*object, line.descriptor};
        if (item.hasData() != (line.type == MaskLine::Descriptor))
            return Unreadable;
        if (item.is(FormKind::PageBreak))
            item.data = pageBreakData();

        std::vector<TObjetItem>& objects = form_.bands.back().objects;
        if (object->marker != ColumnMarker)
            objects.push_back(std::move(item));
        else if (!objects.empty() && objects.back().is(FormKind::Column))
            objects.back().cells.push_back(std::move(item));
        else
            return Unreadable;
        return Done;
    }

    // The font table may follow the objects of the header band.
    void ResoutPolices()
    {
        const auto resolve = [this](FormObject& object) {
            object.font = fonts_.PoliceDuNumero(std::exchange(object.fontNumber, 0));
        };
        for (FormBand& band : form_.bands) {
            for (TObjetItem& item : band.objects) {
                resolve(item.object);
                for (TObjetItem& cell : item.cells)
                    resolve(cell.object);
            }
        }
    }

    Form form_;
    bool old_;
    MaskReader lines_;
    FormFonts fonts_;
};

} // namespace

FormReading readForm(const QByteArray& bytes)
{
    if (const std::optional<FormPage> page = pageOf(bytes))
        return FormReader(bytes, {*page}).read();
    // A compiled mask goes on after its page line, with the names of its values.
    return {Mask::read(bytes, true).fieldNames.isEmpty() ? Unreadable : CompiledMask};
}

FormReading readFormFile(const QString& name)
{
    QFile file(productPath(name));
    return file.open(QIODevice::ReadOnly) ? readForm(file.readAll()) : FormReading();
}

std::vector<TObjetItem> readClipboard(const QByteArray& bytes)
{
    const FormReading reading = FormReader(bytes, {FormPage(), {FormBand()}}).read();
    return reading ? reading.form.bands.front().objects : std::vector<TObjetItem>();
}

} // namespace ravo
