// One session on a database server, through Qt SQL. It tells the user nothing: a failure leaves
// its cause here and a line in the trace and in the log.
#pragma once

#include "core/database/sql/server/dialect.h"
#include "core/database/sql/server/watchdog.h"

#include <QSqlDatabase>
#include <QSqlQuery>

#include <functional>
#include <map>
#include <optional>

class QSqlError;

namespace ravo {

class SqlConnection {
public:
    using RowReader = std::function<void(const QSqlQuery&)>;
    struct Traffic {
        qint64 statements = 0;
        qint64 rowsRead = 0;
    };

    SqlConnection() = default;
    ~SqlConnection() { close(); }
    SqlConnection(const SqlConnection&) = delete;
    SqlConnection& operator=(const SqlConnection&) = delete;

    // Fails with AccessDenied when the server answers and refuses.
    bool open(const TStringConnection& items);
    void close();
    bool isOpen() const { return database_.isOpen(); }
    // Not open any more, though it was never closed.
    bool isLost() const { return database_.isValid() && !isOpen(); }
    const SqlDialect& dialect() const { return *dialect_; }

    // Each failure from now on adds a line to this file of the product folder, and with the switch
    // "/TIME" each statement does, with the time that it took.
    void ADO_SetFileLog(const QString& name);
    void ADO_WriteToFileLog(const QString& text) const;

    // Both answer the number of rows changed. A script stops at its first failure.
    std::optional<int> execute(const SqlRequest& statement);
    std::optional<int> execute(const SqlScript& script);
    bool query(const SqlRequest& query, const RowReader& reader);
    // The first column of the first row; invalid when there is no row.
    std::optional<QVariant> value(const SqlRequest& query);

    bool begin();
    bool commit();
    void rollback();

    // Of the last failure: a code of engine_errors.h, and the server's own words.
    int error() const { return error_; }
    const QString& errorText() const { return errorText_; }
    const Traffic& traffic() const { return traffic_; }

private:
    bool isUsable();
    QSqlQuery* run(const SqlRequest& request);
    bool execute(QSqlQuery& query, const SqlRequest& request) const;
    bool fail(int code, const QString& text);
    bool fail(const QSqlError& error);

    const SqlDialect* dialect_ = &SqlDialect::postgres();
    QSqlDatabase database_;
    Watchdog::Pointer watchdog_;
    std::map<QString, QSqlQuery> prepared_; // by text; the empty one runs what has no values
    int error_ = 0;
    QString errorText_;
    QString log_;
    bool timed_ = false;
    Traffic traffic_;
};

// Lets tests fail or kill the program at each statement and each commit in turn. When the probe
// answers false, the server is taken to have refused.
void setStatementProbe(bool (*probe)());

} // namespace ravo
