// One dictionary table in SQLite, shared by every file variable that is open on it.
//
// A row is the record number, one column for each key, and the record's data as a blob. Each key
// column has a unique index; where the dictionary allows duplicates the stored key ends with the
// record number. Any position in an index is thus one string of bytes, found by one seek.
#pragma once

#include "core/database/dictionary.h"
#include "core/database/engine/sqlite.h"
#include "core/database/record_file.h"
#include "core/database/sequences.h"

#include <optional>
#include <string>
#include <vector>

namespace ravo {

class EngineDatabase;

// Whole buffers laid end to end.
class RecordRows {
public:
    explicit RecordRows(std::size_t bufferSize) : bufferSize_(bufferSize) {}

    std::size_t size() const { return size_; }
    void clear() { size_ = 0; }
    RecordBytes operator[](std::size_t row) { return {&bytes_[row * bufferSize_], bufferSize_}; }
    RecordBytes append()
    {
        if (bytes_.size() < (size_ + 1) * bufferSize_)
            bytes_.resize((size_ + 1) * bufferSize_);
        return (*this)[size_++];
    }

private:
    std::size_t bufferSize_;
    std::size_t size_ = 0;
    std::vector<std::uint8_t> bytes_;
};

class EngineTable {
public:
    using Record = std::span<const std::uint8_t>;
    enum class Direction { Forward, Backward };
    enum class Outcome { Done, DoneKeysMoved, Refused, Failed };

    static std::string creationScript(const TableDescription& table);
    // Whether a base keeps such a table under that name.
    static bool isNameOf(const TableDescription& table, std::string_view name);
    static std::string reindexScript(const TableDescription& table);
    static const char* sequencesScript();

    EngineTable(EngineDatabase& base, const TableDescription& table);

    const TableDescription& description() const { return table_; }
    // Changes with every write to this table through this base.
    std::uint64_t writeCount() const { return writeCount_; }

    // Each replaces `rows` by up to `limit` records. On false the failure has been reported.
    bool readFromEnd(int index, Direction direction, std::size_t limit, RecordRows& rows);
    // `record` may be one of `rows`.
    bool readPast(int index, Direction direction, Record record, std::size_t limit,
                  RecordRows& rows);
    // The first record whose key is not below that of `record`.
    bool readAtKey(int index, Record record, RecordRows& rows, bool& exact);
    bool readNumber(RecordNumber number, RecordRows& rows);
    std::optional<int> count();

    // These need a transaction. A creation gives the record its counters and, unless it is to keep
    // the one it has, its number.
    Outcome create(RecordBytes record, bool keepNumber = false);
    Outcome modify(RecordBytes record);
    Outcome remove(RecordNumber number);
    bool continueSequences(const Sequences& other);
    // The highest numbers ever given; nothing after a failure.
    std::optional<Sequences> sequences();

    // The base calls these when a transaction ends, and when it closes.
    bool saveSequences();
    void forgetSequences() { sequencesLoaded_ = false; }
    void releaseStatements();

private:
    using Sequence = Sequences::Sequence;
    struct Statements {
        std::vector<sqlite::Statement> forward, backward; // by index
        sqlite::Statement byNumber, count, insert, rewrite, move, remove, load, save;
    };

    sqlite::Statement& seek(int index, Direction direction);
    sqlite::Statement& prepared(sqlite::Statement& statement,
                                std::string (*text)(const TableDescription&));
    bool readRows(sqlite::Statement& query, std::size_t limit, RecordRows& rows, auto isSound);
    bool readByNumbers(Direction direction, std::int64_t bound, std::size_t limit,
                       RecordRows& rows);
    bool readByKeys(int index, Direction direction, std::size_t limit, RecordRows& rows);
    void buildStoredKey(int index, Record record, std::string& key) const;
    void buildStoredKeys(Record record);
    Outcome write(sqlite::Statement& statement, Record record);
    Outcome outcomeOf(int result);
    bool loadSequences();

    EngineDatabase& base_;
    const TableDescription& table_;
    Statements statements_;
    Sequences sequences_;
    bool sequencesLoaded_ = false;
    std::uint64_t writeCount_ = 0;
    std::vector<std::string> keys_; // work areas, kept to spare allocations
    std::string bound_;
    std::string foundKey_;
    std::string previousKey_;
};

} // namespace ravo
