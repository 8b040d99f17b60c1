// How a file lies on the server: one table, with the record number, a column for each field and a
// column for each index. An index column holds the record's place as the key builder makes it, so
// that the collation of the server plays no part in order, equality or uniqueness.
#pragma once

#include "database/sql/mapping.h"
#include "database/sql/tables/row_store.h"

class QSqlQuery;

namespace ravo {

class TableLayout {
public:
    // `stored` is null for a new record.
    struct Change {
        RecordImage stored;
        RecordImage wanted;
    };

    static inline const QString numberColumn = "NoEnreg";

    explicit TableLayout(const TableDescription& table);

    const TableDescription& table() const { return mapping_->table(); }
    const TQNUFMapping& mapping() const { return *mapping_; }
    const QString& sqlName() const { return sqlName_; }

    // The number, the fields, then the indexes.
    const std::vector<SqlColumn>& columns() const { return columns_; }
    const SqlColumn& fieldColumn(std::size_t field) const { return columns_[1 + field]; }
    const SqlColumn& indexColumn(int index) const;
    std::vector<SqlColumn> recordColumns() const; // without the indexes

    // False for a record that belongs to none of the file's named parts.
    bool accepts(RecordView record) const;
    // The bytes of a place that its selection column makes; 0 when the index is not selective.
    std::size_t selectionLength(int index) const;
    // What the index column holds for a place.
    static QVariant valueOfPlace(int index, const Place& place);

    // From a row of recordColumns(). Null when a value does not fit its field.
    RecordImage read(const QSqlQuery& row) const;
    // The number and the columns that change for at least one record; a new one starts from zero.
    SqlRows rowsOf(const std::vector<Change>& changes) const;

private:
    std::unique_ptr<TQNUFMapping> mapping_;
    QString sqlName_;
    std::vector<SqlColumn> columns_;
};

} // namespace ravo
