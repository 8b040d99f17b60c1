#include "core/printing/output/spool_reader.h"

#include "core/platform/code_pages.h"
#include "core/printing/mask/binary.h"

#include <QBuffer>
#include <QFile>

namespace ravo {

namespace {

constexpr int LineLimit = 255;
constexpr int OldestModel = 180;
constexpr int LargestOldModel = 194;
constexpr int LargestObjectBody = 387;
// The control code of a printer's page-end sequence.
constexpr char PageEndCode = 7;

void giveFonts(SpoolPage& page, const std::vector<FormFont>& fonts)
{
    for (PageItem& item : page.items) {
        auto* object = std::get_if<FormObject>(&item);
        if (object && object->fontNumber >= 1 && object->fontNumber <= int(fonts.size()))
            object->font = fonts[object->fontNumber - 1];
    }
}

} // namespace

bool SpoolReader::open(const QString& path, bool oemByDefault)
{
    return start(std::make_unique<QFile>(path), oemByDefault);
}

bool SpoolReader::isWhole(const QByteArray& spool)
{
    auto bytes = std::make_unique<QBuffer>();
    bytes->setData(spool);
    SpoolReader reader;
    return spool.endsWith(SpoolPageEnd) && reader.start(std::move(bytes), false) &&
           reader.page(reader.pageCount()) && !reader.damaged_ && !reader.cutShort_ &&
           reader.file_->atEnd();
}

bool SpoolReader::start(std::unique_ptr<QIODevice> file, bool oemByDefault)
{
    file_ = std::move(file);
    if (!file_->open(QIODevice::ReadOnly) || file_->isSequential())
        return false;
    header_ = EnteteSpool::decode(file_->peek(EnteteSpool::Size)).value_or(EnteteSpool());
    pageCount_ = std::max(header_.pageCounter.value_or(0) - 1, 0);
    if (pageCount_ == 0)
        return false;
    oem_ = oemByDefault || header_.alwaysOem;
    readLine();
    index_ = {{file_->pos(), header_.modelNumber.value_or(OldestModel),
               std::make_shared<std::vector<FormFont>>()}};
    if (!readPage(1))
        return false;
    if (header_.pageCounter == EnteteSpool::HighestCounter)
        countPages();
    return true;
}

// `index_` also has the place where the page after the last would start.
void SpoolReader::countPages()
{
    while (index_.back().offset < file_->size() && readPage(int(index_.size())))
        continue;
    pageCount_ = int(index_.size()) - 1;
}

std::optional<SpoolPage> SpoolReader::page(int number)
{
    while (number <= pageCount_ && int(index_.size()) < number)
        readPage(int(index_.size()));
    return number >= 1 && number <= pageCount_ ? readPage(number) : std::nullopt;
}

std::optional<SpoolPage> SpoolReader::readPage(int number)
{
    PageStart state = index_[number - 1];
    if (!file_->seek(state.offset) || file_->atEnd()) {
        // A text mask may count pages that no form feed ends.
        cutShort_ |= state.modelNumber != 0;
        pageCount_ = number - 1;
        return std::nullopt;
    }

    SpoolPage page{{}, oem_};
    std::vector<FormFont> fonts;
    bool graphicSeen = false;
    bool ended = false;
    for (char first = 0; file_->peek(&first, 1) == 1;) {
        if (isGraphicMarker(first)) {
            graphicSeen = true;
            readGraphic(page, state, fonts);
            continue;
        }
        const QByteArray line = readLine();
        ended = first == '\f' || first == PageEndCode;
        if (ended)
            break;
        if (line == LandscapeCommand)
            landscape_ = true;
        else if (const std::optional<GridMetrics> grid = GridMetrics::fromCommand(line))
            state.grid = grid;
        else if (line.startsWith("#F"))
            page.items.emplace_back(readZone(line));
        else if (first != '#' && !(graphicSeen && line.isEmpty()))
            page.items.emplace_back(line);
    }

    cutShort_ |= !ended;
    page.grid = state.grid;
    if (!fonts.empty() && fonts != *state.fonts)
        state.fonts = std::make_shared<std::vector<FormFont>>(std::move(fonts));
    giveFonts(page, *state.fonts);
    state.offset = file_->pos();
    if (number == int(index_.size()))
        index_.push_back(std::move(state));
    return page;
}

void SpoolReader::readGraphic(SpoolPage& page, PageStart& state, std::vector<FormFont>& fonts)
{
    const char command = numberAt<char>(file_->peek(2), 1);
    if (command == ModelCommand) {
        state.modelNumber = numberAt<qint32>(file_->read(modelLine(0).size()), 2);
    } else if (command == FontCommand) {
        const FormFont font = FormFont::decode(file_->read(2 + FormFont::Size).mid(2));
        if (std::ranges::find(fonts, font) == fonts.end())
            fonts.push_back(font);
    } else if (std::optional<FormObject> object = readObject(state.modelNumber)) {
        page.items.emplace_back(std::move(*object));
    } else if (!file_->atEnd()) {
        damaged_ = true;
    }
    readLine();
}

std::optional<FormObject> SpoolReader::readObject(int modelNumber)
{
    if (modelNumber == CompactModel) {
        const QByteArray head = file_->read(FormObject::HeadSize);
        const int bodySize = numberAt<qint32>(head, FormObject::BodySizeOffset);
        if (bodySize < 0 || bodySize > LargestObjectBody)
            return std::nullopt;
        return FormObject::decode(head + file_->read(bodySize));
    }
    if (modelNumber < OldestModel || modelNumber > LargestOldModel ||
        file_->peek(modelNumber + LineEnd.size()).mid(modelNumber) != LineEnd)
        return std::nullopt;
    return FORM_ConvertitTexte(file_->read(modelNumber));
}

TextZone SpoolReader::readZone(const QByteArray& line)
{
    const auto decoded = [&](const QByteArray& bytes) {
        return oem_ ? fromCp850(bytes) : fromCp1252(bytes);
    };
    const QList<QByteArray> parts = line.mid(2).split(';');
    TextZone zone{decoded(parts.front()), parts.value(1).toInt(), parts.value(2).toInt(),
                  parts.value(3).toInt(), parts.value(4).toInt()};
    while (file_->peek(2) == "#C") {
        QString field = decoded(readLine().mid(2));
        field.remove(QChar(FieldStartMark)).remove(QChar(FieldEndMark));
        zone.values[field.section(u';', 0, 0).toInt()] = field.section(u';', 1).trimmed();
    }
    return zone;
}

QByteArray SpoolReader::readLine()
{
    QByteArray line;
    char character = 0;
    while (file_->getChar(&character) && character != '\r') {
        if (line.size() < LineLimit)
            line += character;
    }
    if (file_->getChar(&character) && character != '\n')
        file_->ungetChar(character);
    return line;
}

} // namespace ravo
