#include "core/database/sql/mapping.h"

#include <algorithm>
#include <map>

namespace ravo {

namespace {

std::map<const TableDescription*, MappingClass>& mappingClasses()
{
    static std::map<const TableDescription*, MappingClass> classes;
    return classes;
}

} // namespace

QString TQNUFMapping::NomTableSQL(const QString& file) const
{
    return file == nameText(table_.name) ? ClauseFrom() : 'T' + file.mid(1);
}

QString TQNUFMapping::NomColonneSQL(const FieldDescription& field) const
{
    return nameText(field.name);
}

// A file with no table name of its own in the schema is named after itself.
QString TQNUFMapping::ClauseFrom() const
{
    return table_.sqlTable.empty() ? 'T' + nameText(table_.name.substr(1))
                                   : nameText(table_.sqlTable);
}

TQNUFMapping::Selection* TQNUFMapping::selection(int key)
{
    return selectionColumn(key) ? &selections_[key] : nullptr;
}

const FieldDescription* TQNUFMapping::selectionColumn(int key) const
{
    return key >= 0 && key < int(selections_.size()) ? selections_[key].field : nullptr;
}

void TQNUFMapping::DeclareColonneSelection(int key, std::string_view fieldName)
{
    const FieldDescription* field = table_.field(fieldName);
    selections_.at(key) = {field, std::vector<std::uint8_t>(field ? field->size : 0)};
}

LoadMode TQNUFMapping::ControleSelection(Record, int, LoadMode mode)
{
    return RequeteExecutee() ? LoadMode::None : mode;
}

LoadMode TQNUFMappingSelectif::ControleSelection(Record record, int key, LoadMode mode)
{
    Selection* column = selection(key);
    // Rows that came from an explicit request are not replaced by a selection.
    if (mode == LoadMode::Whole || !column || (RequeteExecutee() && !column->changed) ||
        std::ranges::equal(record.subspan(column->field->offset, column->field->size),
                           column->value))
        return TQNUFMapping::ControleSelection(record, key, mode);

    column->changed = true;
    const bool importing = mode == LoadMode::Import || mode == LoadMode::ImportSelective;
    return importing ? LoadMode::ImportSelective : LoadMode::Selective;
}

void TQNUFMappingSelectif::MemoriseSelection(Record record, int key)
{
    if (Selection* column = selection(key))
        std::ranges::copy(record.subspan(column->field->offset, column->field->size),
                          column->value.begin());
}

void GSOC_EnregistreMapping(const TableDescription& table, MappingClass mapping)
{
    mappingClasses()[&table] = std::move(mapping);
}

std::unique_ptr<TQNUFMapping> makeMapping(const TableDescription& table)
{
    const auto registered = mappingClasses().find(&table);
    auto mapping = registered == mappingClasses().end() ? std::make_unique<TQNUFMapping>(table)
                                                        : registered->second(table);
    mapping->InitialiseSelection();
    return mapping;
}

} // namespace ravo
