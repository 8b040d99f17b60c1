// An open company at work: what it keeps in memory, its transactions and its statements.
#include "core/database/sql/tables/server_database.h"

#include "core/database/engine/stored_dictionary.h"
#include "core/database/engine_errors.h"
#include "core/database/read_guard.h"
#include "core/database/sql/scripts.h"
#include "core/database/sql/server/connection_string.h"
#include "core/database/sql/tables/schema_script.h"
#include "core/database/sql/tables/server_file.h"
#include "core/database/steady_reads.h"
#include "core/database/transaction.h"
#include "core/database/write_turn.h"
#include "core/platform/paths.h"

#include <QFile>
#include <QRandomGenerator>
#include <QRegularExpression>

#include <atomic>

namespace ravo {

namespace {

constexpr std::size_t mostKeptBytes = 24 * 1024 * 1024;
constexpr std::size_t overheadOfARecord = 250;
constexpr std::chrono::milliseconds recently(20);
constexpr int briefWaitMs = 250;
constexpr int usualWaitMs = 30'000;

// The first release did not store its dictionary on a server, so it ships with the program.
namespace FirstRelease {
constexpr QStringView digest = u"ac64c26f801017cbbee381e93f3fabff03a4580c4a8f903a8de70306ef71d9c5";
constexpr const char* tables = "schema/first-server-layout.txt";
constexpr int id = 1024;
constexpr std::uint32_t version = fileVersion(3, 0);
} // namespace FirstRelease

// Two sets of this program may be open on one company: neither waits to see the other's commit.
std::atomic<std::uint64_t> localCommits;

// Printing and closing store or delete a duplicate with every employee, which must not cost the
// batch all that it holds in memory.
bool mayChangeRecords(const SqlRequest& statement)
{
    static const QRegularExpression onDuplicates(
        R"(\A(INSERT INTO|UPDATE|DELETE FROM) +T_DUPLICATA )");
    return !statement.text.contains(onDuplicates);
}

} // namespace

ServerDatabase::ServerDatabase(const QString& path, const Dictionary& dictionary)
    : path_(path), program_(dictionary),
      origin_(qint64(QRandomGenerator::system()->generate64() >> 1))
{
}

ServerDatabase::~ServerDatabase() = default;

int ServerDatabase::connect(const TStringConnection& items)
{
    items_ = items;
    inSchema_ = !items.value(ConnectionKey::Schema).isEmpty();
    connection_.ADO_SetFileLog(requestLog);
    QString digest;
    if (!connection_.open(items) ||
        !connection_.query({"SELECT Empreinte, Generation FROM T_BASE", {}},
                           [&](const QSqlQuery& row) {
                               digest = row.value(0).toString();
                               generation_ = polledGeneration_ = row.value(1).toLongLong();
                           }))
        return connection_.error();
    setLostServerTold(false);
    dictionary_ = &program_;
    return digest == layoutDigest(program_) ? 0 : readOlderDictionary(digest);
}

int ServerDatabase::readOlderDictionary(const QString& digest)
{
    std::unique_ptr<StoredDictionary> older;
    if (QFile shipped(dataFolder() + FirstRelease::tables); digest == FirstRelease::digest) {
        if (shipped.open(QIODevice::ReadOnly))
            older = StoredDictionary::parse(shipped.readAll().toStdString(), program_,
                                            FirstRelease::id, FirstRelease::version);
    } else {
        connection_.query({"SELECT Description, Identifiant, Version FROM T_DICTIONNAIRE", {}},
                          [&](const QSqlQuery& row) {
                              older = StoredDictionary::parse(row.value(0).toString().toStdString(),
                                                              program_, row.value(1).toInt(),
                                                              row.value(2).toUInt());
                          });
    }
    if (!older || older->dictionary().version > program_.version)
        return EngineError::WrongVersion;
    olderDictionary_ = std::move(older);
    dictionary_ = &olderDictionary_->dictionary();
    return 0;
}

bool ServerDatabase::takeProgramLayout()
{
    if (!sendWrites() || !takeSavepoints())
        return false;
    distrustRecords();
    dictionary_ = &program_;
    afterCommit([this] { olderDictionary_.reset(); });
    afterTransaction([this] {
        if (olderDictionary_)
            dictionary_ = &olderDictionary_->dictionary();
    });
    return true;
}

bool ServerDatabase::answers()
{
    return connection_.value({"SELECT Generation FROM T_BASE", {}}).has_value();
}

ServerTable& ServerDatabase::table(const TableDescription& description)
{
    std::unique_ptr<ServerTable>& table = tables_[description.structure];
    if (!table)
        table = std::make_unique<ServerTable>(*this, description);
    return *table;
}

// Files still open once the server is lost: their verbs fail, where a closed file's are fatal. Only
// the program's own descriptions have a mapping.
std::unique_ptr<RecordBackend> ServerDatabase::openTable(const TableDescription& stored)
{
    const TableDescription* description = program_.byStructure(stored.structure);
    if (!(connection_.isOpen() || connection_.isLost()) || !description ||
        !sameLayout(*description, stored))
        return nullptr;
    return std::make_unique<ServerFile>(
        std::static_pointer_cast<ServerDatabase>(shared_from_this()), table(*description));
}

// The tables stay, empty: open files still refer to them.
void ServerDatabase::close()
{
    if (inTransaction())
        abort(EngineError::BaseNotOpen);
    if (exclusive_)
        connection_.rollback();
    // The server would free the locks too, but only a moment after we have left.
    locks_.merge(deferredUnlocks_);
    release({locks_.begin(), locks_.end()});
    locks_.clear();
    connection_.close();
    endTransaction();
    distrustRecords();
}

bool ServerDatabase::check(bool succeeded)
{
    return succeeded || abort(connection_.error());
}

// A server that has refused a statement may have given up the whole transaction.
bool ServerDatabase::abort(int code)
{
    aborted_ = exclusive_;
    askAgain();
    failWholeTransaction();
    fail(code);
    return false;
}

bool ServerDatabase::read(const SqlRequest& query, const SqlConnection::RowReader& reader)
{
    return !aborted_ && check(connection_.query(query, reader));
}

bool ServerDatabase::change(const SqlScript& script, std::optional<int> rows)
{
    if (aborted_)
        return false;
    hasWritten_ = hasWritten_ || !script.empty();
    const std::optional<int> changed = connection_.execute(script);
    return check(changed.has_value()) &&
           (!rows || changed == rows || abort(EngineError::RewriteOfMissingRecord));
}

void ServerDatabase::forgetRecords()
{
    for (const auto& [structure, table] : tables_)
        table->forget();
    keptBytes_ = 0;
}

void ServerDatabase::distrustRecords()
{
    forgetRecords();
    askAgain();
    ++epoch_;
}

void ServerDatabase::askAgain()
{
    recentlyChecked_ = {};
    checkedUnder_ = 0;
}

void ServerDatabase::noteKept(const RecordImage& image)
{
    keptBytes_ += std::size_t(image.size()) + overheadOfARecord;
}

std::optional<QVariant> ServerDatabase::askGeneration(const QString& query)
{
    localCommitsAtCheck_ = localCommits;
    return connection_.value({query, {}});
}

bool ServerDatabase::noteGeneration(const std::optional<QVariant>& generation)
{
    if (!check(generation.has_value()))
        return false;
    if (std::exchange(generation_, generation->toLongLong()) != generation_)
        distrustRecords();
    recentlyChecked_.setRemainingTime(recently);
    checkedUnder_ = SteadyReads::current();
    return true;
}

bool ServerDatabase::refresh(Freshness freshness)
{
    if (aborted_)
        return false;
    if (keptBytes_ > mostKeptBytes) {
        if (!sendWrites())
            return false;
        forgetRecords();
    }
    if (exclusive_)
        return true;
    const bool steady = checkedUnder_ != 0 && checkedUnder_ == SteadyReads::current();
    const bool recent = freshness == Freshness::Step && !recentlyChecked_.hasExpired();
    const bool known =
        freshness != Freshness::Now && localCommitsAtCheck_ == localCommits && (steady || recent);
    return known || noteGeneration(askGeneration("SELECT Generation FROM T_BASE"));
}

void ServerDatabase::warn(const QString& warning)
{
    if (warnings_.insert(warning).second)
        connection_.ADO_WriteToFileLog(warning);
}

void ServerDatabase::write(ServerTable& table, const RecordImage& current,
                           const RecordImage& wanted)
{
    if (!innerLevels_.empty())
        undo_.push_back({&table, current, wanted});
    if (current.isNull())
        noteKept(wanted);
    table.replace(current, wanted);
    ++writeCount_;
}

bool ServerDatabase::sendWrites()
{
    return !aborted_ && std::ranges::all_of(
                            tables_, [](const auto& table) { return table.second->sendWrites(); });
}

// A batch sums each employee's history, and must not send the payslip of the one before for that.
// The two files of a shared row write to other tables than their own, and a query that names no
// table calls a function, which may read any.
bool ServerDatabase::sendWritesReadBy(const SqlRequest& query)
{
    static const QRegularExpression tableName(R"(\bT_\w+)",
                                              QRegularExpression::CaseInsensitiveOption);
    QStringList names;
    for (const QRegularExpressionMatch& name : tableName.globalMatch(query.text))
        names << name.captured();
    if (names.isEmpty())
        return sendWrites();

    const auto isNamed = [&](const QString& name) {
        return names.contains(name, Qt::CaseInsensitive);
    };
    for (const auto& [structure, table] : tables_) {
        const TableLayout& layout = table->layout();
        if (!table->hasUnsentWrites() ||
            !(isNamed(layout.sqlName()) || std::ranges::any_of(layout.tables(), isNamed) ||
              std::ranges::any_of(layout.currentTables(), isNamed,
                                  &TableLayout::CurrentTable::name)))
            continue;
        if (layout.asHost() || layout.asGuest())
            return sendWrites();
        if (aborted_ || !table->sendWrites())
            return false;
    }
    return !aborted_;
}

bool ServerDatabase::begin(int depth)
{
    if (depth > 0) {
        innerLevels_.push_back({undo_.size()});
        return true;
    }
    if (!check(connection_.begin()))
        return false;
    std::optional<QVariant> generation =
        askGeneration(dialect().readIfFree("Generation", "T_BASE"));
    const bool held = generation && !generation->isValid();
    if (!held || !WithoutWaiting::inForce())
        exclusive_ = noteGeneration(held ? waitForWriters() : generation);
    if (!exclusive_)
        connection_.rollback();
    return exclusive_;
}

// The server keeps the queue. Each wait in it is brief, so that the user can be told in between.
std::optional<QVariant> ServerDatabase::waitForWriters()
{
    const QString query = dialect().readForUpdate("Generation", "T_BASE");
    if (dialect().lockPatience(briefWaitMs).isEmpty())
        return askGeneration(query);
    const auto waitAtMost = [this](int milliseconds) {
        return connection_.execute(SqlRequest{dialect().lockPatience(milliseconds), {}});
    };
    std::optional<QVariant> generation;
    waitForTurn([&] {
        if (waitAtMost(briefWaitMs))
            generation = askGeneration(query);
        const bool busy = !generation && connection_.error() == EngineError::Busy;
        if (busy)
            connection_.rollback();
        return !busy || !connection_.begin();
    });
    return generation && waitAtMost(usualWaitMs) ? generation : std::nullopt;
}

bool ServerDatabase::commit(int depth)
{
    if (depth > 0) {
        innerLevels_.pop_back();
        if (innerLevels_.empty())
            undo_.clear();
        return true;
    }
    if (!sendWrites() || (hasWritten_ && !publishCommit()) || !check(connection_.commit()))
        return false;
    if (hasWritten_) {
        ++generation_;
        ++localCommits;
    }
    endTransaction();
    return true;
}

void ServerDatabase::rollback(int depth)
{
    ++rollbackCount_;
    if (depth == 0) {
        connection_.rollback();
        endTransaction();
        return distrustRecords();
    }
    // A base that was closed meanwhile has no level left.
    if (innerLevels_.empty())
        return;
    const InnerLevel level = innerLevels_.back();
    innerLevels_.pop_back();
    if (level.savepoint) {
        if (!aborted_)
            check(connection_.execute(SqlRequest{dialect().rollbackTo(depth), {}}).has_value());
        distrustRecords();
        undo_.resize(*level.savepoint);
    }
    for (; undo_.size() > level.start; undo_.pop_back()) {
        const Write& write = undo_.back();
        write.table->replace(write.after, write.before);
        ++writeCount_;
    }
}

void ServerDatabase::endTransaction()
{
    exclusive_ = aborted_ = hasWritten_ = false;
    innerLevels_.clear();
    undo_.clear();
    changes_.clear();
}

bool ServerDatabase::takeSavepoints()
{
    int depth = 0;
    return std::ranges::all_of(innerLevels_, [&](InnerLevel& level) {
        ++depth;
        if (level.savepoint)
            return true;
        level.savepoint = undo_.size();
        return check(connection_.execute(SqlRequest{dialect().savepoint(depth), {}}).has_value());
    });
}

// Qt would take the "n°:12" of a request's header for a parameter.
SqlRequest ServerDatabase::translated(const SqlRequest& request) const
{
    return {dialect().translate(dialect().expandFunctions(withoutComments(request.text))),
            request.values};
}

std::optional<int> ServerDatabase::execute(const SqlRequest& statement)
{
    std::optional<Transaction> alone;
    if (!inTransaction())
        alone.emplace(*this);
    if (transactionFailed() || !sendWrites() || !takeSavepoints())
        return std::nullopt;
    if (mayChangeRecords(statement)) {
        hasWritten_ = true;
        distrustRecords();
    }
    const std::optional<int> changed = connection_.execute(translated(statement));
    return check(changed.has_value()) && (!alone || alone->commit()) ? changed : std::nullopt;
}

std::optional<QVariant> ServerDatabase::queryValue(const SqlRequest& query)
{
    std::optional<QVariant> value;
    if (sendWritesReadBy(query)) {
        value = connection_.value(translated(query));
        check(value.has_value());
    }
    if (!value)
        ReadGuard::noteFailure();
    return value;
}

std::optional<qint64> ServerDatabase::GetMatriculeMaxPlusUn(int digits)
{
    const QString nines(std::max(digits, 1), '9');
    const std::optional<QVariant> next = queryValue(dialect().GetMatriculeMaxPlusUn(nines));
    return next ? std::optional(next->toLongLong()) : std::nullopt;
}

bool ServerDatabase::query(const SqlRequest& query, const SqlConnection::RowReader& reader)
{
    const bool whole = sendWritesReadBy(query) && read(translated(query), reader);
    if (!whole)
        ReadGuard::noteFailure();
    return whole;
}

} // namespace ravo
