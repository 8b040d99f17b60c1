#include "core/database/sql/server/installation.h"

#include "core/database/company/bases.h"
#include "core/database/company/catalogue.h"
#include "core/database/company/disk_space.h"
#include "core/database/engine_errors.h"
#include "core/database/sql/scripts.h"
#include "core/database/sql/tables/schema_script.h"
#include "core/database/sql/tables/server_database.h"
#include "core/platform/settings.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QSettings>

namespace ravo {

namespace {

constexpr int messageWrongPassword = 7;
constexpr int messageNoPassword = 9;
constexpr int boxDefaultingToNo = 4951;
constexpr const char* creationLog = "REQUETES/CREATE.LOG";

std::optional<TStringConnection> installedServer;
SqlPasswordPrompt passwordPrompt;

QString administrationAccount()
{
    return userSettings().value("SQL/CompteAdministration", "LITRXSBVG").toString();
}

// What a received file may name: a library that it brought along would run as this program.
bool isInstalledDriver(const QString& driver)
{
    const QString folder = qEnvironmentVariable("ODBCSYSINI", "/etc");
    return QSettings(folder + "/odbcinst.ini", QSettings::IniFormat).childGroups().contains(driver);
}

bool readConnectionFile(const QString& path, TStringConnection& items)
{
    if (!items.LitSection(path))
        return false;
    const QString driver = items.value(ConnectionKey::Driver);
    if (driver.isEmpty() || isInstalledDriver(driver))
        return true;
    DEBUGW_EcritTrace("Pilote ODBC inconnu de ce poste : " + driver);
    return false;
}

bool isOfInstalledServer(const TStringConnection& items)
{
    return installedServer && items.value(ConnectionKey::Server)
                                      .compare(installedServer->value(ConnectionKey::Server),
                                               Qt::CaseInsensitive) == 0;
}

// The administration account owns every company: its password goes to another server only when the
// user says so.
bool mayGivePasswordTo(const TStringConnection& items)
{
    return isOfInstalledServer(items) ||
           MAIN_AfficheBoite(boxDefaultingToNo,
                             programText(u"SQLAUT").arg(items.value(ConnectionKey::Server))) ==
               Reponse::Oui;
}

// The caller says that the connection failed; only a more precise cause is told here.
std::shared_ptr<Database> GSOC_ConnecteAvecControle(const QString& path,
                                                    const Dictionary& dictionary, bool interactive)
{
    TStringConnection items;
    if (!readConnectionFile(path, items))
        return nullptr;
    if (!items.isIntegrated() && items.value(ConnectionKey::Password).isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, messageNoPassword);
        return nullptr;
    }
    const auto base = std::make_shared<ServerDatabase>(path, dictionary);
    const auto connect = [&](const TStringConnection& way) { return base->connect(way); };
    int error = interactive ? connectAskingPassword(items, connect) : connect(items);
    if (const std::uint32_t version = base->dictionary().version;
        version != dictionary.version && !GSOC_VersionAttendue(version))
        error = EngineError::WrongVersion;
    if (error == EngineError::WrongVersion)
        TIREX_ControleRetour(error);
    else if (error != 0 && error != EngineError::AccessDenied && interactive)
        MAIN_AfficheBoite(Boite::Information,
                          programText(u"SQLMOT").arg(QFileInfo(path).fileName(),
                                                     items.value(ConnectionKey::Catalog),
                                                     items.value(ConnectionKey::Server)),
                          base->errorText());
    return error == 0 ? base : nullptr;
}

// These two answer why they failed, or nothing.
std::optional<QString> fillDatabase(const TStringConnection& items, const Dictionary& dictionary)
{
    SqlConnection session;
    session.ADO_SetFileLog(creationLog);
    if (session.open(items) && session.begin() &&
        session.execute(creationScript(dictionary, session.dialect())) && session.commit())
        return std::nullopt;
    return session.errorText();
}

std::optional<QString> createDatabase(const QString& path, const QString& catalog,
                                      const Dictionary& dictionary)
{
    static const QRegularExpression soundName(R"(\A[\p{Latin}0-9_][\p{Latin}0-9_ -]{0,49}\z)");
    constexpr qsizetype longestName = 63; // in bytes; PostgreSQL would cut a longer one
    if (!catalog.contains(soundName) || catalog.toUtf8().size() > longestName)
        return programText(u"SQLNOM");

    SqlConnection server;
    server.ADO_SetFileLog(creationLog);
    if (!server.open(*installedServer))
        return server.errorText();
    const QStringList steps = server.dialect().databaseCreation(catalog);
    // A database that was already there is never ours to drop.
    if (!server.execute(SqlRequest{steps.front(), {}}))
        return server.errorText();

    TStringConnection items = *installedServer;
    items.set(ConnectionKey::Catalog, catalog);
    const bool prepared = std::ranges::all_of(steps.mid(1), [&](const QString& step) {
        return server.execute(SqlRequest{step, {}}).has_value();
    });
    std::optional<QString> failure =
        prepared ? fillDatabase(items, dictionary) : server.errorText();
    if (!failure && !items.GSOC_CreeFichierConnexion(path))
        failure = programText(u"SQLFIC");
    if (failure)
        server.execute(SqlRequest{server.dialect().databaseRemoval(catalog), {}});
    return failure;
}

bool CreeBase(const QString& path, const Dictionary& dictionary)
{
    if (!GSOC_ControleRepertoireServeur())
        return false;
    const QString catalog = QFileInfo(path).completeBaseName();
    const std::optional<QString> failure = createDatabase(path, catalog, dictionary);
    if (failure)
        MAIN_AfficheBoite(Boite::Information, programText(u"SQLCRE").arg(catalog), *failure);
    return !failure;
}

} // namespace

void ADO_InitialiseBase(const TStringConnection& server)
{
    installedServer = server;
    setSqlConnector({GSOC_ConnecteAvecControle, CreeBase});
    GSOC_FixeModeSQLAutorise(true);
}

void ADO_InitialiseBase()
{
    TStringConnection server;
    if (!server.LitSection(serverFileName))
        return;
    // Without its driver no company would open, and none could say why.
    const SqlDialect* dialect = SqlDialect::of(server);
    if (!dialect || !QSqlDatabase::isDriverAvailable(dialect->driver()))
        ASMDIVER_ErreurFatale(programText(u"SQLPIL").arg(
            dialect ? dialect->driver() : server.value(ConnectionKey::Provider)));
    ADO_InitialiseBase(server);
}

void ADO_LibereBase()
{
    GSOC_FixeModeSQLAutorise(false);
    setSqlConnector({});
    installedServer.reset();
}

int ADO_TypeBase()
{
    if (!installedServer)
        return -1;
    return SqlDialect::of(*installedServer) == &SqlDialect::oracle() ? 1 : 0;
}

const std::optional<TStringConnection>& serveurInstalle()
{
    return installedServer;
}

int connectAskingPassword(const TStringConnection& items,
                          const std::function<int(const TStringConnection&)>& connect)
{
    int error = connect(items);
    if (error != EngineError::AccessDenied || !passwordPrompt || !mayGivePasswordTo(items))
        return error;
    const QString account = administrationAccount();
    while (error == EngineError::AccessDenied) {
        const std::optional<QString> password =
            passwordPrompt(account, items.value(ConnectionKey::Server));
        if (!password)
            break;
        error = connect(items.GSOC_ChaineAvecMotDePasse(account, *password));
        if (error == EngineError::AccessDenied)
            MAIN_AfficheMessage(Boite::Information, messageWrongPassword);
    }
    return error;
}

void setSqlPasswordPrompt(SqlPasswordPrompt prompt)
{
    passwordPrompt = std::move(prompt);
}

QString GSOC_CatalogueBase(const TDescripteurBase* set)
{
    const auto* base = dynamic_cast<const ServerDatabase*>(databaseOf(set));
    return base ? base->items().value(ConnectionKey::Catalog) : QString();
}

std::optional<TStringConnection> serverOfCompany(const QString& path)
{
    const auto* open = dynamic_cast<const ServerDatabase*>(databaseOf());
    if (open && QFileInfo(open->path()) == QFileInfo(path))
        return open->items();
    TStringConnection items;
    if (installedServer && GSOC_TailleFichier(path) < connectionFileLimit &&
        readConnectionFile(path, items))
        return items;
    return std::nullopt;
}

bool meneALaMemeBase(const QString& path, const QString& other)
{
    const std::optional<TStringConnection> own = serverOfCompany(path);
    const std::optional<TStringConnection> theirs = own ? serverOfCompany(other) : std::nullopt;
    return theirs &&
           std::ranges::all_of(
               std::array{ConnectionKey::Server, ConnectionKey::Catalog}, [&](QStringView key) {
                   return own->value(key).compare(theirs->value(key), Qt::CaseInsensitive) == 0;
               });
}

bool dropSqlCompany(const QString& path)
{
    TStringConnection items;
    if (!installedServer || !readConnectionFile(path, items))
        return false;
    // The company's own server is asked, from another of its databases.
    const QString catalog = items.value(ConnectionKey::Catalog);
    items.set(ConnectionKey::Catalog, installedServer->value(ConnectionKey::Catalog));
    SqlConnection server;
    if (server.open(items) &&
        server.execute(SqlRequest{server.dialect().databaseRemoval(catalog), {}}))
        return DeleteF(path);
    TIREX_ControleRetour(server.error());
    return false;
}

} // namespace ravo
