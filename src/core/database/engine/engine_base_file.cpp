// The life of a base file: creating it, recognising it, opening and closing it.
#include "core/database/engine/engine_database.h"
#include "core/database/engine/engine_table.h"
#include "core/database/engine/stored_dictionary.h"
#include "core/database/engine_errors.h"
#include "core/runtime/files.h"
#include "core/runtime/trace.h"

#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QtEndian>

namespace ravo {

namespace {

constexpr std::int64_t creatorCode = 'V' | 'R' << 8 | 'D' << 16 | ' ' << 24;
// Of the way the engine lays a dictionary out in SQLite. It is the lowest byte of "user_version",
// under the mark of the last opening that wrote.
constexpr std::int64_t engineVersion = 1;
constexpr int versionBits = 8;

// 64 MB of cache keep a batch's changes in memory until its commit, and so let others read.
constexpr const char* settings = "PRAGMA synchronous = FULL; PRAGMA cache_size = -65536;"
                                 "PRAGMA temp_store = MEMORY;";

QString journalOf(const QString& path)
{
    return path + "-journal";
}

// Through its links, so that every user finds the same side file.
QString realPath(const QString& path)
{
    const QFileInfo file(path);
    return file.exists() ? file.canonicalFilePath() : file.absoluteFilePath();
}

// What tells one state of a base from another, from its first page: the counter that each commit
// adds one to, and the mark of the opening that made them.
struct BaseState {
    quint32 commits;
    quint32 opening;
};

std::optional<BaseState> stateOf(QIODevice& file, qint64 page)
{
    constexpr qint64 commitsAt = 24, userVersionAt = 60, end = 64;
    const QByteArray head = file.seek(page) ? file.read(end) : QByteArray();
    if (head.size() != end)
        return std::nullopt;
    return BaseState{qFromBigEndian<quint32>(head.data() + commitsAt),
                     qFromBigEndian<quint32>(head.data() + userVersionAt)};
}

// The same as the journal found it. A transaction writes the first page before any other, so that
// its journal always has it: see EngineDatabase::beginWriting.
std::optional<BaseState> stateBefore(QIODevice& journal)
{
    constexpr qint64 headerSize = 28, sectorSizeAt = 20, pageSizeAt = 24, checksumSize = 4;
    const QByteArray header = journal.read(headerSize);
    if (header.size() != headerSize || !header.startsWith(QByteArray::fromHex("d9d505f920a163d7")))
        return std::nullopt;
    const auto pageSize = qFromBigEndian<quint32>(header.data() + pageSizeAt);
    for (qint64 record = qFromBigEndian<quint32>(header.data() + sectorSizeAt);;
         record += 4 + pageSize + checksumSize) {
        const QByteArray page = journal.seek(record) ? journal.read(4) : QByteArray();
        if (page.size() != 4)
            return std::nullopt;
        if (qFromBigEndian<quint32>(page.data()) == 1)
            return stateOf(journal, record + 4);
    }
}

// A crash leaves a journal that takes the base back to its last commit. When a backup was put in
// the base's place meanwhile, SQLite would play that journal into the backup: it knows the two by
// their names only. Nobody else may have the base open, or the journal is of his commit.
void dropJournalOfAnotherState(const QString& path)
{
    QFile journal(journalOf(path)), base(path);
    if (!journal.exists() || !journal.open(QIODevice::ReadOnly) || !base.open(QIODevice::ReadOnly))
        return;
    SideFile side;
    if (!side.open(path) || !side.claim(SideFile::Use::Exclusive))
        return;
    const auto before = stateBefore(journal);
    const auto now = stateOf(base, 0);
    if (!before || !now ||
        (now->opening == before->opening &&
         (now->commits == before->commits || now->commits == before->commits + 1)))
        return;
    DEBUGW_EcritTrace(journal.fileName() + " : journal d'un autre état de la base, écarté");
    journal.remove();
}

int writeEmptyBase(const QString& path, const Dictionary& dictionary)
{
    std::string script = "PRAGMA journal_mode = OFF; PRAGMA synchronous = FULL; BEGIN;";
    script += "PRAGMA application_id = " + std::to_string(creatorCode) + ';';
    script += "PRAGMA user_version = " + std::to_string(engineVersion) + ';';
    script += "CREATE TABLE base(tag BLOB, dictionary INTEGER, version INTEGER, tables BLOB);";
    script += EngineTable::sequencesScript();
    script += ChangeLog::creationScript();
    for (const TableDescription* table : dictionary.tables)
        script += EngineTable::creationScript(*table);

    sqlite::Connection connection;
    if (const int result = connection.open(path, sqlite::Connection::Create))
        return result;
    if (const int result = connection.execute(script))
        return result;
    const std::string tables = describeTables(dictionary);
    sqlite::Statement identity = connection.prepare("INSERT INTO base VALUES (?1, ?2, ?3, ?4)");
    identity.bind(1, dictionary.tag).bind(2, dictionary.id).bind(3, dictionary.version);
    if (const int result = identity.bind(4, tables).run())
        return result;
    return connection.execute("COMMIT");
}

bool isOurs(const Dictionary& program, std::string_view name)
{
    return name == "base" || name == "sequences" || name == "changes" ||
           std::ranges::any_of(program.tables, [&](const TableDescription* table) {
               return EngineTable::isNameOf(*table, name);
           });
}

// Whether what stands for one of our tables is no plain table. A view or a virtual table would run
// when it is read, and a table that settles conflicts by itself deletes records when one is saved.
// Whatever else somebody has added is harmless: see Connection::open.
int lookForReplacedTables(sqlite::Connection& connection, const Dictionary& program)
{
    bool replaced = false;
    sqlite::Statement query =
        connection.prepare("SELECT lower(name) FROM sqlite_schema WHERE type IN ('table', 'view')"
                           " AND (type = 'view' OR rootpage = 0 OR sql LIKE '%conflict%')");
    const int result = query.forEachRow([&] {
        replaced = isOurs(program, query.bytes(0));
        return !replaced;
    });
    return replaced ? EngineError::ReplacedTable : sqlite::engineError(result);
}

// Whether the file is one of ours, and whole.
int recognise(sqlite::Connection& connection, const QString& path)
{
    std::int64_t creator = 0, version = 0, pages = 0, pageSize = 0;
    int result = connection.queryInteger("PRAGMA application_id", creator);
    for (const auto& [pragma, value] : {std::pair{"PRAGMA user_version", &version},
                                        {"PRAGMA page_count", &pages},
                                        {"PRAGMA page_size", &pageSize}}) {
        if (result == 0)
            result = connection.queryInteger(pragma, *value);
    }
    const int error = sqlite::engineError(result);
    if (error != 0 && error != EngineError::Damaged)
        return error;
    if (error != 0 || creator != creatorCode || QFileInfo(path).size() < pages * pageSize)
        return EngineError::NotABase;
    const std::int64_t layout = version & ((1 << versionBits) - 1);
    return layout > engineVersion ? EngineError::WrongVersion : 0;
}

} // namespace

int EngineDatabase::create(const QString& name, const Dictionary& dictionary)
{
    const QString path = realPath(name);
    const QString aside = path + ".new";
    QFile::remove(aside);
    int error = sqlite::engineError(writeEmptyBase(aside, dictionary));
    if (error == 0)
        error = rename(aside, path);
    if (error != 0)
        QFile::remove(aside);
    return error;
}

int EngineDatabase::rename(const QString& from, const QString& name)
{
    const QString path = realPath(name);
    SideFile side;
    if (QFile::exists(SideFile::nameFor(path)) &&
        !(side.open(path) && side.claim(SideFile::Use::Exclusive)))
        return EngineError::BaseInUse;
    // A journal left by the file that we replace would be played into the new one.
    QFile::remove(journalOf(path));
    return RenameF(from, path, true) ? 0 : EngineError::SystemBase - ResultatFichier();
}

void EngineDatabase::remove(const QString& path)
{
    for (const QString& file : {path, journalOf(path), SideFile::nameFor(path)})
        QFile::remove(file);
}

int EngineDatabase::open(const QString& path, const Dictionary& dictionary,
                         std::shared_ptr<EngineDatabase>& opened)
{
    auto base = std::make_shared<EngineDatabase>();
    const int error = base->connect(realPath(path), dictionary);
    opened = error == 0 ? std::move(base) : nullptr;
    return error;
}

int EngineDatabase::connect(const QString& path, const Dictionary& program)
{
    path_ = path;
    if (!QFileInfo(path).isFile())
        return EngineError::FileNotFound;
    dropJournalOfAnotherState(path);
    if (const int result = connection_.open(path, sqlite::Connection::ReadWrite))
        return sqlite::engineError(result);
    if (const int error = recognise(connection_, path))
        return error;
    if (const int error = lookForReplacedTables(connection_, program))
        return error;
    const quint32 mark = QRandomGenerator::system()->bounded(1u << (31 - versionBits));
    writeFirstPage_ =
        "PRAGMA user_version = " + std::to_string(qint64(mark) << versionBits | engineVersion);
    if (const int error = readIdentity(program))
        return error;

    if (side_.open(path) && !side_.claim(SideFile::Use::Shared))
        return EngineError::Busy;
    int result = connection_.execute(settings);
    // Without the side file there are no locks, so there must be no writes.
    if (result == 0 && !side_.isOpen())
        result = connection_.execute("PRAGMA query_only = ON");
    commitsAtLastPoll_ = commits();
    return sqlite::engineError(result != 0 ? result : log_.start(connection_));
}

int EngineDatabase::readIdentity(const Dictionary& program)
{
    std::string tag, tables;
    int id = 0;
    std::uint32_t version = 0;
    sqlite::Statement query =
        connection_.prepare("SELECT tag, dictionary, version, tables FROM base");
    const int result = query.forEachRow([&] {
        tag = query.bytes(0);
        id = int(query.integer(1));
        version = std::uint32_t(query.integer(2));
        tables = query.bytes(3);
        return false;
    });
    if (result != 0)
        return sqlite::engineError(result);
    if (tag != program.tag)
        return EngineError::NotABase;
    if (version > program.version)
        return EngineError::WrongVersion;

    dictionary_ = &program;
    if (version == program.version && tables == describeTables(program))
        return 0;
    olderDictionary_ = StoredDictionary::parse(std::move(tables), program, id, version);
    if (!olderDictionary_)
        return EngineError::NotABase;
    dictionary_ = &olderDictionary_->dictionary();
    return 0;
}

int EngineDatabase::claimExclusiveUse()
{
    if (!side_.isOpen())
        return EngineError::AccessDenied;
    return side_.claim(SideFile::Use::Exclusive) ? 0 : EngineError::Busy;
}

void EngineDatabase::shareAgain()
{
    side_.claim(SideFile::Use::Shared);
}

// The tables stay, without their statements: open files still refer to them.
void EngineDatabase::close()
{
    if (inTransaction()) {
        fail(EngineError::BaseNotOpen);
        failWholeTransaction();
    }
    for (const auto& [structure, table] : tables_)
        table->releaseStatements();
    controlStatements_.clear();
    log_ = {};
    connection_.close();
    side_.close();
    locks_.clear();
    deferredUnlocks_.clear();
    ++epoch_;
}

} // namespace ravo
