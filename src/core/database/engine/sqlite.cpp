#include "core/database/engine/sqlite.h"

#include "core/database/engine_errors.h"

#include <QFile>
#include <QFileInfo>
#include <cerrno>
#include <sqlite3.h>

namespace ravo::sqlite {

namespace {

// How long to wait for another workstation's transaction before giving up.
constexpr int busyTimeoutMs = 30'000;

// SQLite knows one reason only for a file that cannot grow.
int withReason(int result, sqlite3* connection)
{
    const int reason = (result & 0xff) == SQLITE_IOERR ? sqlite3_system_errno(connection) : 0;
    return reason == ENOSPC || reason == EDQUOT || reason == EFBIG ? SQLITE_FULL : result;
}

} // namespace

void Statement::Finalize::operator()(sqlite3_stmt* statement) const
{
    sqlite3_finalize(statement);
}

Statement& Statement::bind(int parameter, std::int64_t value)
{
    sqlite3_bind_int64(handle_.get(), parameter, value);
    return *this;
}

Statement& Statement::bind(int parameter, std::string_view bytes)
{
    // A null address would bind NULL instead of an empty blob.
    sqlite3_bind_blob(handle_.get(), parameter, bytes.empty() ? "" : bytes.data(),
                      int(bytes.size()), SQLITE_STATIC);
    return *this;
}

Statement& Statement::bind(int parameter, std::span<const std::uint8_t> bytes)
{
    return bind(parameter, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

bool Statement::step()
{
    return handle_ && sqlite3_step(handle_.get()) == SQLITE_ROW;
}

int Statement::reset()
{
    return handle_ ? withReason(sqlite3_reset(handle_.get()), sqlite3_db_handle(handle_.get()))
                   : preparation_;
}

int Statement::run()
{
    return forEachRow([] { return true; });
}

std::int64_t Statement::integer(int column) const
{
    return sqlite3_column_int64(handle_.get(), column);
}

std::string_view Statement::bytes(int column) const
{
    const auto* data = static_cast<const char*>(sqlite3_column_blob(handle_.get(), column));
    return {data, std::size_t(sqlite3_column_bytes(handle_.get(), column))};
}

void Connection::Close::operator()(sqlite3* connection) const
{
    sqlite3_close_v2(connection);
}

int Connection::open(const QString& path, Mode mode)
{
    // SQLite would otherwise take a lock at each allocation, to keep figures that nobody reads.
    [[maybe_unused]] static const int once = sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);

    const int access = mode == ReadOnly    ? SQLITE_OPEN_READONLY
                       : mode == ReadWrite ? SQLITE_OPEN_READWRITE
                                           : SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
    // An absolute name cannot be taken for a URI or for ":memory:".
    const QByteArray name = QFile::encodeName(QFileInfo(path).absoluteFilePath());
    sqlite3* connection = nullptr;
    const int result =
        sqlite3_open_v2(name.constData(), &connection, access | SQLITE_OPEN_NOMUTEX, nullptr);
    handle_.reset(connection);
    if (result != SQLITE_OK) {
        close();
        return result;
    }
    sqlite3_extended_result_codes(connection, 1);
    // What a received file brings along is data: none of it may run at our own statements.
    for (const int runs : {SQLITE_DBCONFIG_ENABLE_TRIGGER, SQLITE_DBCONFIG_ENABLE_VIEW,
                           SQLITE_DBCONFIG_TRUSTED_SCHEMA, SQLITE_DBCONFIG_ENABLE_FKEY})
        sqlite3_db_config(connection, runs, 0, nullptr);
    setWaiting(true);
    return SQLITE_OK;
}

void Connection::setWaiting(bool waiting)
{
    if (isOpen())
        sqlite3_busy_timeout(handle_.get(), waiting ? busyTimeoutMs : 0);
}

int Connection::execute(const std::string& script)
{
    if (!isOpen())
        return SQLITE_MISUSE;
    return withReason(sqlite3_exec(handle_.get(), script.c_str(), nullptr, nullptr, nullptr),
                      handle_.get());
}

Statement Connection::prepare(const std::string& text)
{
    Statement statement;
    sqlite3_stmt* handle = nullptr;
    statement.preparation_ = !isOpen()
                                 ? SQLITE_MISUSE
                                 : sqlite3_prepare_v3(handle_.get(), text.c_str(), -1,
                                                      SQLITE_PREPARE_PERSISTENT, &handle, nullptr);
    statement.handle_.reset(handle);
    return statement;
}

int Connection::queryInteger(const std::string& text, std::int64_t& value)
{
    Statement query = prepare(text);
    return query.forEachRow([&] {
        value = query.integer(0);
        return false;
    });
}

int Connection::changedRows() const
{
    return sqlite3_changes(handle_.get());
}

std::int64_t Connection::lastInsertedRow() const
{
    return sqlite3_last_insert_rowid(handle_.get());
}

bool Connection::inTransaction() const
{
    return isOpen() && !sqlite3_get_autocommit(handle_.get());
}

QString Connection::lastMessage() const
{
    return isOpen() ? QString::fromUtf8(sqlite3_errmsg(handle_.get())) : QString();
}

bool isBusy(int result)
{
    return (result & 0xff) == SQLITE_BUSY;
}

bool isDuplicate(int result)
{
    return result == SQLITE_CONSTRAINT_UNIQUE || result == SQLITE_CONSTRAINT_PRIMARYKEY;
}

int engineError(int result)
{
    switch (result & 0xff) {
    case SQLITE_OK:
        return 0;
    case SQLITE_MISUSE:
        return EngineError::BaseNotOpen;
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
        return EngineError::Busy;
    case SQLITE_NOMEM:
        return EngineError::OutOfMemory;
    case SQLITE_FULL:
        return EngineError::DiskFull;
    case SQLITE_READONLY:
    case SQLITE_PERM:
    case SQLITE_CANTOPEN:
        return EngineError::AccessDenied;
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB:
    case SQLITE_ERROR: // our statements are right, so a table is missing
        return EngineError::Damaged;
    default:
        return EngineError::InputOutput;
    }
}

} // namespace ravo::sqlite
