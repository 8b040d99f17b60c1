// How a file lies on the server. Reads see the record number, a column for each field and a column
// for each index. An index column holds the record's place as the key builder makes it, so that the
// collation of the server plays no part in order, equality or uniqueness.
//
// Most files are one table. Those that spread over a table for each type, and those that lie in the
// rows of another file, are read through a view that looks the same.
#pragma once

#include "core/database/sql/mapping.h"
#include "core/database/sql/tables/row_store.h"

class QSqlQuery;

namespace ravo {

class TableLayout {
public:
    // A current row, with the names that it has in its table. Its record number is the opposite of
    // its owner's link, and its index columns are null: no read of that table's file reaches it.
    struct CurrentTable {
        QString name;
        std::vector<SqlColumn> columns;
        std::vector<std::size_t> fields; // ours, one for each column
    };

    static inline const QString numberColumn = "NoEnreg";
    // Of a current row: the link of the shared row that owns it.
    static inline const SqlColumn ownerColumn{"NumSalarie", ColumnType::Integer, 0, true};

    explicit TableLayout(const TableDescription& table);

    const TableDescription& table() const { return mapping_->table(); }
    const TQNUFMapping& mapping() const { return *mapping_; }
    // What reads select from, and the tables that hold the records.
    const QString& sqlName() const { return sqlName_; }
    const QStringList& tables() const { return tables_; }
    bool isView() const { return tables_ != QStringList(sqlName_); }
    // None for a record of a type that has no table.
    std::optional<QString> tableOf(RecordView record) const;

    // Null unless the file is that side of a shared row.
    const SharedRow* asHost() const;
    const SharedRow* asGuest() const;
    // Of a guest: the host's column that its records are joined on.
    const SqlColumn& hostLink() const { return hostLink_; }
    const std::vector<CurrentTable>& currentTables() const { return currentTables_; }

    // The number, the fields, then the indexes.
    const std::vector<SqlColumn>& columns() const { return columns_; }
    const SqlColumn& fieldColumn(std::size_t field) const { return columns_[1 + field]; }
    const SqlColumn& indexColumn(int index) const;
    std::vector<SqlColumn> recordColumns() const; // without the indexes
    // The same as columns(), as the tables have them: a guest's give way to those of its host.
    const std::vector<SqlColumn>& storedColumns() const { return storedColumns_; }

    // The bytes of a place that its selection column makes; 0 when the index is not selective.
    std::size_t selectionLength(int index) const;
    // What the index column holds for a place.
    static QVariant valueOfPlace(int index, const Place& place);

    // From a row of recordColumns(). Null when a value does not fit its field.
    RecordImage read(const QSqlQuery& row) const;

private:
    void settleIn(const TableLayout& host);

    std::unique_ptr<TQNUFMapping> mapping_;
    QString sqlName_;
    QStringList tables_;
    std::vector<SqlColumn> columns_;
    std::vector<SqlColumn> storedColumns_;
    std::optional<SharedRow> sharedRow_;
    SqlColumn hostLink_;
    std::vector<CurrentTable> currentTables_;
};

} // namespace ravo
