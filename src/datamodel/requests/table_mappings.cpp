// The mappings of the company's files onto SQL tables.
#include "datamodel/requests/table_mappings.h"

#include "datamodel/records/dictionary.h"

namespace ravo {
namespace {

QString nameOf(std::string_view name)
{
    return QString::fromLatin1(name.data(), qsizetype(name.size()));
}

} // namespace

void RegistreTablesSQL()
{
    for (const TableNotes* notes : companyDictionaryNotes()) {
        GSOC_EnregistreMapping(notes->table, [notes](const TableDescription&) {
            return std::make_unique<SchemaMapping>(*notes);
        });
    }
}

SchemaMapping::SchemaMapping(const TableNotes& notes)
    : TQNUFMappingSelectif(notes.table), notes_(notes)
{
}

void SchemaMapping::InitialiseSelection()
{
    for (const int index : notes_.selectiveIndexes) {
        const KeySegment& first = table().indexes[index - 1].segments.front();
        DeclareColonneSelection(index, table().fields[first.field].name);
    }
}

std::optional<QString> SchemaMapping::TableDuEnregistrement(Record record,
                                                            const QString& table) const
{
    if (notes_.sqlShares.empty())
        return table;
    const QString share = notes_.sqlTableOf(record);
    return share.isEmpty() ? std::nullopt : std::optional(share);
}

QString SchemaMapping::NomTableSQL(const QString& name) const
{
    return notes_.sqlShares.empty() ? nameOf(table().sqlTable) : name;
}

QString SchemaMapping::NomColonneSQL(const FieldDescription& field) const
{
    return field.name == "SA_Matricule" ? QStringLiteral("MatriculeSalarie") : nameOf(field.name);
}

QStringList SchemaMapping::ListeFichiersKQA() const
{
    QStringList files;
    for (const SqlShare& share : notes_.sqlShares)
        files << "F" + nameOf(share.table.substr(1));
    files.removeDuplicates();
    return files;
}

} // namespace ravo
