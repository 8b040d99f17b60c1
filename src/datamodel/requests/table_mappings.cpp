// The mappings of the company's files onto SQL tables.
#include "datamodel/requests/table_mappings.h"

#include "datamodel/records/F_HST_BTP.h"
#include "datamodel/records/F_PARFOR_GHR_PRC.h"
#include "datamodel/records/F_RENSSAL.h"
#include "datamodel/records/F_SAL.h"
#include "datamodel/records/dictionary.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr QStringView employeeTable = u"T_SAL";

QString nameOf(std::string_view name)
{
    return QString::fromLatin1(name.data(), qsizetype(name.size()));
}

struct TSALMapping : SchemaMapping {
    using SchemaMapping::SchemaMapping;

    TableWrite EstTableGeree(const QString& table, SqlStatement) const override
    {
        return table == employeeTable ? TableWrite::Normal : TableWrite::No;
    }
};

// The personnel record completes the employee's row, and is the current row of each history.
struct TRENSSALMapping : SchemaMapping {
    using SchemaMapping::SchemaMapping;

    TableWrite EstTableGeree(const QString& table, SqlStatement statement) const override
    {
        const bool rowExists = statement == SqlStatement::Create && table == employeeTable;
        return rowExists ? TableWrite::UpdateEvenOnCreate : TableWrite::Normal;
    }

    void AvantEcriture(Record, SqlStatement statement, std::vector<SqlColumnValue>& columns,
                       const QString& table) const override
    {
        const QString current = "InfoEnCours";
        if (statement == SqlStatement::Create && table.startsWith(u"T_HST_") &&
            std::ranges::find(columns, current, &SqlColumnValue::column) == columns.end())
            columns.push_back({current, QString("1")});
    }
};

struct TPARFORGHR_PRCMapping : SchemaMapping {
    using SchemaMapping::SchemaMapping;

    TableWrite EstTableGeree(const QString&, SqlStatement statement) const override
    {
        return statement == SqlStatement::Create ? TableWrite::UpdateEvenOnCreate
                                                 : TableWrite::Normal;
    }
};

struct THST_BTPMapping : SchemaMapping {
    using SchemaMapping::SchemaMapping;

    std::optional<QStringList> EstTableSpeciale(const QString& table) const override
    {
        if (table != u"T_HST_ETABLISSEMENT" && table != u"T_HST_INFOSSOCIETE")
            return std::nullopt;
        return QStringList{"SA_MATRICULE", "ABT_DATE"};
    }
};

template <typename Mapping>
void registerMapping(const TableNotes& notes)
{
    GSOC_EnregistreMapping(notes.table, [&notes](const TableDescription&) {
        return std::make_unique<Mapping>(notes);
    });
}

} // namespace

void RegistreTablesSQL()
{
    for (const TableNotes* notes : companyDictionaryNotes())
        registerMapping<SchemaMapping>(*notes);
    registerMapping<TSALMapping>(F_SAL::notes());
    registerMapping<TRENSSALMapping>(F_RENSSAL::notes());
    registerMapping<TPARFORGHR_PRCMapping>(F_PARFOR_GHR_PRC::notes());
    registerMapping<THST_BTPMapping>(F_HST_BTP::notes());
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

QStringList SchemaMapping::ListeFichiersKQA() const
{
    QStringList files;
    for (const SqlShare& share : notes_.sqlShares)
        files << "F" + nameOf(share.table.substr(1));
    files.removeDuplicates();
    return files;
}

} // namespace ravo
