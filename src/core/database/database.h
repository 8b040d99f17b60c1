// An open base, embedded or on a server: it opens its tables and carries the transaction in
// progress. Nothing here is global, so any number of bases can be open at once. A base and its
// files are used from one thread at a time.
#pragma once

#include "core/database/dictionary.h"
#include "core/database/notifications.h"
#include "core/database/status.h"

#include <QString>

#include <functional>
#include <memory>
#include <vector>

namespace ravo {

class RecordBackend;
class RecordFile;

class Database : public std::enable_shared_from_this<Database> {
public:
    Database();
    virtual ~Database();

    // The number that names this base in a TDescripteurBase; never 0.
    int handle() const { return handle_; }
    static std::shared_ptr<Database> fromHandle(int handle);

    // The base file, or the connection file.
    virtual QString path() const = 0;
    virtual bool isSql() const { return false; }
    virtual bool hasOracleSyntax() const { return false; }
    // The tables as the base holds them: older than the program's until the base is upgraded.
    virtual const Dictionary& dictionary() const = 0;
    // `table` belongs to dictionary().
    virtual std::unique_ptr<RecordBackend> openTable(const TableDescription& table) = 0;
    // Releases the storage and the locks at once. Files left open answer Status::Failed.
    virtual void close() = 0;
    // What other workstations committed, in registered files, since the last call.
    virtual std::vector<RecordChange> pollChanges() { return {}; }

    bool inTransaction() const { return !levels_.empty(); }
    // Runs once the outermost transaction has committed, and never if the work done up to here is
    // rolled back. With no transaction in progress it runs at once.
    void afterCommit(std::function<void()> action);
    // Runs once the outermost transaction is over, whatever its outcome.
    void afterTransaction(std::function<void()> action);

    // For back ends. The storage failed with this code (engine_errors.h): the innermost transaction
    // can no longer commit, and the user is told as soon as no transaction is in progress.
    void fail(int code);
    // While this holds, back ends refuse every write.
    bool transactionFailed() const;

protected:
    // Depth 0 is the real transaction; the others are savepoints. A step that fails calls fail().
    virtual bool begin(int depth) = 0;
    virtual bool commit(int depth) = 0;
    virtual void rollback(int depth) = 0;
    // The storage has rolled everything back by itself: no level can commit any more.
    void failWholeTransaction();

private:
    friend class Transaction;
    struct Level {
        std::size_t earlierActions = 0;
        bool begun = false;
        bool failed = false;
    };

    std::size_t enter();
    bool leave(std::size_t depth, bool keep);
    void runPendingActions();

    int handle_;
    std::vector<Level> levels_;
    std::vector<std::function<void()>> commitActions_;
    std::vector<std::function<void()>> endActions_;
    std::vector<int> errors_;
};

// Opens a table of a base: None when done, CannotOpen when the base has no such structure, and
// BadLayout when its records are not those that the program expects.
Status SOUVRIRSTRUCTURE(const RecordFile& file, int structure, Database& base);
Status SOUVRIRSTRUCTURE(const RecordFile& file, const TableDescription& table, Database& base);

} // namespace ravo
