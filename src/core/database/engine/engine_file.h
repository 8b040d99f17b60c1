// The engine's side of a file variable: its cursor.
//
// No statement stays open between two verbs, since it would keep other workstations from
// committing. A walk reads a growing run of records ahead instead, and uses it for as long as
// nothing has been written; after that it seeks again from the record that it is on.
#pragma once

#include "core/database/engine/engine_database.h"
#include "core/database/engine/engine_table.h"
#include "core/database/record_backend.h"

namespace ravo {

class EngineFile : public RecordBackend {
public:
    EngineFile(std::shared_ptr<EngineDatabase> base, EngineTable& table);

    const TableDescription& table() const override { return table_.description(); }
    Database* database() const override { return base_.get(); }

    Status first(RecordBytes buffer, int index) override;
    Status last(RecordBytes buffer, int index) override;
    Status next(RecordBytes buffer, int index) override;
    Status previous(RecordBytes buffer, int index) override;
    Status search(RecordBytes buffer, int index, bool reloadOnMiss) override;
    Status create(RecordBytes buffer, WriteMode mode) override;
    Status modify(RecordBytes buffer, WriteMode mode) override;
    Status remove(RecordBytes buffer, WriteMode mode) override;
    FileCounts counts(bool inDatabase) override;

    RecordNumber currentRecord() const override;
    Status lock(RecordBytes buffer, RecordNumber number) override;
    Status unlock(RecordNumber number) override;
    bool holdsLock(RecordNumber number) const override;
    void setNotificationNumber(int number) override;

private:
    using Direction = EngineTable::Direction;
    using Outcome = EngineTable::Outcome;

    // What was read is still true while this is unchanged.
    struct Stamp {
        std::uint64_t rollbacksAndBegins = 0;
        std::uint64_t commits = 0;
        std::uint64_t writes = 0;
        bool operator==(const Stamp&) const = default;
    };

    Stamp stamp() const { return {base_->epoch(), base_->commits(), table_.writeCount()}; }
    bool hasCurrent() const { return position_ < rows_.size(); }
    bool knowsIndex(int index);
    void startRun(int index, Direction direction);
    std::size_t nextRun() const;
    Status deliver(bool read, RecordBytes buffer, Status status);
    Status start(RecordBytes buffer, int index, Direction direction);
    Status step(RecordBytes buffer, int index, Direction direction);
    void standOn(RecordBytes record);
    template <typename Change>
    Outcome write(Operation operation, RecordBytes record, Change change);

    std::shared_ptr<EngineDatabase> base_;
    EngineTable& table_;

    // rows_[position_] is the current record, kept even once deleted; the rest was read ahead.
    mutable RecordRows rows_;
    std::size_t position_ = 0;
    int runIndex_ = 0;
    Direction runDirection_ = Direction::Forward;
    Stamp runStamp_;
    std::size_t walked_ = 0; // steps since the last search
    std::size_t expected_ = 0;
    RecordRows scratch_;
};

} // namespace ravo
