#include "database/sql/tables/table_layout.h"

#include "database/record_backend.h"

#include <QSqlQuery>

#include <algorithm>
#include <cstring>

namespace ravo {

namespace {

// A file with no table name of its own in the schema is named after itself.
QString tableName(const TableDescription& table)
{
    const QString named = QString::fromLatin1(QByteArrayView(table.sqlTable));
    return named.isEmpty() ? 'T' + QString::fromLatin1(QByteArrayView(table.name.substr(1)))
                           : named;
}

} // namespace

TableLayout::TableLayout(const TableDescription& table)
    : mapping_(makeMapping(table)), sqlName_(tableName(table)), columns_{{numberColumn}}
{
    for (const FieldDescription& field : table.fields)
        columns_.push_back(columnFor(field, mapping_->NomColonneSQL(field)));
    for (int index = 1; index <= int(table.indexes.size()); ++index) {
        columns_.push_back({QString("Cle_Index%1").arg(index), ColumnType::Binary,
                            int(placeLength(table, index))});
    }
}

const SqlColumn& TableLayout::indexColumn(int index) const
{
    return columns_[index == 0 ? 0 : table().fields.size() + index];
}

std::vector<SqlColumn> TableLayout::recordColumns() const
{
    return {columns_.begin(), columns_.end() - std::ssize(table().indexes)};
}

bool TableLayout::accepts(RecordView record) const
{
    return mapping_->TableDuEnregistrement(record, sqlName_).has_value();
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

SqlRows TableLayout::rowsOf(const std::vector<Change>& changes) const
{
    SqlRows rows{sqlName_, {}};
    const auto addColumn = [&](const SqlColumn& column, auto valueOf) {
        rows.columns.push_back(column);
        QVariantList& values = rows.values.emplace_back();
        values.reserve(std::ssize(changes));
        for (const Change& change : changes)
            values << valueOf(viewOf(change.wanted));
    };
    addColumn(columns_[0], [](RecordView record) { return int(numberOf(record)); });

    // A byte is set where any of the records changes.
    std::vector<char> changed(table().bufferSize);
    const RecordImage blank(std::ssize(changed), '\0');
    for (const Change& change : changes) {
        const char* from = (change.stored.isNull() ? blank : change.stored).constData();
        const char* to = change.wanted.constData();
        for (std::size_t i = 0; i < changed.size(); ++i)
            changed[i] |= from[i] ^ to[i];
    }
    const auto changesField = [&](std::size_t position) {
        const FieldDescription& field = table().fields[position];
        return std::ranges::any_of(std::span(changed).subspan(field.offset, field.size),
                                   std::identity());
    };

    for (std::size_t field = 0; field < table().fields.size(); ++field) {
        if (!changesField(field))
            continue;
        addColumn(fieldColumn(field), [&](RecordView record) {
            return ConvertFieldKQAtoSQL(table().fields[field], fieldColumn(field).type, record);
        });
    }
    for (int index = 1; index <= int(table().indexes.size()); ++index) {
        if (!changes.front().stored.isNull() &&
            std::ranges::none_of(table().indexes[index - 1].segments, changesField,
                                 &KeySegment::field))
            continue;
        addColumn(indexColumn(index), [&](RecordView record) {
            return valueOfPlace(index, placeOf(table(), index, record));
        });
    }
    return rows;
}

} // namespace ravo
