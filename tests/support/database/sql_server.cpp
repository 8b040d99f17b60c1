#include "support/database/sql_server.h"

#include "core/database/company/bases.h"
#include "core/database/sql/server/connection.h"
#include "core/database/sql/server/installation.h"
#include "core/database/sql/tables/server_database.h"
#include "core/platform/paths.h"
#include "support/core/sandbox.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QLockFile>

#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <grp.h>
#include <pwd.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace ravo::test {

namespace {

constexpr int patienceMs = 120'000;
const QString programs = "/usr/lib/postgresql/15/bin/";

int engineRequests = 0;

// PostgreSQL refuses to run as root.
struct Account {
    uid_t user = getuid();
    gid_t group = getgid();

    Account()
    {
        if (const passwd* nobody = user == 0 ? getpwnam("nobody") : nullptr) {
            user = nobody->pw_uid;
            group = nobody->pw_gid;
        }
    }
};

// The program also ends with the test, however that ends.
void startUnprivileged(QProcess& process, const QString& program, const QStringList& arguments)
{
    process.setWorkingDirectory("/");
    process.setChildProcessModifier([account = Account()] {
        if (getuid() != account.user &&
            (setgroups(0, nullptr) != 0 || setgid(account.group) != 0 || setuid(account.user) != 0))
            _exit(1);
        prctl(PR_SET_PDEATHSIG, SIGQUIT);
    });
    process.start(programs + program, arguments);
}

QString outputOf(QProcess& process)
{
    if (!process.waitForFinished(patienceMs) || process.exitStatus() != QProcess::NormalExit ||
        process.exitCode() != 0)
        throw std::runtime_error((process.program() + " failed: " + process.errorString() + '\n' +
                                  process.readAllStandardError())
                                     .toStdString());
    return process.readAllStandardOutput();
}

QString run(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    return outputOf(process);
}

void giveToServer(const QString& folder)
{
    const Account account;
    run("chown", {"-R", QString("%1:%2").arg(account.user).arg(account.group), folder});
}

// initdb takes seconds, so the build folder keeps an empty cluster for every test to copy.
void makeCluster(const QString& folder)
{
    const QString data = folder + "/data";
    const QString model = programFolder() + "postgres-cluster";
    QLockFile lock(model + ".lock");
    lock.setStaleLockTime(0);
    lock.lock();
    if (QFile::exists(model)) {
        lock.unlock();
        run("cp", {"-a", model, data});
        return giveToServer(folder);
    }
    giveToServer(folder);
    QProcess initdb;
    startUnprivileged(initdb, "initdb",
                      {"--no-sync", "--username=ravo", "--encoding=UTF8", "--locale=C",
                       "--auth=trust", "--wal-segsize=1", data});
    outputOf(initdb);
    writeFile(data + "/pg_hba.conf", "local all ravo trust\nlocal all all scram-sha-256\n");
    QDir(model + ".new").removeRecursively();
    run("cp", {"-a", data, model + ".new"});
    QDir().rename(model + ".new", model);
}

std::vector<int> serverSockets()
{
    std::vector<int> sockets;
    for (int file = 0; file < FD_SETSIZE; ++file) {
        sockaddr_un peer{};
        socklen_t size = sizeof peer - 1;
        if (getpeername(file, reinterpret_cast<sockaddr*>(&peer), &size) == 0 &&
            std::strstr(peer.sun_path, ".s.PGSQL."))
            sockets.push_back(file);
    }
    return sockets;
}

} // namespace

SqlServer::SqlServer() : folder_(QDir::tempPath() + "/ravo-pg-XXXXXX")
{
    makeCluster(folder_.path());
    startServer();
}

void SqlServer::startServer()
{
    process_.setStandardErrorFile(folder_.filePath("log"));
    startUnprivileged(process_, "postgres",
                      {"-D", folder_.filePath("data"), "-k", folder_.path(), "--listen_addresses=",
                       "--fsync=off", "--shared_buffers=16MB", "--max_connections=20",
                       "--max_locks_per_transaction=256", "--autovacuum=off"});

    const QDeadlineTimer deadline(patienceMs);
    for (SqlConnection session; !session.open(connectionItems());) {
        constexpr int pauseMs = 10;
        process_.waitForFinished(pauseMs);
        if (process_.state() == QProcess::NotRunning || deadline.hasExpired())
            throw std::runtime_error("PostgreSQL does not start: " +
                                     contentOf(folder_.filePath("log")).toStdString());
    }
    ADO_InitialiseBase(connectionItems());
}

SqlServer::~SqlServer()
{
    ADO_LibereBase();
    stopServer();
}

void SqlServer::installServer() const
{
    EXPECT_TRUE(connectionItems().GSOC_CreeFichierConnexion(serverFileName));
}

void SqlServer::stopServer()
{
    thawServer();
    if (process_.state() == QProcess::NotRunning)
        return;
    kill(pid_t(process_.processId()), SIGQUIT);
    process_.waitForFinished(patienceMs);
}

void SqlServer::freezeServer()
{
    frozen_ = runSql("postgres", "SELECT string_agg(CAST(pid AS text), ' ') FROM pg_stat_activity"
                                 " WHERE pid <> pg_backend_pid()")
                  .toString()
                  .split(' ', Qt::SkipEmptyParts);
    frozen_ << QString::number(process_.processId());
    for (const QString& process : frozen_)
        kill(process.toInt(), SIGSTOP);
}

void SqlServer::thawServer()
{
    for (const QString& process : std::exchange(frozen_, {}))
        kill(process.toInt(), SIGCONT);
}

QString SqlServer::connectionText(const QString& database) const
{
    return QString("host='%1' user=ravo dbname='%2'").arg(folder_.path(), database);
}

TStringConnection SqlServer::connectionItems(const QString& database) const
{
    return TStringConnection::parse(connectionText(database)).value();
}

QVariant SqlServer::runSql(const QString& database, const QString& statement) const
{
    SqlConnection session;
    const auto value =
        session.open(connectionItems(database)) ? session.value({statement, {}}) : std::nullopt;
    EXPECT_TRUE(value) << statement.toStdString() << ": " << session.errorText().toStdString();
    return value.value_or(QVariant());
}

QString SqlServer::runScript(const QString& database, const QString& path) const
{
    return run(programs + "psql",
               {"-X", "-v", "ON_ERROR_STOP=1", "-f", path, connectionText(database)});
}

OnTheEngine::OnTheEngine()
{
    ++engineRequests;
}

OnTheEngine::~OnTheEngine()
{
    --engineRequests;
}

void takeOwnSession()
{
    // Closing them would say goodbye to the server in the parent's name.
    const int nowhere = open("/dev/null", O_RDWR);
    for (const int socket : serverSockets())
        dup2(nowhere, socket);
    close(nowhere);
    if (auto* base = dynamic_cast<ServerDatabase*>(databaseOf())) {
        base->close();
        if (base->connect(TStringConnection(base->items())) != 0)
            _exit(1);
    }
}

void waitForKilledSessions()
{
    const auto base = sqlDatabase(GSOC_ConnexionADO());
    const SqlRequest sessions{
        "SELECT COUNT(*) FROM pg_stat_activity WHERE backend_type = 'client backend'", {}};
    const QDeadlineTimer deadline(patienceMs);
    while (base && base->queryValue(sessions).value_or(0).toULongLong() > serverSockets().size())
        ASSERT_FALSE(deadline.hasExpired());
}

std::unique_ptr<SqlServer> serverIfAsked()
{
    const bool asked =
        qEnvironmentVariableIsSet("RAVO_TEST_SQL") && ADO_TypeBase() < 0 && engineRequests == 0;
    return asked ? std::make_unique<SqlServer>() : nullptr;
}

} // namespace ravo::test
