// How the company's files lie on SQL tables. The schema says it for nearly all of them; the few
// that share a table have a class of their own.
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
    QStringList ListeFichiersKQA() const override;

private:
    const TableNotes& notes_;
};

} // namespace ravo
