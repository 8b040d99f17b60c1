// How the company's files lie on SQL tables, as the schema says it.
#pragma once

#include "database/generated.h"
#include "database/sql/mapping.h"

namespace ravo {

// Gives every table of the company dictionary its mapping. Once, before a company opens.
void RegistreTablesSQL();

// Follows the `table` lines and the selective indexes of a record's schema.
class SchemaMapping : public TQNUFMappingSelectif {
public:
    explicit SchemaMapping(const TableNotes& notes);

    void InitialiseSelection() override;
    std::optional<QString> TableDuEnregistrement(Record record,
                                                 const QString& table) const override;
    QString NomTableSQL(const QString& name) const override;
    QString NomColonneSQL(const FieldDescription& field) const override;
    std::span<const SqlShare> shares() const override { return notes_.sqlShares; }
    QStringList ListeFichiersKQA() const override;

private:
    const TableNotes& notes_;
};

} // namespace ravo
