// A private PostgreSQL server. While one lives, every new company is created on it:
//
//     class PayslipsOnAServer : public SqlServer, public PayrollTest {};
//
// or `SqlServer server;` as a member or a variable, ahead of the company. To run any test that uses
// OpenCompany or ProgramTest on a server, set RAVO_TEST_SQL=1.
#pragma once

#include "core/database/sql/server/connection_string.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QVariant>

#include <memory>

namespace ravo::test {

class SqlServer {
public:
    // Throws when PostgreSQL is missing or does not start.
    SqlServer();
    ~SqlServer();

    // As `payroll-run --sql` and psql take it. The account "ravo" needs no password; others do.
    QString connectionText(const QString& database = "postgres") const;
    TStringConnection connectionItems(const QString& database = "postgres") const;

    // Runs a statement in a session of its own; answers the first value of a query.
    QVariant runSql(const QString& database, const QString& statement) const;
    // The output of psql on this script, in which nothing may fail.
    QString runScript(const QString& database, const QString& path) const;

    // Makes the product folder an SQL installation, for the programs that the test starts.
    void installServer() const;

    void stopServer();
    void startServer();
    // A frozen server keeps its sessions, and answers nothing.
    void freezeServer();
    void thawServer();

private:
    QTemporaryDir folder_;
    QProcess process_;
    QStringList frozen_; // process numbers
};

// For a test that is about the engine itself. As a base class or a variable ahead of the company,
// it keeps that company on the engine whatever RAVO_TEST_SQL says.
class OnTheEngine {
public:
    OnTheEngine();
    ~OnTheEngine();
    OnTheEngine(const OnTheEngine&) = delete;
};

// Both do nothing on the engine.
// For a forked copy of the test, first of all: leaves the sessions to its parent, and connects the
// open company again.
void takeOwnSession();
// A server frees the locks of a killed program a moment after its death. The company is open.
void waitForKilledSessions();

// Null unless RAVO_TEST_SQL is set, no server is running yet and nothing asks for the engine.
std::unique_ptr<SqlServer> serverIfAsked();

} // namespace ravo::test
