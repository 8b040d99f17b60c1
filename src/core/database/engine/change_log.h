// Tells the other users of a base what was committed. A transaction's changes are gathered in
// memory and written, as one row, inside the transaction itself: what is rolled back is never told.
// Answers are SQLite's codes.
#pragma once

#include "core/database/dictionary.h"
#include "core/database/engine/sqlite.h"
#include "core/database/status.h"

#include <optional>
#include <vector>

namespace ravo {

class ChangeLog {
public:
    struct Entry {
        std::uint16_t structure;
        Operation operation;
        RecordNumber record;
    };

    static const char* creationScript();
    // Only what is committed from now on will be read.
    int start(sqlite::Connection& connection);

    void note(int structure, Operation operation, RecordNumber record)
    {
        pending_.push_back({std::uint16_t(structure), operation, record});
    }
    std::size_t pendingCount() const { return pending_.size(); }
    void forgetFrom(std::size_t count) { pending_.resize(count); }
    int writePending(sqlite::Connection& connection);

    // The entries that others wrote since the last reading. `missed` is set when some were already
    // dropped from the log.
    int readNew(std::vector<Entry>& entries, bool& missed);

private:
    std::vector<Entry> summary() const;

    std::int64_t origin_ = 0;
    std::int64_t lastRead_ = 0;
    std::vector<Entry> pending_;
    sqlite::Statement insert_;
    sqlite::Statement prune_;
    sqlite::Statement select_;
};

} // namespace ravo
