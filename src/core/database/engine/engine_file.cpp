#include "core/database/engine/engine_file.h"

#include "core/database/engine_errors.h"
#include "core/database/transaction.h"

#include <algorithm>
#include <cstring>

namespace ravo {

namespace {

// Screens refuse to add a record when no place is free, and a base is never full.
constexpr int freePlaces = 500;

// Outside a transaction each run pays for locking the file, about as much as a hundred records.
constexpr std::size_t shortestRun = 8;
constexpr std::size_t longestExpectedRun = 128;
constexpr std::size_t longestRunBytes = 512 * 1024;

void copy(RecordBytes from, RecordBytes to)
{
    std::memcpy(to.data(), from.data(), to.size());
}

bool succeeded(EngineTable::Outcome outcome)
{
    return outcome == EngineTable::Outcome::Done || outcome == EngineTable::Outcome::DoneKeysMoved;
}

} // namespace

EngineFile::EngineFile(std::shared_ptr<EngineDatabase> base, EngineTable& table)
    : base_(std::move(base)), table_(table), rows_(table.description().bufferSize),
      scratch_(table.description().bufferSize)
{
}

bool EngineFile::knowsIndex(int index)
{
    if (index >= 0 && index <= int(table().indexes.size()))
        return true;
    rows_.clear();
    base_->fail(EngineError::UnknownIndex);
    return false;
}

// To call before the read, so that a commit made during it shows in the stamp afterwards.
void EngineFile::startRun(int index, Direction direction)
{
    position_ = 0;
    runIndex_ = index;
    runDirection_ = direction;
    runStamp_ = stamp();
}

// How many records to read ahead for a walk that used all that was read. The lines of one employee
// are about as many as those of the last one, and reading is what costs; any other walk doubles.
std::size_t EngineFile::nextRun() const
{
    if (walked_ == 0)
        return std::max(expected_, shortestRun);
    return walked_ == expected_ ? shortestRun : std::max(2 * rows_.size(), shortestRun);
}

Status EngineFile::deliver(bool read, RecordBytes buffer, Status status)
{
    if (!read)
        return Status::Failed;
    if (!hasCurrent())
        return Status::None;
    copy(rows_[position_], buffer);
    return status;
}

Status EngineFile::start(RecordBytes buffer, int index, Direction direction)
{
    if (!knowsIndex(index))
        return Status::Failed;
    startRun(index, direction);
    return deliver(table_.readFromEnd(index, direction, 1, rows_), buffer, Status::Read);
}

Status EngineFile::step(RecordBytes buffer, int index, Direction direction)
{
    if (!hasCurrent())
        return start(buffer, index, direction);
    const bool sameRun = index == runIndex_ && direction == runDirection_ && runStamp_ == stamp();
    if (sameRun && position_ + 1 < rows_.size()) {
        ++position_;
        ++walked_;
        return deliver(true, buffer, Status::Read);
    }
    if (!knowsIndex(index))
        return Status::Failed;

    // A walk that was disturbed gets what it used.
    const std::size_t wanted = sameRun ? nextRun() : position_ + 1;
    ++walked_;
    const std::size_t limit = std::min(wanted, longestRunBytes / buffer.size() + 1);
    const RecordBytes current = rows_[position_];
    startRun(index, direction);
    return deliver(table_.readPast(index, direction, current, limit, rows_), buffer, Status::Read);
}

Status EngineFile::first(RecordBytes buffer, int index)
{
    return start(buffer, index, Direction::Forward);
}

Status EngineFile::last(RecordBytes buffer, int index)
{
    return start(buffer, index, Direction::Backward);
}

Status EngineFile::next(RecordBytes buffer, int index)
{
    return step(buffer, index, Direction::Forward);
}

Status EngineFile::previous(RecordBytes buffer, int index)
{
    return step(buffer, index, Direction::Backward);
}

Status EngineFile::search(RecordBytes buffer, int index, bool)
{
    if (!knowsIndex(index))
        return Status::Failed;
    startRun(index, Direction::Forward);
    if (walked_ != 0)
        expected_ = std::min(std::exchange(walked_, 0), longestExpectedRun);
    if (index == 0)
        return deliver(table_.readNumber(positionOf(buffer), rows_), buffer, Status::Done);
    bool exact = false;
    const bool read = table_.readAtKey(index, buffer, rows_, exact);
    return deliver(read, buffer, exact ? Status::Done : Status::Read);
}

void EngineFile::standOn(RecordBytes record)
{
    rows_.clear();
    position_ = 0;
    copy(record, rows_.append());
}

// A write made outside any transaction is one by itself.
template <typename Change>
EngineFile::Outcome EngineFile::write(Operation operation, RecordBytes record, Change change)
{
    std::optional<Transaction> alone;
    if (!base_->inTransaction())
        alone.emplace(*base_);
    if (base_->transactionFailed())
        return Outcome::Failed;

    const Outcome outcome = change();
    if (!succeeded(outcome))
        return outcome;
    if (notificationNumber() != noNotification)
        base_->noteChange(table().structure, operation, positionOf(record));
    return !alone || alone->commit() ? outcome : Outcome::Failed;
}

Status EngineFile::create(RecordBytes buffer, WriteMode)
{
    // A refused record must not keep the number and counters that it was about to get.
    scratch_.clear();
    const RecordBytes record = scratch_.append();
    copy(buffer, record);
    if (!succeeded(write(Operation::Create, record, [&] { return table_.create(record); })))
        return Status::Refused;
    copy(record, buffer);
    standOn(record);
    return Status::Done;
}

// Rewriting the current record in place, or deleting it, changes nothing to the records that were
// read ahead: the run goes on. Any other write shows in the stamp and ends it.
Status EngineFile::modify(RecordBytes buffer, WriteMode)
{
    const Outcome outcome = write(Operation::Modify, buffer, [&] { return table_.modify(buffer); });
    if (!succeeded(outcome))
        return Status::RewriteRefused;
    if (outcome == Outcome::Done && currentRecord() == positionOf(buffer)) {
        copy(buffer, rows_[position_]);
        ++runStamp_.writes;
    } else {
        standOn(buffer);
    }
    return Status::Done;
}

Status EngineFile::remove(RecordBytes buffer, WriteMode)
{
    const RecordNumber number = positionOf(buffer);
    const bool isCurrent = currentRecord() == number;
    const Outcome outcome = write(Operation::Delete, buffer, [&] {
        // The walk resumes from the keys that were stored, whatever the buffer holds.
        if (!isCurrent && !table_.readNumber(number, scratch_))
            return Outcome::Failed;
        return table_.remove(number);
    });
    if (!succeeded(outcome))
        return Status::Refused;

    if (isCurrent)
        ++runStamp_.writes;
    else
        standOn(scratch_[0]);
    if (holdsLock(number)) {
        base_->afterCommit([base = base_.get(), structure = table().structure, number] {
            base->unlock(structure, number);
        });
    }
    return Status::None;
}

FileCounts EngineFile::counts(bool)
{
    const std::optional<int> used = table_.count();
    return used ? FileCounts{freePlaces, *used} : FileCounts{.failed = true};
}

RecordNumber EngineFile::currentRecord() const
{
    return hasCurrent() ? RecordNumber(positionOf(rows_[position_])) : 0;
}

Status EngineFile::lock(RecordBytes buffer, RecordNumber number)
{
    const bool alreadyHeld = holdsLock(number);
    const Status locking = base_->lock(table().structure, number);
    if (locking != Status::Done)
        return locking;

    const bool read = table_.readNumber(number, scratch_);
    if (scratch_.size() == 0) {
        if (!alreadyHeld)
            unlock(number);
        return read ? Status::Gone : Status::Failed;
    }
    standOn(scratch_[0]);
    return deliver(true, buffer, Status::Done);
}

Status EngineFile::unlock(RecordNumber number)
{
    return base_->unlock(table().structure, number);
}

bool EngineFile::holdsLock(RecordNumber number) const
{
    return base_->holdsLock(table().structure, number);
}

void EngineFile::setNotificationNumber(int number)
{
    if (number == noNotification)
        return RecordBackend::setNotificationNumber(number);
    RecordBackend::setNotificationNumber(table().number());
    base_->registerFile(table().structure);
}

} // namespace ravo
