#include "core/database/sql/tables/server_file.h"

#include "core/database/engine_errors.h"
#include "core/database/keys.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/sql/write_count.h"
#include "core/database/transaction.h"

#include <algorithm>

namespace ravo {

namespace {

// Screens refuse to add a record when no place is free, and a base is never full.
constexpr int freePlaces = 500;

std::atomic<std::uint64_t> writeCount = 0;

// Where the records that have this key begin.
Place firstPlaceOfKey(const TableDescription& table, int index, RecordView record)
{
    Place place = keyOf(table, index, record);
    place.resize(placeLength(table, index));
    return place;
}

bool holdsRecord(const ServerTable::Reading& reading)
{
    return reading && !reading->isNull();
}

} // namespace

ServerFile::ServerFile(std::shared_ptr<ServerDatabase> base, ServerTable& table)
    : base_(std::move(base)), table_(table)
{
    if (base_->loadingRequests().existFor(table.description()))
        mapping_ = makeMapping(table.description());
}

PrivateCopy& ServerFile::copy()
{
    return copy_ ? *copy_ : copy_.emplace(*base_, table_);
}

bool ServerFile::refresh(Freshness freshness)
{
    if (loadMode_ == LoadMode::Whole && copy_ && copy_->hasRequest() && copy_->isLoaded())
        return !base_->transactionFailed();
    return base_->refresh(freshness) && (!copy_ || copy_->refresh());
}

// A failure has been reported, and the next read fails too.
void ServerFile::readWhole()
{
    if (!copy_ && !mapping_ && refresh(Freshness::Read))
        table_.loadWhole();
}

void ServerFile::prepare(std::shared_ptr<SharedQuery> query)
{
    copy().prepare(std::move(query));
    if (mapping_)
        mapping_->MarquePreparation();
}

void ServerFile::DepannageRequete(RecordView record, int index, bool searching)
{
    if (!mapping_ || index == 0)
        return;
    const LoadMode mode = mapping_->ControleSelection(record, index, loadMode_);
    if (mode == LoadMode::None)
        return;
    loadMode_ = mode;
    const SqlRequest request = base_->loadingRequests().ChargeFileDepannageRequete(
        *mapping_, loadMode_, record, index, searching);
    // A selective file that has only its complete request is given it again at each read.
    if (!copy_ || !copy_->runs(request))
        prepare(request);
}

bool ServerFile::startRead(int index, Freshness freshness)
{
    hasRead_ = true;
    if (index >= 0 && index <= int(indexed().indexes.size()))
        return refresh(freshness);
    base_->fail(EngineError::UnknownIndex);
    return false;
}

ServerFile::Reading ServerFile::seek(int index, Direction direction, const Place& bound)
{
    return copy_ ? copy_->rows().seek(index, direction, bound).image
                 : table_.seek(index, direction, bound);
}

ServerFile::Reading ServerFile::find(RecordNumber number)
{
    return copy_ ? copy_->rows().find(number) : table_.find(0, placeOfNumber(number));
}

void ServerFile::moveTo(const RecordImage& record)
{
    current_ = asRead_ = record;
    readAt_ = {table_.writeCount(), base_->rollbackCount()};
}

// The record that the buffer was changed from. Once this program has written to the table, or taken
// writes back, a rewrite replaces the whole record, as on the engine.
RecordImage ServerFile::asRead(RecordNumber number)
{
    if (!asRead_.isNull() && numberOf(viewOf(asRead_)) == number &&
        readAt_ == std::pair(table_.writeCount(), base_->rollbackCount()))
        return asRead_;
    return copy_ ? copy_->rows().find(number) : RecordImage();
}

Status ServerFile::deliver(const Reading& reading, RecordBytes buffer, Status status)
{
    moveTo(reading.value_or(RecordImage()));
    if (current_.isNull())
        return reading ? Status::None : Status::Failed;
    std::ranges::copy(viewOf(current_), buffer.begin());
    return status;
}

Status ServerFile::step(RecordBytes buffer, int index, Direction direction, bool fromCurrent)
{
    DepannageRequete(buffer, index, false);
    if (!startRead(index, fromCurrent ? Freshness::Step : Freshness::Read))
        return deliver(std::nullopt, buffer, Status::Failed);
    const bool forward = direction == Direction::Forward;
    Place bound;
    if (fromCurrent) {
        bound = placeOf(indexed(), index, viewOf(current_));
        if (forward)
            bound = placeAfter(std::move(bound));
    } else if (!forward) {
        bound = endPlace(indexed(), index);
    }
    return deliver(seek(index, direction, bound), buffer, Status::Read);
}

Status ServerFile::first(RecordBytes buffer, int index)
{
    return step(buffer, index, Direction::Forward, false);
}

Status ServerFile::last(RecordBytes buffer, int index)
{
    return step(buffer, index, Direction::Backward, false);
}

Status ServerFile::next(RecordBytes buffer, int index)
{
    return step(buffer, index, Direction::Forward, !current_.isNull());
}

Status ServerFile::previous(RecordBytes buffer, int index)
{
    return step(buffer, index, Direction::Backward, !current_.isNull());
}

ServerFile::Reading ServerFile::seekKey(int index, RecordView wanted)
{
    return index == 0 ? find(numberOf(wanted))
                      : seek(index, Direction::Forward, firstPlaceOfKey(indexed(), index, wanted));
}

bool ServerFile::hasKey(const Reading& reading, int index, RecordView wanted) const
{
    return holdsRecord(reading) && (index == 0 || keyOf(indexed(), index, viewOf(*reading)) ==
                                                      keyOf(indexed(), index, wanted));
}

// The records of this key that a request left out join its rows.
bool ServerFile::addFromTable(int index, RecordView wanted)
{
    Reading stored = index == 0 ? table_.find(0, placeOfNumber(numberOf(wanted)))
                                : table_.seek(index, Direction::Forward,
                                              firstPlaceOfKey(table(), index, wanted));
    while (hasKey(stored, index, wanted)) {
        copy_->rows().put(numberOf(viewOf(*stored)), *stored);
        if (index == 0)
            break;
        stored = table_.seek(index, Direction::Forward,
                             placeAfter(placeOf(table(), index, viewOf(*stored))));
    }
    return stored.has_value();
}

Status ServerFile::search(RecordBytes buffer, int index, bool reloadOnMiss)
{
    DepannageRequete(buffer, index, true);
    if (!startRead(index, Freshness::Read))
        return deliver(std::nullopt, buffer, Status::Failed);
    Reading reading = seekKey(index, buffer);
    if (reloadOnMiss && copy_ && copy_->hasRequest() && index <= int(table().indexes.size()) &&
        !hasKey(reading, index, buffer))
        reading = addFromTable(index, buffer) ? seekKey(index, buffer) : std::nullopt;
    return deliver(reading, buffer, hasKey(reading, index, buffer) ? Status::Done : Status::Read);
}

// A write made outside any transaction is one by itself. `change` writes to the table and answers
// whether it did; a write in memory has only the copy to prepare.
template <typename Change>
bool ServerFile::write(WriteMode mode, Change change)
{
    if (mode != WriteMode::Normal) {
        if (mapping_)
            mapping_->MarquePreparation();
        return base_->refresh() && copy().refresh();
    }
    std::optional<Transaction> alone;
    if (!base_->inTransaction())
        alone.emplace(*base_);
    if (base_->transactionFailed() || !refresh())
        return false;
    // A refusal has nothing to undo, and a rollback would empty the memory.
    const bool changed = change();
    return (!alone || alone->commit()) && changed;
}

Status ServerFile::create(RecordBytes buffer, WriteMode mode)
{
    // A refused record must not keep the number and counters that it was about to get.
    RecordImage record = imageOf(buffer);
    if (!write(mode, [&] { return table_.create(bytesToFill(record)); }))
        return Status::Failed;
    if (mode != WriteMode::Normal)
        positionOf(bytesToFill(record)) = copy_->newNumber();
    if (copy_)
        copy_->noteWrite(numberOf(viewOf(record)), record);
    return deliver(record, buffer, Status::Done);
}

// The other fields stay as they are stored: another workstation may have changed them meanwhile,
// and a request may have left them out or filled them from elsewhere.
bool ServerFile::rewriteChangedFields(RecordBytes wanted)
{
    Reading stored = table_.find(0, placeOfNumber(numberOf(wanted)));
    if (!holdsRecord(stored))
        return false;
    const RecordImage earlier = asRead(numberOf(wanted));
    if (earlier.isNull() || earlier == *stored)
        return table_.modify(wanted);
    cutLongStrings(table(), wanted);
    const RecordBytes record = bytesToFill(*stored);
    const RecordView before = viewOf(earlier);
    for (const FieldDescription& field : table().fields) {
        const RecordView value = wanted.subspan(field.offset, field.size);
        if (!std::ranges::equal(value, before.subspan(field.offset, field.size)))
            std::ranges::copy(value, &record[field.offset]);
    }
    return table_.modify(record);
}

// Nothing after a failure.
std::optional<bool> ServerFile::isUnchanged(RecordView record)
{
    const Reading stored =
        refresh() ? table_.find(0, placeOfNumber(numberOf(record))) : std::nullopt;
    if (!stored)
        return std::nullopt;
    const RecordImage earlier = asRead(numberOf(record));
    return !stored->isNull() &&
           std::ranges::equal(record, viewOf(earlier.isNull() ? *stored : earlier));
}

Status ServerFile::modify(RecordBytes buffer, WriteMode mode)
{
    const RecordNumber number = numberOf(buffer);
    // A rewrite that changes nothing must not wait for the writers, nor hold them up.
    if (mode == WriteMode::Normal && !base_->inTransaction()) {
        const std::optional<bool> unchanged = isUnchanged(buffer);
        if (unchanged != false)
            return unchanged ? deliver(imageOf(buffer), buffer, Status::Done) : Status::Failed;
    }
    if (!write(mode, [&] { return rewriteChangedFields(buffer); }) ||
        (mode != WriteMode::Normal && copy_->rows().find(number).isNull()))
        return Status::Failed;
    current_ = imageOf(buffer);
    if (mode == WriteMode::Normal)
        moveTo(current_);
    if (copy_)
        copy_->noteWrite(number, current_);
    return Status::Done;
}

Status ServerFile::remove(RecordBytes buffer, WriteMode mode)
{
    const RecordNumber number = numberOf(buffer);
    RecordImage deleted;
    if (!write(mode, [&] { return !(deleted = table_.remove(number)).isNull(); }))
        return Status::Failed;
    if (copy_) {
        if (const RecordImage asRead = copy_->rows().find(number); !asRead.isNull())
            deleted = asRead;
        copy_->noteWrite(number, {});
    }
    if (deleted.isNull())
        return Status::Failed;

    // The walk resumes from the keys that were stored, whatever the buffer holds.
    if (currentRecord() != number)
        current_ = deleted;
    if (mode == WriteMode::Normal && holdsLock(number)) {
        base_->afterCommit([base = base_.get(), structure = table().structure, number] {
            base->unlock(structure, number);
        });
    }
    return Status::None;
}

FileCounts ServerFile::counts(bool inDatabase)
{
    std::optional<int> used;
    if (refresh(Freshness::Read))
        used = copy_ && !inDatabase ? copy_->rows().size() : table_.count();
    return used ? FileCounts{freePlaces, *used} : FileCounts{.failed = true};
}

RecordNumber ServerFile::currentRecord() const
{
    return current_.isNull() ? 0 : numberOf(viewOf(current_));
}

Status ServerFile::lock(RecordBytes buffer, RecordNumber number)
{
    const bool alreadyHeld = holdsLock(number);
    const Status locking = base_->lock(table().structure, number);
    if (locking != Status::Done)
        return locking;

    Reading reading = refresh() ? find(number) : std::nullopt;
    if (copy_ && reading && reading->isNull())
        reading = table_.find(0, placeOfNumber(number));
    if (holdsRecord(reading))
        return deliver(reading, buffer, Status::Done);
    if (!alreadyHeld)
        unlock(number);
    return reading ? Status::Gone : Status::Failed;
}

Status ServerFile::unlock(RecordNumber number)
{
    return base_->unlock(table().structure, number);
}

bool ServerFile::holdsLock(RecordNumber number) const
{
    return base_->holdsLock(table().structure, number);
}

void ServerFile::setNotificationNumber(int number)
{
    if (number != noNotification) {
        number = table().number();
        base_->registerFile(number);
    }
    RecordBackend::setNotificationNumber(number);
}

void ServerFile::prepare(const SqlRequest& request)
{
    if (!request.isEmpty())
        prepare(std::make_shared<SharedQuery>(SharedQuery{request}));
}

void ServerFile::prepareBatch(std::span<const RecordFile> files, const SqlRequest& request)
{
    if (request.isEmpty())
        return;
    const auto query = std::make_shared<SharedQuery>(SharedQuery{request});
    for (const RecordFile& file : files) {
        if (file.database() == base_.get())
            static_cast<ServerFile&>(file.backend()).prepare(query);
    }
}

QVariant ServerFile::valueOf(const SqlRequest& request)
{
    const std::optional<QVariant> value = base_->queryValue(request);
    if (!value)
        FixeStatutFichier(Status::Failed);
    return value.value_or(QVariant());
}

bool ServerFile::prepareBoolean(const SqlRequest& request)
{
    return valueOf(request).toBool();
}

double ServerFile::prepareDouble(const SqlRequest& request)
{
    return valueOf(request).toDouble();
}

void ServerFile::runProcedure(const SqlRequest& request)
{
    if (!base_->execute(request))
        FixeStatutFichier(Status::Failed);
}

void ServerFile::keyCondition(RecordBytes buffer, bool onFile, SqlRequest& condition)
{
    const int index = onFile ? 1 : 0;
    if (onFile ? table().indexes.empty() : numberOf(buffer) == 0)
        return;
    const TableLayout& layout = table_.layout();
    const SqlDialect& dialect = base_->dialect();
    condition = {dialect.name(layout.sqlName()) + '.' +
                     dialect.name(layout.indexColumn(index).name) + " = ?",
                 {TableLayout::valueOfPlace(index, placeOf(table(), index, buffer))}};
}

void ServerFile::setFollowUp(std::uint8_t kinds, int target)
{
    followedKinds_ = kinds;
    followedAs_ = target;
}

std::uint64_t serverWrites()
{
    return writeCount;
}

void ServerFile::followUp(const RecordFile& file, Operation operation)
{
    ++writeCount;
    const std::uint8_t kind = operation == Operation::Create   ? FollowUp::Creation
                              : operation == Operation::Modify ? FollowUp::Modification
                                                               : FollowUp::Deletion;
    if (CrochetApresEcritureSQL && followedKinds_ & (kind | FollowUp::Everything))
        CrochetApresEcritureSQL(followedAs_, operation, file);
}

void ServerFile::addIndex(std::span<const int> fieldNumbers)
{
    copy().addIndex(fieldNumbers);
}

void ServerFile::deleteIndex(int index)
{
    if (copy_)
        copy_->deleteIndex(index);
}

} // namespace ravo
