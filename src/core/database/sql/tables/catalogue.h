// "T_CORRESP" and its four companions, which say which column of which table holds each field.
#pragma once

#include "core/database/sql/tables/table_layout.h"

#include <set>

namespace ravo {

// A line of "T_CORRESP".
struct FieldPlacement {
    QString file, field, table, column;

    std::strong_ordering operator<=>(const FieldPlacement& other) const;
    bool operator==(const FieldPlacement&) const = default;
};

class TableCatalogue {
public:
    explicit TableCatalogue(const std::vector<TableLayout>& files);

    std::vector<SqlRows> tables() const { return {fields_, from_, identities_, keys_, links_}; }
    // The lines of "T_CORRESP", as one text.
    QByteArray summary() const;
    std::set<FieldPlacement> placements() const;

private:
    void addTable(const TableLayout& layout, const QString& file, const QString& table);
    void addCurrentRow(const TableLayout& layout, const TableLayout::CurrentTable& current);
    void addField(const QString& file, const FieldDescription& field, const QString& table,
                  const SqlColumn& column, int level);

    SqlRows fields_, from_, identities_, keys_, links_;
};

// A text column of the base's own tables.
SqlColumn nameColumn(const QString& name);

// The row of "T_COMPTEURS" for a counter, or with an empty name for the record number.
QString counterKey(const TableDescription& table, std::string_view field);

} // namespace ravo
