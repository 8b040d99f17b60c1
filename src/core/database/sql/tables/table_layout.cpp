#include "core/database/sql/tables/table_layout.h"

#include "core/database/record_backend.h"

#include <QSqlQuery>

#include <algorithm>

namespace ravo {

namespace {

TableLayout::CurrentTable currentTable(const CurrentRow& row)
{
    const auto mapping = makeMapping(row.table);
    TableLayout::CurrentTable table{mapping->NomTableSQL(nameText(row.table.name)), {}, {}};
    for (const auto [to, from] : row.fields) {
        const FieldDescription& field = row.table.fields[to];
        table.columns.push_back(columnFor(field, mapping->NomColonneSQL(field)));
        table.fields.push_back(from);
    }
    return table;
}

} // namespace

TableLayout::TableLayout(const TableDescription& table)
    : mapping_(makeMapping(table)), sqlName_(mapping_->ClauseFrom()), columns_{{numberColumn}},
      sharedRow_(mapping_->sharedRow())
{
    for (const QString& file : mapping_->ListeFichiersKQA())
        tables_ << mapping_->NomTableSQL(file);
    if (tables_.isEmpty())
        tables_ << mapping_->NomTableSQL(nameText(table.name));

    for (const FieldDescription& field : table.fields)
        columns_.push_back(columnFor(field, mapping_->NomColonneSQL(field)));
    for (int index = 1; index <= int(table.indexes.size()); ++index) {
        columns_.push_back({QString("Cle_Index%1").arg(index), ColumnType::Binary,
                            int(placeLength(table, index)), true});
    }
    storedColumns_ = columns_;
    if (asGuest())
        settleIn(TableLayout(sharedRow_->host.table));
}

void TableLayout::settleIn(const TableLayout& host)
{
    for (SqlColumn& column : storedColumns_) {
        const auto isNamesake = [&](const SqlColumn& theirs) {
            return theirs.name.compare(column.name, Qt::CaseInsensitive) == 0;
        };
        if (std::ranges::any_of(host.columns_, isNamesake))
            column.name.prepend(nameText(table().name) + '_');
    }
    storedColumns_.front().nullable = true;
    hostLink_ = host.fieldColumn(&sharedRow_->host.link() - host.table().fields.data());
    for (const CurrentRow& row : mapping_->currentRows())
        currentTables_.push_back(currentTable(row));
}

const SharedRow* TableLayout::asHost() const
{
    return sharedRow_ && &sharedRow_->host.table == &table() ? &*sharedRow_ : nullptr;
}

const SharedRow* TableLayout::asGuest() const
{
    return sharedRow_ && !asHost() ? &*sharedRow_ : nullptr;
}

const SqlColumn& TableLayout::indexColumn(int index) const
{
    return columns_[index == 0 ? 0 : table().fields.size() + index];
}

std::vector<SqlColumn> TableLayout::recordColumns() const
{
    return {columns_.begin(), columns_.end() - std::ssize(table().indexes)};
}

std::optional<QString> TableLayout::tableOf(RecordView record) const
{
    return mapping_->TableDuEnregistrement(record, tables_.front());
}

// An index that starts with the selection column of another one is as selective.
std::size_t TableLayout::selectionLength(int index) const
{
    if (index == 0)
        return sizeof(RecordPosition);
    const FieldDescription& first = table().fields[table().indexes[index - 1].segments[0].field];
    for (int other = 1; other <= int(table().indexes.size()); ++other) {
        if (mapping_->selectionColumn(other) == &first)
            return first.size - isShortString(first.type);
    }
    return 0;
}

QVariant TableLayout::valueOfPlace(int index, const Place& place)
{
    if (index != 0)
        return place.empty() ? QByteArray(1, '\0') : QByteArray::fromStdString(place);
    qint64 number = 0;
    for (const char byte : place)
        number = number << 8 | std::uint8_t(byte);
    return int(std::min<qint64>(number, std::numeric_limits<int>::max()));
}

RecordImage TableLayout::read(const QSqlQuery& row) const
{
    RecordImage image(qsizetype(table().bufferSize), '\0');
    const RecordBytes record = bytesToFill(image);
    positionOf(record) = row.value(0).toUInt();
    int column = 1;
    for (const FieldDescription& field : table().fields) {
        if (!ConvertFieldSQLtoKQA(field, columns_[column].type, row.value(column), record))
            return {};
        ++column;
    }
    return image;
}

} // namespace ravo
