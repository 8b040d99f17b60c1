#include "core/printing/mask/mask.h"

#include "core/forms/format_files.h"
#include "core/platform/paths.h"
#include "core/printing/compiler/mask_compiler.h"
#include "core/printing/mask/form_object.h"
#include "core/printing/mask/mask_reader.h"
#include "core/printing/output/output_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/trace.h"

#include <QFile>
#include <QRegularExpression>

namespace ravo {

namespace {

using D = MaskDescriptor;

std::optional<FormPage> findPageRecord(const QByteArray& bytes)
{
    constexpr qsizetype LineSize = MaskReader::RecordLineSize;
    for (qsizetype end = bytes.lastIndexOf("\r\n"); end >= LineSize;
         end = bytes.lastIndexOf("\r\n", end - 1)) {
        const QByteArrayView line = QByteArrayView(bytes).sliced(end - LineSize, LineSize);
        const auto descriptor = D::from(line.sliced(1));
        if (line.front() == '@' && descriptor.kind() == MaskKind::Level &&
            descriptor.step() == MaskStep::End && descriptor[D::HasHeight] == 1)
            return FormPage::decode(line.last(FormPage::Size));
    }
    return std::nullopt;
}

void noteHeight(Mask& mask, const MaskDescriptor& item)
{
    if (item.step() != MaskStep::Item || !item[D::HasHeight])
        return;
    if (item.kind() == MaskKind::Blocks && item[D::Number] < MaskBlocks)
        mask.blocksWithHeight.set(item[D::Number]);
    else if (item.kind() == MaskKind::Repeat && RepeatWhen(item[D::When]) == RepeatWhen::Always)
        mask.repeatHeights[item[D::Number]] = item.int32(D::Height);
}

// I1 gives the columns to the inch and the left and right margins, in hundredths of the sheet; I2
// the same downwards; I3 the height and the width of the letters.
void noteGrid(Mask& mask, const MaskDescriptor& line)
{
    GridMetrics& grid = mask.grid ? *mask.grid : mask.grid.emplace(GridMetrics::fromSwitches());
    const int first = line[D::File];
    const auto margin = [](int hundredths, int whole) { return hundredths * whole / 100; };
    if (line.code() == "I1") {
        grid.columnsPerInch = first ? first : grid.columnsPerInch;
        grid.left = margin(line[D::Field], sheetWidth(mask.orientation));
        grid.right = margin(line.word(D::Handler), sheetWidth(mask.orientation));
    } else if (line.code() == "I2") {
        grid.linesPerInch = first ? first : grid.linesPerInch;
        grid.top = margin(line[D::Field], sheetHeight(mask.orientation));
        grid.bottom = margin(line.word(D::Handler), sheetHeight(mask.orientation));
    } else if (first && line[D::Field]) {
        grid.letterHeight = first;
        grid.letterWidth = line[D::Field];
    }
}

// A form drawn without a header band has no line to begin its level, and so to read its records.
void beginLevel(Mask& mask)
{
    const auto begins = [](const MaskLine& line) {
        return line.type == MaskLine::Descriptor && line.descriptor.kind() == MaskKind::Level &&
               line.descriptor.step() == MaskStep::Begin;
    };
    if (std::ranges::none_of(mask.lines, begins))
        mask.lines.insert(mask.lines.begin(),
                          {{MaskLine::Descriptor, D::control(MaskKind::Level, MaskStep::Begin, 0)},
                           {MaskLine::End}});
}

std::shared_ptr<const Mask> shippedMask(const QString& name, MaskForm form)
{
    static std::map<QString, std::map<MaskForm, std::shared_ptr<const Mask>>> compiled;
    const auto source = shippedMaskSources().find(name.toUpper());
    if (source == shippedMaskSources().end())
        return nullptr;
    if (!compiled.contains(source->first)) {
        for (const auto& [each, bytes] : compileMaskFile(source->second))
            compiled[source->first][each] =
                std::make_shared<Mask>(Mask::read(bytes, each == MaskForm::Page));
    }
    return compiled[source->first][form];
}

// A file of the installation prevails over the masks that come with the program.
std::shared_ptr<const Mask> findMask(const QString& fullName, DestinationType type,
                                     bool characterMode)
{
    const QString name = fullName.left(MaskNameLimit);
    if (type == DestinationType::XmlOnly)
        type = DestinationType::DataFile;
    const QStringList paths = descriptionPaths(
        {.nom = name, .genreSortie = int(type), .formulaireStandard = characterMode});
    for (const QString& path : paths) {
        QFile file(productPath(path));
        if (file.open(QIODevice::ReadOnly)) {
            DEBUGW_EcritTrace(QString(" OUVERTURE FICHIER ETATS : " + file.fileName()));
            return std::make_shared<Mask>(
                Mask::read(file.readAll(), path == maskFormPath(name, MaskForm::Page)));
        }
    }
    for (const MaskForm form : {MaskForm::Page, MaskForm::Text, MaskForm::Sheet}) {
        if (!paths.contains(maskFormPath(name, form)))
            continue;
        if (auto mask = shippedMask(name, form))
            return mask;
    }
    return nullptr;
}

} // namespace

Mask Mask::read(const QByteArray& bytes, bool graphic)
{
    Mask mask;
    mask.graphic = graphic;
    const std::optional<FormPage> page = findPageRecord(bytes);
    if (page) {
        mask.orientation = page->orientation;
        mask.modelNumber = FORM_ClasseVersion(page->version) == 2
                               ? CompactModel
                               : FORM_TailleObjet(0, page->version);
    }
    MaskReader reader(bytes, graphic && mask.modelNumber == CompactModel);
    while (std::optional<MaskLine> line = reader.next()) {
        if (line->descriptor.kind() == MaskKind::System &&
            line->descriptor.code() == mask_code::FieldName) {
            mask.fieldNames << QString::fromLatin1(line->text.trimmed());
            continue;
        }
        if (line->type == MaskLine::Descriptor)
            noteHeight(mask, line->descriptor);
        if (isGridSetting(line->descriptor) && line->descriptor[D::Level] == 0)
            noteGrid(mask, line->descriptor);
        mask.lines.push_back(std::move(*line));
    }
    if (graphic && page)
        beginLevel(mask);
    return mask;
}

bool Mask::isWhole() const
{
    std::map<std::pair<MaskKind, int>, int> open;
    for (const MaskLine& line : lines) {
        const MaskDescriptor& descriptor = line.descriptor;
        const MaskKind kind = descriptor.kind();
        if (kind != MaskKind::Level && kind != MaskKind::Blocks && kind != MaskKind::Repeat) {
            // The variable of a drawn form has a code, and its number in place of that rank.
            const bool named = descriptor[D::Field] == 0 && descriptor[D::Code] == 0;
            if (named && kind != MaskKind::System &&
                descriptor.word(D::NameRank) > fieldNames.size())
                return false;
            continue;
        }
        int& depth = open[{kind, descriptor[D::Level]}];
        depth += (descriptor.step() == MaskStep::Begin) - (descriptor.step() == MaskStep::End);
        if (depth < 0 || descriptor.step() > MaskStep::End || descriptor[D::Level] >= MaskLevels)
            return false;
    }
    return open.contains({MaskKind::Level, 0}) &&
           std::ranges::all_of(open, [](const auto& section) { return section.second == 0; });
}

bool isGridSetting(const MaskDescriptor& line)
{
    return line.kind() == MaskKind::System &&
           (line.code() == "I1" || line.code() == "I2" || line.code() == "I3");
}

std::shared_ptr<const Mask> openMask(const QString& name, DestinationType type, bool characterMode)
{
    std::shared_ptr<const Mask> mask = findMask(name, type, characterMode);
    if (mask && mask->isWhole())
        return mask;
    MERREUR(mask ? print_error::UnreadableMask : print_error::NoMask, name);
    return nullptr;
}

bool maskExists(const QString& name, DestinationType type, bool characterMode)
{
    return findMask(name, type, characterMode) != nullptr;
}

QString titreDuMasque(const QString& name)
{
    static const QRegularExpression title(R"x(^title "([^"{]+)")x",
                                          QRegularExpression::MultilineOption);
    const auto source = shippedMaskSources().find(name.toUpper());
    QFile file(source == shippedMaskSources().end() ? QString() : source->second);
    return file.open(QIODevice::ReadOnly)
               ? title.match(QString::fromUtf8(file.readAll())).captured(1)
               : QString();
}

} // namespace ravo
