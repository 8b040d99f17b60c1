#include "core/database/engine/stored_dictionary.h"

#include <charconv>

namespace ravo {

namespace {

constexpr int largestValue = 65535;

void append(std::string& text, std::string_view value)
{
    (text += '\t') += value;
}

void append(std::string& text, std::size_t value)
{
    append(text, std::to_string(value));
}

template <typename... Values>
void appendLine(std::string& text, char kind, const Values&... values)
{
    (text += '\n') += kind;
    (append(text, values), ...);
}

std::vector<std::string_view> split(std::string_view text, char separator)
{
    std::vector<std::string_view> pieces;
    for (std::size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
        pieces.push_back(text.substr(0, end));
    pieces.push_back(text);
    return pieces;
}

// -1 for anything but a number of 16 bits.
int numberIn(std::string_view text)
{
    int value = -1;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value >= 0 && value <= largestValue ? value : -1;
}

} // namespace

std::string describeTables(const Dictionary& dictionary)
{
    std::string text;
    for (const TableDescription* table : dictionary.tables) {
        appendLine(text, 'T', table->name, table->logicalName, table->structure, table->fileNumber,
                   table->bufferSize);
        for (const FieldDescription& field : table->fields)
            appendLine(text, 'F', field.name, int(field.type), field.offset, field.size,
                       field.count, field.counter);
        for (const IndexDescription& index : table->indexes) {
            appendLine(text, 'I', index.unique);
            for (const KeySegment segment : index.segments) {
                append(text, segment.field);
                append(text, segment.descending);
            }
        }
    }
    return text;
}

std::unique_ptr<StoredDictionary> StoredDictionary::parse(std::string description,
                                                          const Dictionary& program, int id,
                                                          std::uint32_t version)
{
    auto stored = std::make_unique<StoredDictionary>();
    stored->description_ = std::move(description);
    for (const std::string_view line : split(stored->description_, '\n')) {
        const Values values = split(line, '\t');
        const bool sound = line.empty() || (values[0] == "T" && stored->addTable(values)) ||
                           (values[0] == "F" && stored->addField(values)) ||
                           (values[0] == "I" && stored->addIndex(values));
        if (!sound)
            return nullptr;
    }
    for (Table& table : stored->tables_) {
        table.description.fields = table.fields;
        table.description.indexes = table.indexes;
        stored->list_.push_back(&table.description);
    }
    stored->dictionary_ = {program.tag, id, version, stored->list_, {}};
    return stored;
}

bool StoredDictionary::addTable(const Values& values)
{
    if (values.size() != 6 || numberIn(values[3]) < 0 ||
        numberIn(values[5]) < int(sizeof(RecordPosition)))
        return false;
    TableDescription& table = tables_.emplace_back().description;
    table.name = values[1];
    table.logicalName = values[2];
    table.structure = numberIn(values[3]);
    table.fileNumber = numberIn(values[4]);
    table.bufferSize = numberIn(values[5]);
    return true;
}

bool StoredDictionary::addField(const Values& values)
{
    if (values.size() != 7 || tables_.empty())
        return false;
    Table& table = tables_.back();
    const int offset = numberIn(values[3]);
    const int size = numberIn(values[4]);
    if (offset < int(sizeof(RecordPosition)) || size < 1 ||
        offset + size > int(table.description.bufferSize))
        return false;
    table.fields.push_back({.name = values[1],
                            .type = FieldType(numberIn(values[2])),
                            .offset = std::uint16_t(offset),
                            .size = std::uint16_t(size),
                            .count = std::uint16_t(numberIn(values[5])),
                            .counter = values[6] == "1"});
    return true;
}

bool StoredDictionary::addIndex(const Values& values)
{
    if (values.size() % 2 != 0 || tables_.empty())
        return false;
    Table& table = tables_.back();
    std::vector<KeySegment>& segments = table.segments.emplace_back();
    for (std::size_t i = 2; i < values.size(); i += 2) {
        const int field = numberIn(values[i]);
        if (field < 0 || field >= int(table.fields.size()))
            return false;
        segments.push_back({std::uint16_t(field), values[i + 1] == "1"});
    }
    table.indexes.push_back({segments, values[1] == "1"});
    return true;
}

} // namespace ravo
