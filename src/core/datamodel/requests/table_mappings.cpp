// The mappings of the company's files onto SQL tables. The schema says it all, but for the two
// records of an employee.
#include "core/datamodel/requests/table_mappings.h"

#include "core/database/sql/mapping.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/histories/kept_fields.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/dictionary.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr std::string_view matricule = "SA_Matricule";

// Follows the `table` lines and the selective indexes of a record's schema.
class SchemaMapping : public TQNUFMappingSelectif {
public:
    explicit SchemaMapping(const TableNotes& notes)
        : TQNUFMappingSelectif(notes.table), notes_(notes)
    {
    }

    void InitialiseSelection() override
    {
        for (const int index : notes_.selectiveIndexes) {
            const KeySegment& first = table().indexes[index - 1].segments.front();
            DeclareColonneSelection(index, table().fields[first.field].name);
        }
    }

    QStringList ListeFichiersKQA() const override
    {
        QStringList files;
        for (const SqlShare& share : notes_.sqlShares)
            files << 'F' + nameText(share.table.substr(1));
        files.removeDuplicates();
        return files;
    }

    std::optional<QString> TableDuEnregistrement(Record record, const QString& table) const override
    {
        if (notes_.sqlShares.empty())
            return table;
        const QString share = notes_.sqlTableOf(record);
        return share.isEmpty() ? std::nullopt : std::optional(share);
    }

    QString NomColonneSQL(const FieldDescription& field) const override
    {
        return field.name == matricule ? QStringLiteral("MatriculeSalarie") : nameText(field.name);
    }

private:
    const TableNotes& notes_;
};

// The employee number of a personnel record is the counter of his short record.
SharedRow employeeRow()
{
    constexpr int byCounter = 2;
    constexpr int byEmployeeNumber = 1;
    return {{F_SAL::table(), byCounter}, {F_RENSSAL::table(), byEmployeeNumber}};
}

class TSALMapping : public SchemaMapping {
public:
    using SchemaMapping::SchemaMapping;

    std::optional<SharedRow> sharedRow() const override { return employeeRow(); }
    const FieldDescription* numberedCode() const override { return table().field(matricule); }
};

// The fields that lie in these bytes of a buffer, as positions.
std::vector<std::size_t> fieldsWithin(const TableDescription& table, std::size_t offset,
                                      std::size_t size)
{
    std::vector<std::size_t> positions;
    auto field = std::ranges::lower_bound(table.fields, offset, {}, &FieldDescription::offset);
    for (; field != table.fields.end() && field->offset < offset + size; ++field)
        positions.push_back(field - table.fields.begin());
    return positions;
}

// What a history would keep of the personnel record if it changed now.
CurrentRow currentRowOf(int type)
{
    const TableDescription& personnel = F_RENSSAL::table();
    CurrentRow row{*companyDictionary().byNumber(HST_NumeroFichier(type)), {}};
    const auto copy = [&](const KeptField& kept) {
        const auto to = fieldsWithin(row.table, kept.inHistory, kept.size);
        const auto from = fieldsWithin(personnel, kept.inPersonnel, kept.size);
        for (std::size_t i = 0; i < to.size(); ++i)
            row.fields.push_back({to[i], from.at(i)});
    };
    copy({offsetof(TeteHistorique, SA_Matricule), offsetof(F_RENSSAL, SA_Matricule),
          sizeof(F_RENSSAL::SA_Matricule)});
    std::ranges::for_each(keptFields(type), copy);
    return row;
}

// The personnel record completes its employee's row of "T_SAL". Each history table also gets its
// present values, so that a report finds the old and the new ones in one place.
class TRENSSALMapping : public SchemaMapping {
public:
    using SchemaMapping::SchemaMapping;

    QString NomTableSQL(const QString&) const override { return nameText(F_SAL::table().sqlTable); }
    std::optional<SharedRow> sharedRow() const override { return employeeRow(); }

    std::vector<CurrentRow> currentRows() const override
    {
        std::vector<CurrentRow> rows;
        for (int type = 0; type <= TypeHistorique::BTP; ++type) {
            if (!keptFields(type).empty())
                rows.push_back(currentRowOf(type));
        }
        return rows;
    }

    TableWrite EstTableGeree(const QString& table, SqlStatement statement) const override
    {
        return statement == SqlStatement::Create && table == NomTableSQL({})
                   ? TableWrite::UpdateEvenOnCreate
                   : TableWrite::Normal;
    }

    void AvantEcriture(SqlStatement statement, std::vector<SqlMark>& columns,
                       const QString& table) const override
    {
        if (statement == SqlStatement::Create && table.startsWith("T_HST_"))
            columns.push_back({"InfoEnCours", 1});
    }
};

template <typename Mapping>
void save(const TableNotes& notes)
{
    GSOC_EnregistreMapping(notes.table, [&notes](const TableDescription&) {
        return std::make_unique<Mapping>(notes);
    });
}

} // namespace

void RegistreTablesSQL()
{
    for (const TableNotes* notes : companyDictionaryNotes())
        save<SchemaMapping>(*notes);
    save<TSALMapping>(F_SAL::notes());
    save<TRENSSALMapping>(F_RENSSAL::notes());
}

} // namespace ravo
