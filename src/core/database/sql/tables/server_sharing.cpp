// What the workstations of a company learn of each other: record locks and committed changes.
#include "core/database/sql/tables/schema_script.h"
#include "core/database/sql/tables/server_database.h"

namespace ravo {

namespace {

constexpr qint64 keptCommits = 256;
// Past this many changes of one file in one transaction, screens had better reload it.
constexpr std::size_t namedChanges = 32;
constexpr qint64 locksOfABatch = 4;
constexpr qint64 mostLocksAhead = 32;

} // namespace

// The server does not tell the schemas of a database apart.
qint64 ServerDatabase::lockId(int structure, RecordNumber number) const
{
    constexpr int otherSchema = 0x10000;
    return qint64(structure | (inSchema_ ? otherSchema : 0)) << 32 | number;
}

// A server counts the times that a session takes a lock, so it is asked only once.
Status ServerDatabase::lock(int structure, RecordNumber number)
{
    const qint64 id = lockId(structure, number);
    const bool held = locks_.contains(id) || deferredUnlocks_.erase(id) != 0;
    const Status status = held ? Status::Done : takeLock(id);
    if (status == Status::Done)
        locks_.insert(id);
    latestLock_ = id;
    return status;
}

// A transaction that has gone through several records, upward, takes the next few locks in the same
// round trip. It keeps those that it does not use until it ends, as it does the others.
Status ServerDatabase::takeLock(qint64 id)
{
    const qint64 ahead = std::min<qint64>(std::ssize(deferredUnlocks_), mostLocksAhead);
    const bool goesUpward = id > latestLock_ && id - latestLock_ <= ahead;
    bool taken = false;
    bool answered = false;
    if (inTransaction() && ahead >= locksOfABatch && goesUpward && dialect().takesArrays()) {
        std::vector<qint64> ids;
        for (qint64 next = id; next <= id + ahead; ++next) {
            if (!locks_.contains(next) && !deferredUnlocks_.contains(next))
                ids.push_back(next);
        }
        answered = read(dialect().locks(ids), [&](const QSqlQuery& row) {
            deferredUnlocks_.insert(row.value(0).toLongLong());
        });
        taken = deferredUnlocks_.erase(id) != 0;
    } else {
        answered =
            read(dialect().lock(id), [&](const QSqlQuery& row) { taken = row.value(0).toBool(); });
    }
    return !answered ? Status::Failed : taken ? Status::Done : Status::Locked;
}

// Released before the commit, the record could be locked and read elsewhere in its old state.
Status ServerDatabase::unlock(int structure, RecordNumber number)
{
    const qint64 id = lockId(structure, number);
    if (locks_.erase(id) == 0)
        return Status::Done;
    if (!inTransaction())
        return release({id}) ? Status::Done : Status::NotUnlocked;
    if (deferredUnlocks_.empty()) {
        afterTransaction([this] {
            const std::set<qint64> ids = std::exchange(deferredUnlocks_, {});
            release({ids.begin(), ids.end()});
        });
    }
    deferredUnlocks_.insert(id);
    return Status::Done;
}

// Nothing is reported: this fails only with the session, whose locks are then gone.
bool ServerDatabase::release(const std::vector<qint64>& locks)
{
    return locks.empty() || connection_.execute(dialect().unlock(locks)).has_value();
}

bool ServerDatabase::holdsLock(int structure, RecordNumber number) const
{
    return locks_.contains(lockId(structure, number));
}

void ServerDatabase::noteChanges(const std::vector<RecordChange>& ofOneFile)
{
    if (ofOneFile.size() > namedChanges)
        changes_.push_back({.file = ofOneFile.front().file});
    else
        changes_.insert(changes_.end(), ofOneFile.begin(), ofOneFile.end());
}

bool ServerDatabase::publishCommit()
{
    const qint64 generation = generation_ + 1;
    SqlRows log = changeLogRows();
    for (const RecordChange& change : changes_)
        log.add({generation, origin_, change.file, int(change.operation), int(change.record)});

    SqlScript script = dialect().insertion(log);
    script.push_back({"UPDATE T_BASE SET Generation = ?", {generation}});
    if (generation % keptCommits == 0)
        script.push_back(
            {"DELETE FROM T_CHANGEMENTS WHERE Generation <= ?", {generation - keptCommits}});
    return check(connection_.execute(script).has_value());
}

// The poll runs on a timer, so a failure is not shown: the next verb will tell the user.
std::vector<RecordChange> ServerDatabase::pollChanges()
{
    if (inTransaction() || !connection_.isOpen())
        return {};
    const qint64 latest =
        connection_.value({"SELECT Generation FROM T_BASE", {}}).value_or(0).toLongLong();
    if (latest <= polledGeneration_)
        return {};
    askAgain();

    std::vector<RecordChange> changes;
    const qint64 since = std::exchange(polledGeneration_, latest);
    if (latest - since > keptCommits) {
        for (const int file : registered_)
            changes.push_back({handle(), file});
        return changes;
    }
    connection_.query({"SELECT Fichier, Nature, NoEnreg FROM T_CHANGEMENTS WHERE Generation > ?"
                       " AND Generation <= ? AND Origine <> ? ORDER BY Generation, NoEnreg",
                       {since, latest, origin_}},
                      [&](const QSqlQuery& row) {
                          if (registered_.contains(row.value(0).toInt()))
                              changes.push_back({handle(), row.value(0).toInt(),
                                                 Operation(row.value(1).toInt()),
                                                 row.value(2).toUInt()});
                      });
    return changes;
}

} // namespace ravo
