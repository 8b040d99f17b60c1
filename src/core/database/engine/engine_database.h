// The embedded engine: one SQLite file for a base, with a rollback journal and full syncing, so
// that a commit survives a power cut and the file can be copied whenever nobody is writing.
#pragma once

#include "core/database/database.h"
#include "core/database/engine/change_log.h"
#include "core/database/engine/side_file.h"
#include "core/database/engine/sqlite.h"

#include <map>
#include <set>

namespace ravo {

class EngineTable;
class StoredDictionary;

class EngineDatabase : public Database {
public:
    // The three below answer 0 or a code of engine_errors.h, and report nothing themselves.

    // The file appears whole or not at all. It replaces any other that nobody has open.
    static int create(const QString& path, const Dictionary& dictionary);
    // A closed base takes this name, in place of any other that nobody has open.
    static int rename(const QString& from, const QString& path);
    // Opens a base that has the dictionary's tag and is not newer. A refused file is not touched.
    // A base that cannot be written opens for reading.
    static int open(const QString& path, const Dictionary& dictionary,
                    std::shared_ptr<EngineDatabase>& opened);
    // Keeps everybody else out until the base is closed or shared again.
    int claimExclusiveUse();
    void shareAgain();
    // Reads every page of the file.
    bool isSound();
    // A failure is reported.
    bool rebuildIndexes(const TableDescription& table);

    // Deletes a closed base and what lies beside it.
    static void remove(const QString& path);

    EngineDatabase();
    ~EngineDatabase() override;

    QString path() const override { return path_; }
    const Dictionary& dictionary() const override { return *dictionary_; }
    std::unique_ptr<RecordBackend> openTable(const TableDescription& table) override;
    void close() override;
    std::vector<RecordChange> pollChanges() override;

    // For the engine's tables and files.
    sqlite::Connection& connection() { return connection_; }
    EngineTable& table(const TableDescription& description);
    // True for SQLite's success; anything else goes to fail().
    bool check(int result) { return result == 0 || failWith(result); }
    // Before each write of a record.
    bool beginWriting();
    // Changes whenever this base may see other records without having written them.
    std::uint64_t epoch() const { return epoch_; }
    std::uint64_t commits() const { return side_.commits(); }

    Status lock(int structure, RecordNumber number);
    Status unlock(int structure, RecordNumber number);
    bool holdsLock(int structure, RecordNumber number) const;
    void noteChange(int structure, Operation operation, RecordNumber number);
    void registerFile(int structure) { registered_.insert(structure); }

protected:
    bool begin(int depth) override;
    bool commit(int depth) override;
    void rollback(int depth) override;

private:
    int connect(const QString& path, const Dictionary& program);
    int readIdentity(const Dictionary& program);
    bool failWith(int result);
    sqlite::Statement& control(const char* statement);
    bool run(const char* statement);
    bool beginInTurn();
    int markOpening();
    void forgetTransaction();
    void releaseDeferredLocks();

    QString path_;
    const Dictionary* dictionary_ = nullptr;
    std::unique_ptr<StoredDictionary> olderDictionary_;
    SideFile side_;
    sqlite::Connection connection_;
    std::map<const char*, sqlite::Statement> controlStatements_;
    std::map<int, std::unique_ptr<EngineTable>> tables_; // by structure
    std::uint64_t epoch_ = 0;

    ChangeLog log_;
    std::vector<std::size_t> changesAtDepth_;
    std::string writeFirstPage_; // with a mark of this opening
    bool marked_ = false;        // the file has it
    bool writing_ = false;       // the transaction has written its first page
    std::uint64_t commitsAtLastPoll_ = 0;
    std::set<int> registered_;

    std::set<std::int64_t> locks_;
    std::set<std::int64_t> deferredUnlocks_;
};

} // namespace ravo
