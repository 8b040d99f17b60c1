// An open base at work: transactions, record locks and changes.
#include "core/database/engine/engine_database.h"

#include "core/database/engine/engine_file.h"
#include "core/database/engine/stored_dictionary.h"
#include "core/database/engine_errors.h"
#include "core/database/write_turn.h"
#include "core/runtime/trace.h"

#include <utility>

namespace ravo {

namespace {

// Byte 0 of the side file has another use.
constexpr std::int64_t turnByte = 1;

std::int64_t lockByte(int structure, RecordNumber number)
{
    return std::int64_t(structure + 1) << 32 | number;
}

} // namespace

EngineDatabase::EngineDatabase() = default;

EngineDatabase::~EngineDatabase() = default;

EngineTable& EngineDatabase::table(const TableDescription& description)
{
    std::unique_ptr<EngineTable>& table = tables_[description.structure];
    if (!table)
        table = std::make_unique<EngineTable>(*this, description);
    return *table;
}

std::unique_ptr<RecordBackend> EngineDatabase::openTable(const TableDescription& description)
{
    if (!connection_.isOpen())
        return nullptr;
    return std::make_unique<EngineFile>(
        std::static_pointer_cast<EngineDatabase>(shared_from_this()), table(description));
}

bool EngineDatabase::failWith(int result)
{
    DEBUGW_EcritTraceEntiers(path_ + " : " + connection_.lastMessage(), result);
    // After some errors SQLite rolls back by itself; later writes must not commit one by one.
    if (!connection_.inTransaction())
        failWholeTransaction();
    ++epoch_;
    fail(sqlite::engineError(result));
    return false;
}

// `statement` is a literal: its address finds it again.
sqlite::Statement& EngineDatabase::control(const char* statement)
{
    sqlite::Statement& prepared = controlStatements_[statement];
    if (!prepared.isPrepared())
        prepared = connection_.prepare(statement);
    return prepared;
}

bool EngineDatabase::run(const char* statement)
{
    return check(control(statement).run());
}

// A transaction of its own, so that the journals of all that follow find the mark in the file. By
// it a backup that is put back is told from the base whose crash left a journal, even after as many
// commits.
int EngineDatabase::markOpening()
{
    if (marked_ || !side_.isOpen())
        return 0;
    const int result = control(writeFirstPage_.c_str()).run();
    marked_ = result == 0;
    return result;
}

// Whoever is next holds the turn while he waits for the write lock. A batch that has just committed
// needs the turn too, and so cannot take the lock again before he wakes.
bool EngineDatabase::beginInTurn()
{
    bool next = false;
    int result = 0;
    const auto attempt = [&] {
        next = next || !side_.isOpen() || side_.lock(turnByte) != SideFile::Outcome::HeldElsewhere;
        if (!next)
            return false;
        connection_.setWaiting(false);
        result = markOpening();
        if (result == 0)
            result = control("BEGIN IMMEDIATE").run();
        connection_.setWaiting(true);
        return !sqlite::isBusy(result);
    };
    const bool served = attempt() || (!WithoutWaiting::inForce() && waitForTurn(attempt));
    if (next && side_.isOpen())
        side_.unlock(turnByte);
    if (!served && !WithoutWaiting::inForce())
        fail(EngineError::Busy);
    return served && check(result);
}

// The write lock is taken at once: two transactions that both read first could never both finish.
bool EngineDatabase::begin(int depth)
{
    changesAtDepth_.resize(depth);
    changesAtDepth_.push_back(log_.pendingCount());
    if (depth > 0)
        return run("SAVEPOINT inner");
    const bool begun = beginInTurn();
    ++epoch_;
    writing_ = false;
    return begun;
}

// Writes the first page, as every commit does in the end: the journal then begins with it, and a
// crash leaves one that tells which state of the base it belongs to.
bool EngineDatabase::beginWriting()
{
    return !inTransaction() || std::exchange(writing_, true) || run(writeFirstPage_.c_str());
}

bool EngineDatabase::commit(int depth)
{
    if (depth > 0)
        return run("RELEASE inner");
    for (const auto& [structure, table] : tables_) {
        if (!table->saveSequences())
            return false;
    }
    // Counted before as well as after: a kill may fall between the commit and its count.
    side_.countCommit();
    if (!check(log_.writePending(connection_)) || !run("COMMIT"))
        return false;
    side_.countCommit();
    forgetTransaction();
    return true;
}

void EngineDatabase::rollback(int depth)
{
    ++epoch_;
    if (depth == 0) {
        if (connection_.inTransaction())
            run("ROLLBACK");
        forgetTransaction();
        return;
    }
    if (connection_.inTransaction() && run("ROLLBACK TO inner") && run("RELEASE inner"))
        log_.forgetFrom(changesAtDepth_[depth]);
    else
        failWholeTransaction();
}

void EngineDatabase::forgetTransaction()
{
    log_.forgetFrom(0);
    for (const auto& [structure, table] : tables_)
        table->forgetSequences();
}

Status EngineDatabase::lock(int structure, RecordNumber number)
{
    const std::int64_t byte = lockByte(structure, number);
    // A base that is open for reading has no side file, and nothing to protect.
    switch (side_.isOpen() ? side_.lock(byte) : SideFile::Outcome::Taken) {
    case SideFile::Outcome::Taken:
        deferredUnlocks_.erase(byte);
        locks_.insert(byte);
        return Status::Done;
    case SideFile::Outcome::HeldElsewhere:
        return Status::Locked;
    case SideFile::Outcome::Failed:
        break;
    }
    fail(EngineError::TooManyLocks);
    return Status::Failed;
}

// Released before the commit, the record could be locked and read elsewhere in its old state.
Status EngineDatabase::unlock(int structure, RecordNumber number)
{
    const std::int64_t byte = lockByte(structure, number);
    if (locks_.erase(byte) == 0 || !side_.isOpen())
        return Status::Done;
    if (!inTransaction())
        return side_.unlock(byte) ? Status::Done : Status::NotUnlocked;
    if (deferredUnlocks_.empty())
        afterTransaction([this] { releaseDeferredLocks(); });
    deferredUnlocks_.insert(byte);
    return Status::Done;
}

void EngineDatabase::releaseDeferredLocks()
{
    for (const std::int64_t byte : std::exchange(deferredUnlocks_, {}))
        side_.unlock(byte);
}

bool EngineDatabase::holdsLock(int structure, RecordNumber number) const
{
    return locks_.contains(lockByte(structure, number));
}

void EngineDatabase::noteChange(int structure, Operation operation, RecordNumber number)
{
    log_.note(structure, operation, number);
}

std::vector<RecordChange> EngineDatabase::pollChanges()
{
    const std::uint64_t commitsNow = commits();
    if (commitsNow == commitsAtLastPoll_ || !connection_.isOpen() || inTransaction())
        return {};
    std::vector<ChangeLog::Entry> entries;
    bool missed = false;
    // The poll runs on a timer, so a failure is not shown: the next one tries again.
    if (log_.readNew(entries, missed) == 0)
        commitsAtLastPoll_ = commitsNow;
    if (missed) {
        entries.clear();
        for (const int structure : registered_)
            entries.push_back({std::uint16_t(structure), Operation::Any, 0});
    }

    std::vector<RecordChange> changes;
    for (const auto& [structure, operation, record] : entries) {
        if (registered_.contains(structure))
            changes.push_back(
                {handle(), dictionary().byStructure(structure)->number(), operation, record});
    }
    return changes;
}

bool EngineDatabase::isSound()
{
    std::int64_t faults = 0;
    return connection_.queryInteger(
               "SELECT count(*) FROM pragma_integrity_check WHERE integrity_check <> 'ok'",
               faults) == 0 &&
           faults == 0;
}

bool EngineDatabase::rebuildIndexes(const TableDescription& table)
{
    return check(connection_.execute(EngineTable::reindexScript(table)));
}

} // namespace ravo
