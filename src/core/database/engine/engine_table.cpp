#include "core/database/engine/engine_table.h"

#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"
#include "core/database/keys.h"
#include "core/database/record_backend.h"

#include <cstring>
#include <limits>

namespace ravo {

namespace {

constexpr std::size_t positionSize = sizeof(RecordPosition);

std::string nameOf(const TableDescription& table)
{
    return "t" + std::to_string(table.structure);
}

// In the writing statements ?1 is the record number, ?2 the data, and key n is ?(n + 2).
constexpr int keyParameter(int index)
{
    return index + 2;
}

// `pattern` once for each index, "#" standing for its column and "?" for its parameter.
std::string forEachKey(const TableDescription& table, const QString& pattern)
{
    QString text;
    for (int index = 1; index <= int(table.indexes.size()); ++index) {
        text += QString(pattern)
                    .replace('#', 'k' + QString::number(index))
                    .replace('?', '?' + QString::number(keyParameter(index)));
    }
    return text.toStdString();
}

std::string byNumberText(const TableDescription& table)
{
    return "SELECT id, data FROM " + nameOf(table) + " WHERE id = ?1";
}

std::string countText(const TableDescription& table)
{
    return "SELECT count(*) FROM " + nameOf(table);
}

std::string insertText(const TableDescription& table)
{
    return "INSERT INTO " + nameOf(table) + " VALUES (?1" + forEachKey(table, ", ?") + ", ?2)";
}

// Matches no row when a key has changed. Naming a key column after SET would make SQLite rewrite
// its index entry even for an equal value, and most rewrites leave the keys alone.
std::string rewriteText(const TableDescription& table)
{
    return "UPDATE " + nameOf(table) + " SET data = ?2 WHERE id = ?1" +
           forEachKey(table, " AND +# = ?");
}

std::string moveText(const TableDescription& table)
{
    return "UPDATE " + nameOf(table) + " SET data = ?2" + forEachKey(table, ", # = ?") +
           " WHERE id = ?1";
}

std::string removeText(const TableDescription& table)
{
    return "DELETE FROM " + nameOf(table) + " WHERE id = ?1";
}

std::string loadText(const TableDescription& table)
{
    return "SELECT field, highest FROM sequences WHERE structure = " +
           std::to_string(table.structure);
}

std::string saveText(const TableDescription& table)
{
    return "REPLACE INTO sequences VALUES (" + std::to_string(table.structure) + ", ?1, ?2)";
}

} // namespace

std::string EngineTable::creationScript(const TableDescription& table)
{
    const QString name = QString::fromStdString(nameOf(table));
    return "CREATE TABLE " + nameOf(table) + "(id INTEGER PRIMARY KEY" +
           forEachKey(table, ", # BLOB") + ", data BLOB);" +
           forEachKey(table, "CREATE UNIQUE INDEX " + name + "# ON " + name + "(#);");
}

bool EngineTable::isNameOf(const TableDescription& table, std::string_view name)
{
    return name == nameOf(table);
}

std::string EngineTable::reindexScript(const TableDescription& table)
{
    return "REINDEX " + nameOf(table);
}

const char* EngineTable::sequencesScript()
{
    return "CREATE TABLE sequences(structure INTEGER, field BLOB, highest INTEGER,"
           " PRIMARY KEY(structure, field)) WITHOUT ROWID;";
}

EngineTable::EngineTable(EngineDatabase& base, const TableDescription& table)
    : base_(base), table_(table), sequences_(table), keys_(table.indexes.size())
{
    releaseStatements();
}

void EngineTable::releaseStatements()
{
    statements_ = {};
    statements_.forward.resize(table_.indexes.size() + 1);
    statements_.backward.resize(table_.indexes.size() + 1);
}

sqlite::Statement& EngineTable::prepared(sqlite::Statement& statement,
                                         std::string (*text)(const TableDescription&))
{
    if (!statement.isPrepared())
        statement = base_.connection().prepare(text(table_));
    return statement;
}

// Forward from the bound included, or backward from the bound excluded.
sqlite::Statement& EngineTable::seek(int index, Direction direction)
{
    const bool forward = direction == Direction::Forward;
    sqlite::Statement& query = (forward ? statements_.forward : statements_.backward)[index];
    if (!query.isPrepared()) {
        const std::string column = index == 0 ? "id" : "k" + std::to_string(index);
        query = base_.connection().prepare(
            "SELECT id, data, " + column + " FROM " + nameOf(table_) + " WHERE " + column +
            (forward ? " >= ?1" : " < ?1") + " ORDER BY " + column + (forward ? "" : " DESC"));
    }
    return query;
}

bool EngineTable::readRows(sqlite::Statement& query, std::size_t limit, RecordRows& rows,
                           auto isSound)
{
    rows.clear();
    bool damaged = false;
    const int result = query.forEachRow([&] {
        const std::string_view data = query.bytes(1);
        const std::int64_t number = query.integer(0);
        damaged = data.size() != table_.bufferSize - positionSize || number < 1 ||
                  !std::in_range<RecordNumber>(number);
        if (damaged)
            return false;
        const RecordBytes row = rows.append();
        positionOf(row) = RecordNumber(number);
        data.copy(reinterpret_cast<char*>(row.data()) + positionSize, data.size());
        damaged = !isSound(row);
        return !damaged && rows.size() < limit;
    });
    if (result == 0 && !damaged)
        return true;
    rows.clear();
    if (base_.check(result))
        base_.fail(EngineError::Damaged);
    return false;
}

void EngineTable::buildStoredKey(int index, Record record, std::string& key) const
{
    buildKey(table_, index, record, key);
    if (!table_.indexes[index - 1].unique)
        key.append(reinterpret_cast<const char*>(record.data()), positionSize);
}

// A walk goes on from the record that it has, so a step that does not advance would never end.
bool EngineTable::readByNumbers(Direction direction, std::int64_t bound, std::size_t limit,
                                RecordRows& rows)
{
    const bool forward = direction == Direction::Forward;
    return readRows(seek(0, direction).bind(1, bound), limit, rows, [&](Record row) {
        const std::int64_t number = numberOf(row);
        const std::int64_t previous = std::exchange(bound, number + forward);
        return forward ? number >= previous : number < previous;
    });
}

// From `bound_`. A record that does not have the key that it is filed under would send a walk back,
// or make it skip others.
bool EngineTable::readByKeys(int index, Direction direction, std::size_t limit, RecordRows& rows)
{
    const bool forward = direction == Direction::Forward;
    sqlite::Statement& query = seek(index, direction).bind(1, bound_);
    previousKey_ = bound_;
    return readRows(query, limit, rows, [&](Record row) {
        buildStoredKey(index, row, foundKey_);
        const int order = foundKey_.compare(previousKey_);
        const bool advances = forward ? order > 0 || (order == 0 && rows.size() == 1) : order < 0;
        previousKey_.swap(foundKey_);
        return advances && previousKey_ == query.bytes(2);
    });
}

bool EngineTable::readFromEnd(int index, Direction direction, std::size_t limit, RecordRows& rows)
{
    const bool forward = direction == Direction::Forward;
    if (index == 0)
        return readByNumbers(direction, forward ? 0 : std::numeric_limits<std::int64_t>::max(),
                             limit, rows);
    bound_.assign(forward ? 0 : keyLength(table_, index) + positionSize + 1, '\xff');
    return readByKeys(index, direction, limit, rows);
}

bool EngineTable::readPast(int index, Direction direction, Record record, std::size_t limit,
                           RecordRows& rows)
{
    const bool forward = direction == Direction::Forward;
    if (index == 0)
        return readByNumbers(direction, std::int64_t(numberOf(record)) + forward, limit, rows);
    buildStoredKey(index, record, bound_);
    if (forward)
        bound_ += '\0'; // the least key above this one
    return readByKeys(index, direction, limit, rows);
}

bool EngineTable::readAtKey(int index, Record record, RecordRows& rows, bool& exact)
{
    buildKey(table_, index, record, bound_);
    if (!readByKeys(index, Direction::Forward, 1, rows))
        return false;
    exact = rows.size() != 0 && previousKey_.starts_with(bound_);
    return true;
}

bool EngineTable::readNumber(RecordNumber number, RecordRows& rows)
{
    return readRows(prepared(statements_.byNumber, byNumberText).bind(1, number), 1, rows,
                    [&](Record row) { return numberOf(row) == number; });
}

std::optional<int> EngineTable::count()
{
    sqlite::Statement& query = prepared(statements_.count, countText);
    int records = 0;
    const int result = query.forEachRow([&] {
        records = int(query.integer(0));
        return false;
    });
    return base_.check(result) ? std::optional(records) : std::nullopt;
}

void EngineTable::buildStoredKeys(Record record)
{
    for (std::size_t i = 0; i < keys_.size(); ++i)
        buildStoredKey(int(i + 1), record, keys_[i]);
}

EngineTable::Outcome EngineTable::outcomeOf(int result)
{
    if (sqlite::isDuplicate(result))
        return Outcome::Refused;
    if (!base_.check(result))
        return Outcome::Failed;
    if (base_.connection().changedRows() == 0)
        return Outcome::Refused;
    ++writeCount_;
    return Outcome::Done;
}

EngineTable::Outcome EngineTable::write(sqlite::Statement& statement, Record record)
{
    if (!base_.beginWriting())
        return Outcome::Failed;
    statement.bind(1, numberOf(record)).bind(2, record.subspan(positionSize));
    for (std::size_t i = 0; i < keys_.size(); ++i)
        statement.bind(keyParameter(int(i + 1)), keys_[i]);
    return outcomeOf(statement.run());
}

EngineTable::Outcome EngineTable::create(RecordBytes record, bool keepNumber)
{
    if (!loadSequences())
        return Outcome::Failed;
    if (!sequences_.giveNextValues(record, keepNumber)) {
        base_.fail(EngineError::CounterExhausted);
        return Outcome::Failed;
    }
    cutLongStrings(table_, record);
    buildStoredKeys(record);
    const Outcome outcome = write(prepared(statements_.insert, insertText), record);
    if (outcome == Outcome::Done)
        sequences_.raise(record);
    return outcome;
}

EngineTable::Outcome EngineTable::modify(RecordBytes record)
{
    const bool hasCounters = sequences_.hasCounters();
    if (hasCounters && !loadSequences())
        return Outcome::Failed;
    cutLongStrings(table_, record);
    buildStoredKeys(record);
    Outcome outcome = write(prepared(statements_.rewrite, rewriteText), record);
    if (outcome == Outcome::Refused) {
        outcome = write(prepared(statements_.move, moveText), record);
        if (outcome == Outcome::Done)
            outcome = Outcome::DoneKeysMoved;
    }
    if (hasCounters && (outcome == Outcome::Done || outcome == Outcome::DoneKeysMoved))
        sequences_.raise(record);
    return outcome;
}

EngineTable::Outcome EngineTable::remove(RecordNumber number)
{
    if (!base_.beginWriting())
        return Outcome::Failed;
    return outcomeOf(prepared(statements_.remove, removeText).bind(1, number).run());
}

// Sequences are read once in a transaction and written once, at its commit. An inner rollback
// leaves them raised, which only skips numbers.
bool EngineTable::loadSequences()
{
    if (sequencesLoaded_)
        return true;
    for (Sequence& sequence : sequences_)
        sequence = {sequence.field};
    sqlite::Statement& query = prepared(statements_.load, loadText);
    sequencesLoaded_ = base_.check(query.forEachRow([&] {
        for (Sequence& sequence : sequences_) {
            if (sequence.name() == query.bytes(0))
                sequence.highest = std::uint32_t(query.integer(1));
        }
        return true;
    }));
    return sequencesLoaded_;
}

bool EngineTable::saveSequences()
{
    if (!sequencesLoaded_)
        return true;
    return std::ranges::all_of(sequences_, [&](const Sequence& sequence) {
        if (!sequence.changed)
            return true;
        sqlite::Statement& save = prepared(statements_.save, saveText);
        return base_.check(save.bind(1, sequence.name()).bind(2, sequence.highest).run());
    });
}

bool EngineTable::continueSequences(const Sequences& other)
{
    if (!loadSequences())
        return false;
    sequences_.continueFrom(other);
    return true;
}

// Outside a transaction they may change at any moment, and are read again.
std::optional<Sequences> EngineTable::sequences()
{
    if (!loadSequences())
        return std::nullopt;
    sequencesLoaded_ = base_.inTransaction();
    return sequences_;
}

} // namespace ravo
