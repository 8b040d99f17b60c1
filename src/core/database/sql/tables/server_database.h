// A company on a database server. docs/sql.md gives the whole picture.
//
// As on the engine, one workstation writes at a time: a transaction holds the one row of "T_BASE",
// whose generation counts the commits. What was read therefore stays true for as long as the
// generation does, and a transaction can check keys, give numbers and undo its inner levels in
// memory, then send all its writes in a few statements.
#pragma once

#include "core/database/sql/server/connection.h"
#include "core/database/sql/server/connection_string.h"
#include "core/database/sql/sql_database.h"
#include "core/database/sql/tables/loading_requests.h"
#include "core/database/sql/tables/row_store.h"

#include <QDeadlineTimer>

#include <map>
#include <set>

namespace ravo {

class ServerTable;
class StoredDictionary;

class ServerDatabase : public SqlDatabase {
public:
    ServerDatabase(const QString& path, const Dictionary& dictionary);
    ~ServerDatabase() override;

    // Answers 0 or a code of engine_errors.h, and reports nothing. An older base opens.
    int connect(const TStringConnection& items);
    const TStringConnection& items() const { return items_; }
    const SqlDialect& dialect() const { return connection_.dialect(); }
    const SqlConnection::Traffic& traffic() const { return connection_.traffic(); }
    // What the server said when it last refused something.
    const QString& errorText() const { return connection_.errorText(); }

    QString path() const override { return path_; }
    bool isOracle() const override { return &dialect() == &SqlDialect::oracle(); }
    bool hasOracleSyntax() const override { return isOracle(); }
    const Dictionary& dictionary() const override { return *dictionary_; }
    bool answers() override;
    QString lastRefusal() const override { return connection_.errorText(); }
    std::unique_ptr<RecordBackend> openTable(const TableDescription& table) override;
    void close() override;
    std::vector<RecordChange> pollChanges() override;

    // A caller's own statements see the writes that were made before them.
    std::optional<int> execute(const SqlRequest& statement) override;
    std::optional<QVariant> queryValue(const SqlRequest& query) override;
    std::optional<qint64> GetMatriculeMaxPlusUn(int digits) override;
    bool query(const SqlRequest& query, const SqlConnection::RowReader& reader);

    // For the upgrade, in its transaction. The base has the program's layout from then on, unless
    // that work is rolled back.
    const Dictionary& programDictionary() const { return program_; }
    bool takeProgramLayout();
    // No level can commit any more. Reports nothing, and answers false.
    bool abandonTransaction() { return abort(0); }

    // The rest is for the tables and the files. On false the failure has been reported.

    // To call before each verb: forgets what other workstations have made untrue. A read does not
    // ask the server again under SteadyReads, nor does the next step of a walk when it has only
    // just answered.
    enum class Freshness { Now, Read, Step };
    bool refresh(Freshness freshness = Freshness::Now);
    // Changes whenever this base may see other records without having written them.
    std::uint64_t epoch() const { return epoch_; }
    std::uint64_t writeCount() const { return writeCount_; }
    std::uint64_t rollbackCount() const { return rollbackCount_; }

    bool read(const SqlRequest& query, const SqlConnection::RowReader& reader);
    // Given a number of rows, fails unless the statements touch exactly that many.
    bool change(const SqlScript& script, std::optional<int> rows);
    ServerTable& table(const TableDescription& description);
    // Writes in memory, in a way that an inner transaction can undo.
    void write(ServerTable& table, const RecordImage& current, const RecordImage& wanted);
    void noteKept(const RecordImage& image);
    void noteChanges(const std::vector<RecordChange>& ofOneFile);
    const LoadingRequests& loadingRequests() const { return loadingRequests_; }
    // Adds a line to the log, the first time only.
    void warn(const QString& warning);
    void registerFile(int number) { registered_.insert(number); }

    Status lock(int structure, RecordNumber number);
    Status unlock(int structure, RecordNumber number);
    bool holdsLock(int structure, RecordNumber number) const;

protected:
    bool begin(int depth) override;
    bool commit(int depth) override;
    void rollback(int depth) override;

private:
    struct Write {
        ServerTable* table;
        RecordImage before;
        RecordImage after;
    };
    // Positions in undo_. Only a caller's own statement needs a savepoint on the server.
    struct InnerLevel {
        std::size_t start = 0;
        std::optional<std::size_t> savepoint = {};
    };

    bool check(bool succeeded);
    bool abort(int code);
    int readOlderDictionary(const QString& digest);
    std::optional<QVariant> askGeneration(const QString& query);
    bool noteGeneration(const std::optional<QVariant>& generation);
    std::optional<QVariant> waitForWriters();
    bool sendWrites();
    bool sendWritesReadBy(const SqlRequest& query);
    bool takeSavepoints();
    bool publishCommit();
    void endTransaction();
    void forgetRecords();
    void distrustRecords();
    void askAgain();
    qint64 lockId(int structure, RecordNumber number) const;
    Status takeLock(qint64 id);
    bool release(const std::vector<qint64>& locks);
    SqlRequest translated(const SqlRequest& request) const;

    const QString path_;
    const Dictionary& program_;
    const Dictionary* dictionary_ = &program_;
    std::unique_ptr<StoredDictionary> olderDictionary_;
    TStringConnection items_;
    bool inSchema_ = false;
    SqlConnection connection_;
    std::map<int, std::unique_ptr<ServerTable>> tables_; // by structure
    const LoadingRequests loadingRequests_;
    std::set<QString> warnings_;

    qint64 generation_ = 0;
    QDeadlineTimer recentlyChecked_;
    std::uint64_t checkedUnder_ = 0; // SteadyReads::current()
    std::uint64_t localCommitsAtCheck_ = 0;
    std::uint64_t epoch_ = 0;
    std::uint64_t writeCount_ = 0;
    std::uint64_t rollbackCount_ = 0;
    std::size_t keptBytes_ = 0;

    bool exclusive_ = false; // the row of "T_BASE" is held
    bool aborted_ = false;   // the server will take nothing more in this transaction
    bool hasWritten_ = false;
    std::vector<InnerLevel> innerLevels_;
    std::vector<Write> undo_;

    const qint64 origin_; // tells our commits from those of others
    std::vector<RecordChange> changes_;
    qint64 polledGeneration_ = 0;
    std::set<int> registered_;

    std::set<qint64> locks_;
    std::set<qint64> deferredUnlocks_; // held on the server until the transaction ends
    qint64 latestLock_ = 0;
};

} // namespace ravo
