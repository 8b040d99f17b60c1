#include "core/database/sql/tables/private_copy.h"

#include "core/database/engine_errors.h"
#include "core/database/record_backend.h"
#include "core/database/sql/tables/server_database.h"

#include <QSqlRecord>

namespace ravo {

namespace {

constexpr RecordNumber highestStoredNumber = std::numeric_limits<std::int32_t>::max();

// The position of the first of these names that the query has; -1 when it has none.
qsizetype columnOf(const SharedQuery& query, const QString& preferred, const QString& other)
{
    const qsizetype column = query.columns.indexOf(preferred.toUpper());
    return column >= 0 ? column : query.columns.indexOf(other.toUpper());
}

} // namespace

PrivateCopy::PrivateCopy(ServerDatabase& base, ServerTable& table)
    : base_(base), table_(table), description_(table.description()),
      lastNumber_(highestStoredNumber)
{
    for (const IndexDescription& index : description_.indexes)
        indexes_.push_back({index.segments});
    reindex();
}

void PrivateCopy::prepare(std::shared_ptr<SharedQuery> query)
{
    query_ = std::move(query);
    loadedAt_.reset();
}

void PrivateCopy::addIndex(std::span<const int> fieldNumbers)
{
    std::vector<KeySegment>& segments = addedSegments_.emplace_back();
    for (const int number : fieldNumbers) {
        if (number < 1 || number > int(description_.fields.size()))
            return base_.fail(EngineError::UnknownIndex);
        segments.push_back({std::uint16_t(number - 1)});
    }
    indexes_.push_back({segments});
    reindex();
}

// The indexes of the dictionary stay.
void PrivateCopy::deleteIndex(int index)
{
    if (index <= int(table_.description().indexes.size()) || index > int(indexes_.size()))
        return;
    indexes_.erase(indexes_.begin() + index - 1);
    reindex();
}

void PrivateCopy::reindex()
{
    description_.indexes = indexes_;
    rows_.emplace(description_);
    loadedAt_.reset();
}

PrivateCopy::Stamp PrivateCopy::stamp() const
{
    return {base_.epoch(), table_.writeCount()};
}

bool PrivateCopy::refresh()
{
    if (loadedAt_ == stamp())
        return true;
    loadedAt_.reset();
    rows_->clear();
    if (query_ ? runQuery() && loadQuery() : loadTable())
        loadedAt_ = stamp();
    return loadedAt_.has_value();
}

void PrivateCopy::noteWrite(RecordNumber number, const RecordImage& image)
{
    rows_->put(number, image);
    loadedAt_->second = table_.writeCount();
}

bool PrivateCopy::loadTable()
{
    for (RecordNumber number = 0;;) {
        const ServerTable::Reading next =
            table_.seek(0, Direction::Forward, placeOfNumber(number + 1));
        if (!next || next->isNull())
            return next.has_value();
        number = numberOf(viewOf(*next));
        rows_->put(number, *next);
    }
}

bool PrivateCopy::runQuery()
{
    const Stamp now{base_.epoch(), base_.writeCount()};
    if (query_->ranAt == now)
        return true;
    SharedQuery result{.request = query_->request, .ranAt = now};
    const bool ran = base_.query(result.request, [&](const QSqlQuery& row) {
        if (result.rows.empty()) {
            const QSqlRecord columns = row.record();
            for (int i = 0; i < columns.count(); ++i)
                result.columns << columns.fieldName(i).toUpper();
        }
        QVariantList& values = result.rows.emplace_back();
        for (int i = 0; i < result.columns.size(); ++i)
            values << row.value(i);
    });
    if (ran)
        *query_ = std::move(result);
    return ran;
}

// An index whose fields the request leaves out finds nothing where it should: whoever wrote the
// request learns it from the log.
void PrivateCopy::noteMissingKeys(const std::vector<qsizetype>& columns)
{
    QStringList missing;
    for (const IndexDescription& index : table_.description().indexes) {
        for (const KeySegment& segment : index.segments) {
            if (columns[segment.field] < 0)
                missing << nameText(description_.fields[segment.field].name);
        }
    }
    missing.removeDuplicates();
    if (!missing.isEmpty())
        base_.warn("AVERTISSEMENT !! Requete sans champ index KQA : " +
                   nameText(description_.name) + " / " + missing.join(" ; "));
}

// A column is named after its field or as in the table. A query that serves several files names
// each record number after its file: "F_SAL_NoEnreg". Rows with no number can only be read.
bool PrivateCopy::loadQuery()
{
    const TableLayout& layout = table_.layout();
    const qsizetype numberColumn =
        columnOf(*query_, nameText(description_.name) + '_' + TableLayout::numberColumn,
                 TableLayout::numberColumn);
    std::vector<qsizetype> columns;
    for (const FieldDescription& field : description_.fields)
        columns.push_back(
            columnOf(*query_, nameText(field.name), layout.fieldColumn(columns.size()).name));
    // Rows that say nothing of this file are none of its records.
    if (query_->rows.empty() || (numberColumn < 0 && std::ranges::max(columns) < 0))
        return true;
    noteMissingKeys(columns);

    lastNumber_ = highestStoredNumber;
    for (const QVariantList& row : query_->rows) {
        // An outer join found nothing for this file, or this is the current row of another.
        if (numberColumn >= 0 && row[numberColumn].toLongLong() <= 0)
            continue;
        const RecordNumber number = numberColumn < 0 ? newNumber() : row[numberColumn].toUInt();
        RecordImage image(qsizetype(description_.bufferSize), '\0');
        positionOf(bytesToFill(image)) = number;
        for (std::size_t i = 0; i < columns.size(); ++i) {
            if (!ConvertFieldSQLtoKQA(description_.fields[i], layout.fieldColumn(i).type,
                                      row.value(columns[i]), bytesToFill(image))) {
                base_.fail(EngineError::ValueOutOfRange);
                return false;
            }
        }
        rows_->put(number, image);
    }
    return true;
}

} // namespace ravo
