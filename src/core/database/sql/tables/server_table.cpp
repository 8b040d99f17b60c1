#include "core/database/sql/tables/server_table.h"

#include "core/database/engine_errors.h"
#include "core/database/keys.h"
#include "core/database/record_backend.h"
#include "core/database/sql/tables/catalogue.h"
#include "core/database/sql/tables/server_database.h"

namespace ravo {

namespace {

constexpr std::size_t longestRunBytes = 256 * 1024;

// Of unique indexes on the same fields one is enough to check. The histories have their last one by
// date, where a new payslip lies after all the earlier ones, which then need not be loaded.
bool decidesUniqueness(const TableDescription& table, int index)
{
    const IndexDescription& ours = table.indexes[index - 1];
    return ours.unique &&
           std::ranges::none_of(table.indexes.subspan(index), [&](const IndexDescription& later) {
               return later.unique &&
                      std::ranges::is_permutation(later.segments, ours.segments, {},
                                                  &KeySegment::field, &KeySegment::field);
           });
}

} // namespace

ServerTable::ServerTable(ServerDatabase& base, const TableDescription& table)
    : base_(base), layout_(table),
      selection_("SELECT " + base.dialect().names(layout_.recordColumns()) + " FROM " +
                 base.dialect().name(layout_.sqlName())),
      rows_(table), sequences_(table)
{
    for (int index = 0; index <= int(table.indexes.size()); ++index)
        readAhead_.emplace_back(endPlace(table, index), layout_.selectionLength(index),
                                int(longestRunBytes / table.bufferSize + 1),
                                index != 0 && base.dialect().takesArrays());
}

ServerTable::Reading ServerTable::seek(int index, Direction direction, const Place& bound)
{
    const bool forward = direction == Direction::Forward;
    while (true) {
        const RowStore::Hit hit = rows_.seek(index, direction, bound);
        if (hit.place && *hit.place == bound)
            return hit.image;
        const Place reach = readAhead_[index].reach(direction, bound);
        const bool isNearest = hit.place && (forward ? *hit.place <= reach : *hit.place >= reach);
        if (isNearest || readAhead_[index].isEnd(direction, reach))
            return hit.image;
        if (!load(index, direction, readAhead_[index].plan(direction, reach)))
            return std::nullopt;
    }
}

ServerTable::Reading ServerTable::find(int index, const Place& place)
{
    while (true) {
        if (RecordImage image = rows_.find(index, place); !image.isNull())
            return image;
        if (readAhead_[index].reach(Direction::Forward, place) != place)
            return RecordImage();
        if (!load(index, Direction::Forward, readAhead_[index].plan(Direction::Forward, place)))
            return std::nullopt;
    }
}

SqlRequest ServerTable::queryOf(int index, Direction direction, const ReadAhead::Run& run) const
{
    const QString column = base_.dialect().name(layout_.indexColumn(index).name);
    QVariantList lows, highs;
    for (const auto& [low, high] : run.ranges) {
        lows << TableLayout::valueOfPlace(index, low);
        highs << TableLayout::valueOfPlace(index, high);
    }
    if (run.withFollowers)
        return base_.dialect().rowsOfRanges(selection_, column, lows, highs, run.limit);
    return {selection_ + " WHERE " + column + " >= ? AND " + column + " < ? ORDER BY " + column +
                (direction == Direction::Forward ? "" : " DESC") +
                " OFFSET 0 ROWS FETCH NEXT ? ROWS ONLY",
            {lows.front(), highs.front(), run.limit}};
}

bool ServerTable::loadWhole()
{
    const auto whole = [this](int index) {
        return ReadAhead::Run{.ranges = {{Place(), endPlace(description(), index)}},
                              .limit = std::numeric_limits<int>::max()};
    };
    constexpr int byKey = 1;
    constexpr Direction forward = Direction::Forward;
    if (readAhead_[byKey].isEnd(forward, readAhead_[byKey].reach(forward, Place())))
        return true;
    if (!load(byKey, forward, whole(byKey)))
        return false;
    for (int index = 0; index < std::ssize(readAhead_); ++index)
        readAhead_[index].noteLoaded(forward, whole(index), {});
    return true;
}

bool ServerTable::load(int index, Direction direction, const ReadAhead::Run& run)
{
    std::vector<RecordImage> images;
    if (!base_.read(queryOf(index, direction, run),
                    [&](const QSqlQuery& row) { images.push_back(layout_.read(row)); }))
        return false;

    std::vector<Place> places;
    for (const RecordImage& image : images) {
        if (image.isNull()) {
            base_.fail(EngineError::ValueOutOfRange);
            return false;
        }
        places.push_back(placeOf(description(), index, viewOf(image)));
    }
    if (!std::ranges::is_sorted(places))
        std::ranges::sort(places);
    places.erase(std::ranges::unique(places).begin(), places.end());

    // A row whose fields were changed by hand no longer lies where its index column says.
    const auto above = places.end() - std::ranges::lower_bound(places, run.ranges.back().high);
    if (above > int(run.withFollowers) ||
        (!places.empty() && places.front() < run.ranges.front().low)) {
        base_.fail(EngineError::Damaged);
        return false;
    }
    for (const RecordImage& image : images)
        keep(image);
    readAhead_[index].noteLoaded(direction, run, places);
    return true;
}

// What this base has written since wins over what the server sends.
void ServerTable::keep(const RecordImage& image)
{
    const RecordNumber number = numberOf(viewOf(image));
    if (unsent_.contains(number) || !rows_.find(number).isNull())
        return;
    rows_.put(number, image);
    base_.noteKept(image);
}

std::optional<int> ServerTable::count()
{
    if (count_)
        return count_;
    int records = 0;
    const QString table = base_.dialect().name(layout_.sqlName());
    if (!base_.read({"SELECT COUNT(*) FROM " + table + " WHERE NoEnreg > 0", {}},
                    [&](const QSqlQuery& row) { records = row.value(0).toInt(); }))
        return std::nullopt;
    for (const auto& [number, stored] : unsent_)
        records += int(stored.isNull()) - int(rows_.find(number).isNull());
    return count_ = records;
}

// No other workstation writes during a transaction, so what memory says of a key is the truth.
bool ServerTable::isAcceptable(RecordView record, const RecordImage& before)
{
    for (int index = 1; index <= int(description().indexes.size()); ++index) {
        if (!decidesUniqueness(description(), index))
            continue;
        const Place place = placeOf(description(), index, record);
        if (!before.isNull() && place == placeOf(description(), index, viewOf(before)))
            continue;
        const Reading holder = find(index, place);
        if (!holder || (!holder->isNull() && numberOf(viewOf(*holder)) != numberOf(record)))
            return false;
    }
    return layout_.tableOf(record).has_value();
}

// The record of the other file of a shared row.
ServerTable::Reading ServerTable::findLinked(const SharedRow::Side& ours,
                                             const SharedRow::Side& theirs, RecordView record)
{
    RecordImage key(qsizetype(theirs.table.bufferSize), '\0');
    if (!setUnsignedValue(theirs.link(), bytesToFill(key), unsignedValue(ours.link(), record)))
        return RecordImage();
    return base_.table(theirs.table)
        .find(theirs.index, placeOf(theirs.table, theirs.index, viewOf(key)));
}

bool ServerTable::hasHost(RecordView record)
{
    const SharedRow* row = layout_.asGuest();
    return !row || !findLinked(row->guest, row->host, record).value_or(RecordImage()).isNull();
}

bool ServerTable::keepsLink(RecordView before, RecordView after) const
{
    const SharedRow* host = layout_.asHost();
    const SharedRow* guest = layout_.asGuest();
    if (!host && !guest)
        return true;
    const FieldDescription& link = host ? host->host.link() : guest->guest.link();
    return unsignedValue(link, before) == unsignedValue(link, after);
}

bool ServerTable::removeGuest(RecordView record)
{
    const SharedRow* row = layout_.asHost();
    const Reading guest = row ? findLinked(row->host, row->guest, record) : RecordImage();
    if (guest && !guest->isNull())
        base_.write(base_.table(row->guest.table), *guest, {});
    return guest.has_value();
}

bool ServerTable::create(RecordBytes record, bool keepNumber)
{
    if (!loadSequences())
        return false;
    if (!sequences_.giveNextValues(record, keepNumber)) {
        base_.fail(EngineError::CounterExhausted);
        return false;
    }
    cutLongStrings(description(), record);
    if (!isAcceptable(record) || !hasHost(record))
        return false;
    sequences_.raise(record);
    base_.write(*this, {}, imageOf(record));
    return true;
}

bool ServerTable::modify(RecordBytes record)
{
    cutLongStrings(description(), record);
    const Reading current = find(0, placeOfNumber(numberOf(record)));
    if (!current || current->isNull())
        return false;
    if (std::ranges::equal(record, viewOf(*current)))
        return true;
    if (!keepsLink(viewOf(*current), record) || !isAcceptable(record, *current) ||
        (sequences_.hasCounters() && !loadSequences()))
        return false;
    if (sequences_.hasCounters())
        sequences_.raise(record);
    base_.write(*this, *current, imageOf(record));
    return true;
}

RecordImage ServerTable::remove(RecordNumber number)
{
    const RecordImage current = find(0, placeOfNumber(number)).value_or(RecordImage());
    if (current.isNull() || !removeGuest(viewOf(current)))
        return {};
    base_.write(*this, current, {});
    return current;
}

void ServerTable::replace(const RecordImage& current, const RecordImage& wanted)
{
    const RecordNumber number = numberOf(viewOf(current.isNull() ? wanted : current));
    unsent_.try_emplace(number, current);
    rows_.put(number, wanted);
    if (count_)
        *count_ += int(current.isNull()) - int(wanted.isNull());
    ++writeCount_;
}

bool ServerTable::sendWrites()
{
    if (unsent_.empty())
        return true;
    if (const SharedRow* row = layout_.asGuest(); row && !base_.table(row->host.table).sendWrites())
        return false;

    std::vector<RowChange> rows;
    std::vector<RecordChange> changes;
    for (const auto& [number, stored] : std::exchange(unsent_, {})) {
        const RecordImage wanted = rows_.find(number);
        if (wanted == stored)
            continue;
        const Operation operation = stored.isNull()   ? Operation::Create
                                    : wanted.isNull() ? Operation::Delete
                                                      : Operation::Modify;
        changes.push_back({0, description().number(), operation, number});
        rows.push_back({stored, wanted});
    }
    base_.noteChanges(changes);
    return writeRows(rows) && saveSequences();
}

bool ServerTable::loadSequences()
{
    if (sequencesLoaded_)
        return true;
    return sequencesLoaded_ = std::ranges::all_of(sequences_, [&](Sequences::Sequence& sequence) {
               return base_.read({"SELECT Dernier FROM T_COMPTEURS WHERE Compteur = ?",
                                  {counterKey(description(), sequence.name())}},
                                 [&](const QSqlQuery& row) {
                                     sequence = {sequence.field, row.value(0).toUInt()};
                                 });
           });
}

bool ServerTable::saveSequences()
{
    SqlScript script;
    for (Sequences::Sequence& sequence : sequences_) {
        if (std::exchange(sequence.changed, false) && sequencesLoaded_)
            script.push_back(
                {"UPDATE T_COMPTEURS SET Dernier = ? WHERE Compteur = ?",
                 {qint64(sequence.highest), counterKey(description(), sequence.name())}});
    }
    return base_.change(script, int(script.size()));
}

bool ServerTable::append(std::vector<RecordImage> records)
{
    std::vector<RowChange> rows;
    for (RecordImage& record : records) {
        cutLongStrings(description(), bytesToFill(record));
        if (!layout_.tableOf(viewOf(record)))
            return false;
        rows.push_back({{}, std::move(record)});
    }
    const SharedRow* shared = layout_.asGuest();
    const bool stored = (!shared || base_.table(shared->host.table).sendWrites()) && sendWrites() &&
                        writeRows(rows);
    forget();
    ++writeCount_;
    return stored;
}

bool ServerTable::writeRows(const std::vector<RowChange>& rows)
{
    return std::ranges::all_of(
        writeSteps(layout_, base_.dialect(), rows),
        [this](const WriteStep& step) { return base_.change(step.statements, step.rows); });
}

bool ServerTable::continueSequences(const Sequences& other)
{
    if (!loadSequences())
        return false;
    sequences_.continueFrom(other);
    return saveSequences();
}

std::optional<Sequences> ServerTable::sequences()
{
    return loadSequences() ? std::optional(sequences_) : std::nullopt;
}

void ServerTable::forget()
{
    rows_.clear();
    unsent_.clear();
    for (ReadAhead& index : readAhead_)
        index.forget();
    count_.reset();
    sequencesLoaded_ = false;
}

} // namespace ravo
