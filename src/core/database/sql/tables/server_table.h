// One file of a company on a server, shared by every variable that is open on it: the records read
// so far, and the writes that the server has not yet received.
#pragma once

#include "core/database/sequences.h"
#include "core/database/sql/tables/read_ahead.h"
#include "core/database/sql/tables/table_writer.h"

#include <optional>

namespace ravo {

class ServerDatabase;

class ServerTable {
public:
    // A null image when there is no such record; nothing after a failure, which has been reported.
    using Reading = std::optional<RecordImage>;

    ServerTable(ServerDatabase& base, const TableDescription& table);

    const TableDescription& description() const { return layout_.table(); }
    const TableLayout& layout() const { return layout_; }
    // Changes with every write to this table through this base.
    std::uint64_t writeCount() const { return writeCount_; }

    // The first record at the bound or above it; backward, the last one below it.
    Reading seek(int index, Direction direction, const Place& bound);
    Reading find(int index, const Place& place);
    // All records, in one request. False after a failure.
    bool loadWhole();
    std::optional<int> count();

    // These need a transaction. False for a duplicate key, a missing record or a failure. A
    // creation gives the record its counters and, unless it is to keep the one it has, its number.
    bool create(RecordBytes record, bool keepNumber = false);
    bool modify(RecordBytes record);
    // For copies of whole files, in the outermost transaction: stores records under their own
    // numbers. They go straight to the server, which checks their keys, and memory keeps none of
    // them.
    bool append(std::vector<RecordImage> records);
    bool continueSequences(const Sequences& other);
    // The highest numbers ever given; nothing after a failure.
    std::optional<Sequences> sequences();
    // Answers what was deleted. The guest of a shared row goes with its host.
    RecordImage remove(RecordNumber number);

    // For the base. Either image may be null.
    void replace(const RecordImage& current, const RecordImage& wanted);
    bool hasUnsentWrites() const { return !unsent_.empty(); }
    bool sendWrites();
    // Empties the memory, unsent writes included.
    void forget();

private:
    SqlRequest queryOf(int index, Direction direction, const ReadAhead::Run& run) const;
    bool load(int index, Direction direction, const ReadAhead::Run& run);
    void keep(const RecordImage& image);
    bool isAcceptable(RecordView record, const RecordImage& before = {});
    Reading findLinked(const SharedRow::Side& ours, const SharedRow::Side& theirs,
                       RecordView record);
    bool hasHost(RecordView record);
    bool keepsLink(RecordView before, RecordView after) const;
    bool removeGuest(RecordView record);
    bool writeRows(const std::vector<RowChange>& rows);
    bool loadSequences();
    bool saveSequences();

    ServerDatabase& base_;
    const TableLayout layout_;
    const QString selection_;

    RowStore rows_;
    std::vector<ReadAhead> readAhead_;           // by index
    std::map<RecordNumber, RecordImage> unsent_; // what the server still holds for them
    std::optional<int> count_;
    Sequences sequences_;
    bool sequencesLoaded_ = false;
    std::uint64_t writeCount_ = 0;
};

} // namespace ravo
