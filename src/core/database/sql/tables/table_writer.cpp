#include "core/database/sql/tables/table_writer.h"

#include "core/database/keys.h"
#include "core/database/record_backend.h"

#include <algorithm>

namespace ravo {

namespace {

using Changes = std::vector<RowChange>;

// What one table is to receive. A deletion has the record in `wanted` too.
struct TableChanges {
    Changes deleted, updated, inserted;
};

// The fields that change in at least one of the records; a new record starts from zero.
class ChangedFields {
public:
    ChangedFields(const TableDescription& table, const Changes& changes)
        : table_(table), bytes_(table.bufferSize)
    {
        const RecordImage blank(std::ssize(bytes_), '\0');
        for (const RowChange& change : changes) {
            const char* from = (change.stored.isNull() ? blank : change.stored).constData();
            const char* to = change.wanted.constData();
            for (std::size_t i = 0; i < bytes_.size(); ++i)
                bytes_[i] |= from[i] ^ to[i];
        }
    }

    bool contains(std::size_t position) const
    {
        const FieldDescription& field = table_.fields[position];
        return std::ranges::any_of(std::span(bytes_).subspan(field.offset, field.size),
                                   std::identity());
    }

    bool touches(const IndexDescription& index) const
    {
        return std::ranges::any_of(index.segments,
                                   [this](KeySegment segment) { return contains(segment.field); });
    }

private:
    const TableDescription& table_;
    std::vector<char> bytes_;
};

template <typename ValueOf>
void addColumn(SqlRows& rows, const SqlColumn& column, std::span<const RowChange> changes,
               ValueOf valueOf)
{
    rows.columns.push_back(column);
    QVariantList& values = rows.values.emplace_back();
    values.reserve(std::ssize(changes));
    for (const RowChange& change : changes)
        values << valueOf(viewOf(change.wanted));
}

// A batch gives many fields one value in all its records, a date or zero, which is sent once.
bool isSameInMany(const FieldDescription& field, const Changes& changes)
{
    constexpr std::size_t many = 32;
    const auto valueIn = [&](const RowChange& change) {
        return std::string_view(change.wanted.constData() + field.offset, field.size);
    };
    return changes.size() >= many && std::ranges::all_of(changes, [&](const RowChange& change) {
               return valueIn(change) == valueIn(changes.front());
           });
}

class TableWriter {
public:
    TableWriter(const TableLayout& layout, const SqlDialect& dialect)
        : layout_(layout), dialect_(dialect)
    {
    }

    std::vector<WriteStep> write(const Changes& changes) &&
    {
        for (const auto& [table, ofTable] : byTable(changes)) {
            remove(table, ofTable.deleted);
            update(table, ofTable.updated);
            insert(table, ofTable.inserted);
        }
        return std::move(steps_);
    }

private:
    const TableDescription& description() const { return layout_.table(); }

    const SqlColumn& indexColumn(int index) const
    {
        return layout_.storedColumns()[description().fields.size() + index];
    }

    int linkOf(RecordView record) const
    {
        return int(unsignedValue(layout_.asGuest()->guest.link(), record));
    }

    // A record whose type changes leaves one table for another, under the same number.
    std::map<QString, TableChanges> byTable(const Changes& changes) const
    {
        const auto tableOf = [&](const RecordImage& record) {
            // A row whose type was spoilt by hand is then not found, which fails the write.
            return record.isNull()
                       ? std::nullopt
                       : std::optional(
                             layout_.tableOf(viewOf(record)).value_or(layout_.tables().front()));
        };
        std::map<QString, TableChanges> tables;
        for (const auto& [stored, wanted] : changes) {
            const std::optional<QString> from = tableOf(stored), to = tableOf(wanted);
            if (from && from == to) {
                tables[*to].updated.push_back({stored, wanted});
                continue;
            }
            if (from)
                tables[*from].deleted.push_back({stored, stored});
            if (to)
                tables[*to].inserted.push_back({{}, wanted});
        }
        return tables;
    }

    void addNumbers(SqlRows& rows, const Changes& changes) const
    {
        addColumn(rows, layout_.storedColumns().front(), changes,
                  [](RecordView record) { return int(numberOf(record)); });
    }

    void addField(SqlRows& rows, const SqlColumn& column, std::size_t field,
                  const Changes& changes) const
    {
        const FieldDescription& source = description().fields[field];
        const std::size_t count = isSameInMany(source, changes) ? 1 : changes.size();
        addColumn(rows, column, std::span(changes).first(count), [&](RecordView record) {
            return ConvertFieldKQAtoSQL(source, column.type, record);
        });
    }

    void addRecords(SqlRows& rows, const Changes& changes, const ChangedFields& changed) const
    {
        addNumbers(rows, changes);
        for (std::size_t field = 0; field < description().fields.size(); ++field) {
            if (changed.contains(field))
                addField(rows, layout_.storedColumns()[1 + field], field, changes);
        }
        for (int index = 1; index <= int(description().indexes.size()); ++index) {
            if (!changes.front().stored.isNull() &&
                !changed.touches(description().indexes[index - 1]))
                continue;
            addColumn(rows, indexColumn(index), changes, [&](RecordView record) {
                return TableLayout::valueOfPlace(index, placeOf(description(), index, record));
            });
        }
    }

    void send(SqlRows rows, SqlStatement statement, const Changes& changes)
    {
        std::vector<SqlMark> marks;
        layout_.mapping().AvantEcriture(statement, marks, rows.table);
        for (const SqlMark& mark : marks)
            addColumn(rows, {mark.column, ColumnType::SmallInteger}, changes,
                      [&](RecordView) { return mark.value; });
        const bool inserts = statement == SqlStatement::Create && !completesRow(rows.table);
        steps_.push_back(
            {inserts ? dialect_.insertion(rows) : dialect_.update(rows), int(rows.count())});
    }

    bool completesRow(const QString& table) const
    {
        return layout_.mapping().EstTableGeree(table, SqlStatement::Create) ==
               TableWrite::UpdateEvenOnCreate;
    }

    void insert(const QString& table, const Changes& changes)
    {
        if (changes.empty())
            return;
        const ChangedFields changed(description(), changes);
        SqlRows rows{table, {}};
        if (completesRow(table))
            addColumn(rows, layout_.hostLink(), changes, [&](RecordView r) { return linkOf(r); });
        addRecords(rows, changes, changed);
        send(std::move(rows), SqlStatement::Create, changes);
        writeCurrentRows(SqlStatement::Create, changes, changed);
    }

    void update(const QString& table, const Changes& changes)
    {
        if (changes.empty())
            return;
        const ChangedFields changed(description(), changes);
        vacateKeys(table, changes, changed);
        SqlRows rows{table, {}};
        addRecords(rows, changes, changed);
        send(std::move(rows), SqlStatement::Modify, changes);
        writeCurrentRows(SqlStatement::Modify, changes, changed);
    }

    // Records may have exchanged their keys, which no order of updates could do on a unique index.
    void vacateKeys(const QString& table, const Changes& changes, const ChangedFields& changed)
    {
        if (changes.size() < 2)
            return;
        SqlRows rows{table, {}};
        for (int index = 1; index <= int(description().indexes.size()); ++index) {
            const IndexDescription& key = description().indexes[index - 1];
            if (!key.unique || !changed.touches(key))
                continue;
            if (rows.columns.empty())
                addNumbers(rows, changes);
            addColumn(rows, indexColumn(index), changes,
                      [](RecordView) { return QVariant(QMetaType::fromType<QByteArray>()); });
        }
        if (!rows.columns.empty())
            steps_.push_back({dialect_.update(rows), int(rows.count())});
    }

    void remove(const QString& table, const Changes& changes)
    {
        if (changes.empty())
            return;
        if (completesRow(table))
            return leaveRows(table, changes);
        SqlRows rows{table, {}};
        addNumbers(rows, changes);
        steps_.push_back({dialect_.deletion(rows), int(rows.count())});
    }

    // The row stays its host's. When the host was deleted as well, all this has gone with it.
    void leaveRows(const QString& table, const Changes& changes)
    {
        QStringList terms;
        for (const SqlColumn& column : layout_.storedColumns())
            terms << dialect_.name(column.name) + " = DEFAULT";
        const QString reset = "UPDATE " + dialect_.name(table) + " SET " + terms.join(", ") +
                              " WHERE " + dialect_.name(layout_.storedColumns().front().name) +
                              " = ?";
        for (const RowChange& change : changes)
            steps_.push_back({{{reset, {int(numberOf(viewOf(change.stored)))}}}, std::nullopt});
        for (const TableLayout::CurrentTable& current : layout_.currentTables())
            steps_.push_back({dialect_.deletion(currentRows(current, changes)), std::nullopt});
    }

    SqlRows currentRows(const TableLayout::CurrentTable& current, const Changes& changes) const
    {
        SqlRows rows{current.name, {}};
        addColumn(rows, {TableLayout::numberColumn}, changes,
                  [&](RecordView record) { return -linkOf(record); });
        return rows;
    }

    void writeCurrentRows(SqlStatement statement, const Changes& changes,
                          const ChangedFields& changed)
    {
        const bool creating = statement == SqlStatement::Create;
        for (const TableLayout::CurrentTable& current : layout_.currentTables()) {
            if (!creating && std::ranges::none_of(current.fields, [&](std::size_t field) {
                    return changed.contains(field);
                }))
                continue;
            SqlRows rows = currentRows(current, changes);
            if (creating)
                addColumn(rows, TableLayout::ownerColumn, changes,
                          [&](RecordView record) { return linkOf(record); });
            for (std::size_t i = 0; i < current.fields.size(); ++i) {
                if (changed.contains(current.fields[i]))
                    addField(rows, current.columns[i], current.fields[i], changes);
            }
            send(std::move(rows), statement, changes);
        }
    }

    const TableLayout& layout_;
    const SqlDialect& dialect_;
    std::vector<WriteStep> steps_;
};

} // namespace

std::vector<WriteStep> writeSteps(const TableLayout& layout, const SqlDialect& dialect,
                                  const std::vector<RowChange>& changes)
{
    return TableWriter(layout, dialect).write(changes);
}

} // namespace ravo
