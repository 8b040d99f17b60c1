#include "core/database/sql/server/connection.h"

#include "core/database/engine_errors.h"
#include "core/database/sql/server/connection_string.h"
#include "core/database/timing.h"
#include "core/platform/paths.h"
#include "core/runtime/trace.h"

#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QRegularExpression>
#include <QSqlError>

namespace ravo {

namespace {

constexpr std::size_t mostPrepared = 500;

bool (*statementProbe)() = nullptr;

// By the start of PostgreSQL's SQLSTATE; a broken connection has none. ODBC drivers give codes of
// their own, which all pass for a refused statement.
int engineError(const QSqlError& error)
{
    constexpr std::pair<QStringView, int> states[] = {
        {u"08", EngineError::Disconnected},    {u"57P", EngineError::Disconnected},
        {u"23505", EngineError::DuplicateKey}, {u"42501", EngineError::AccessDenied},
        {u"53100", EngineError::DiskFull},     {u"55P03", EngineError::Busy}};
    const QString state = error.nativeErrorCode();
    for (const auto& [start, code] : states) {
        if (state.startsWith(start))
            return code;
    }
    return state.isEmpty() ? EngineError::Disconnected : EngineError::StatementRefused;
}

// A failed login has no SQLSTATE either. A server that is full, still starting or without that
// database says "FATAL" too, so its words decide, in English or in French.
bool isRefusal(const QSqlError& error)
{
    static const QRegularExpression refused(
        "^(?!.*(too many|trop de)).*(authenti|pg_hba|fe_sendauth|\\b(role|rôle)\\b|permission "
        "denied|droit refusé)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption |
            QRegularExpression::DotMatchesEverythingOption);
    const QString sqlServerLogin = "18456", oracleLogin = "1017";
    const QStringList codes = error.nativeErrorCode().split(';');
    return error.text().contains(refused) || codes.contains(sqlServerLogin) ||
           codes.contains(oracleLogin);
}

} // namespace

void SqlConnection::ADO_SetFileLog(const QString& name)
{
    log_ = name;
    timed_ = !name.isEmpty() && TraceUFile();
}

// A log that cannot be written must not hide the failure that it was to note.
void SqlConnection::ADO_WriteToFileLog(const QString& text) const
{
    if (log_.isEmpty())
        return;
    const QFileInfo path(productPath(log_));
    QFile log(path.absoluteFilePath());
    if (QDir().mkpath(path.absolutePath()) && log.open(QIODevice::Append))
        log.write(
            (QDateTime::currentDateTime().toString(Qt::ISODate) + ' ' + text + '\n').toUtf8());
}

bool SqlConnection::open(const TStringConnection& items)
{
    close();
    const SqlDialect* dialect = SqlDialect::of(items);
    if (!dialect)
        return fail(EngineError::Disconnected, "Provider inconnu");
    dialect_ = dialect;

    // Qt's names are shared with the loaded modules, each of which would count for itself.
    database_ = QSqlDatabase::addDatabase(dialect->driver(), QString("ravo%1").arg(quintptr(this)));
    dialect->configure(database_, items);
    if (!database_.open()) {
        const QSqlError error = database_.lastError();
        return fail(isRefusal(error) ? EngineError::AccessDenied : EngineError::Disconnected,
                    error.databaseText());
    }
    watchdog_ = Watchdog::watch(database_);
    QStringList settings = dialect->sessionSettings(items.value(ConnectionKey::Catalog));
    if (const QString schema = items.value(ConnectionKey::Schema); !schema.isEmpty())
        settings << dialect->schemaChoice(schema);
    return std::ranges::all_of(settings, [this](const QString& setting) {
        return execute(SqlRequest{setting, {}}).has_value();
    });
}

// The session goes first: its statements end with it, and need not be freed one by one.
void SqlConnection::close()
{
    watchdog_.reset();
    const QString name = std::exchange(database_, {}).connectionName();
    if (!name.isEmpty())
        QSqlDatabase::removeDatabase(name);
    prepared_.clear();
}

bool SqlConnection::fail(int code, const QString& text)
{
    error_ = code;
    // The lines that follow may quote the statement and its values.
    errorText_ = text.section('\n', 0, 0);
    DEBUGW_EcritTrace("SQL : " + errorText_);
    ADO_WriteToFileLog(errorText_);
    return false;
}

bool SqlConnection::fail(const QSqlError& error)
{
    // A workstation that waits its turn meets this one several times a second.
    if (engineError(error) == EngineError::Busy) {
        error_ = EngineError::Busy;
        errorText_ = error.databaseText().section('\n', 0, 0);
        return false;
    }
    return fail(isLost() ? EngineError::Disconnected : engineError(error), error.databaseText());
}

// A session that was lost has its line in the log already.
bool SqlConnection::isUsable()
{
    if (isLost()) {
        error_ = EngineError::Disconnected;
        return false;
    }
    if (!isOpen())
        return fail(EngineError::BaseNotOpen, "connexion fermée");
    return !statementProbe || statementProbe() || fail(EngineError::StatementRefused, {});
}

QSqlQuery* SqlConnection::run(const SqlRequest& request)
{
    if (!isUsable())
        return nullptr;
    const Watchdog::Exchange exchange(watchdog_);
    if (TraceActive() && ModeDeveloppeur())
        DEBUGW_EcritTrace(request.text);
    if (prepared_.size() > mostPrepared)
        prepared_.clear();
    ++traffic_.statements;

    const bool direct = request.values.isEmpty();
    const auto [entry, isNew] = prepared_.try_emplace(direct ? QString() : request.text, database_);
    QSqlQuery& query = entry->second;
    if (isNew && !direct && !query.prepare(request.text)) {
        fail(query.lastError());
        prepared_.erase(entry);
        return nullptr;
    }
    for (int i = 0; i < request.values.size(); ++i) {
        // Qt would send a text that was never set as NULL.
        const QVariant& value = request.values[i];
        query.bindValue(i, value == QVariant(QString()) ? QVariant("") : value);
    }
    if (execute(query, request))
        return &query;
    fail(query.lastError());
    return nullptr;
}

bool SqlConnection::execute(QSqlQuery& query, const SqlRequest& request) const
{
    QElapsedTimer stopwatch;
    stopwatch.start();
    const bool done = request.values.isEmpty() ? query.exec(request.text) : query.exec();
    if (timed_)
        ADO_WriteToFileLog(QString::number(double(stopwatch.elapsed()) / 1000, 'f', 3) + " sec  " +
                           request.text.simplified());
    return done;
}

std::optional<int> SqlConnection::execute(const SqlRequest& statement)
{
    QSqlQuery* query = run(statement);
    if (!query)
        return std::nullopt;
    const int changed = std::max(query->numRowsAffected(), 0);
    query->finish();
    return changed;
}

std::optional<int> SqlConnection::execute(const SqlScript& script)
{
    int changed = 0;
    for (const SqlRequest& statement : script) {
        const std::optional<int> rows = execute(statement);
        if (!rows)
            return std::nullopt;
        changed += *rows;
    }
    return changed;
}

bool SqlConnection::query(const SqlRequest& request, const RowReader& reader)
{
    QSqlQuery* query = run(request);
    if (!query)
        return false;
    for (; query->next(); ++traffic_.rowsRead)
        reader(*query);
    const bool whole = !query->lastError().isValid() || fail(query->lastError());
    query->finish();
    return whole;
}

std::optional<QVariant> SqlConnection::value(const SqlRequest& request)
{
    QSqlQuery* query = run(request);
    if (!query)
        return std::nullopt;
    const QVariant value = query->next() ? query->value(0) : QVariant();
    query->finish();
    return value;
}

bool SqlConnection::begin()
{
    const Watchdog::Exchange exchange(watchdog_);
    return isUsable() && (database_.transaction() || fail(database_.lastError()));
}

bool SqlConnection::commit()
{
    const Watchdog::Exchange exchange(watchdog_);
    return isUsable() && (database_.commit() || fail(database_.lastError()));
}

void SqlConnection::rollback()
{
    const Watchdog::Exchange exchange(watchdog_);
    if (isOpen())
        database_.rollback();
}

void setStatementProbe(bool (*probe)())
{
    statementProbe = probe;
}

} // namespace ravo
