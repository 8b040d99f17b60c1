// ravo-setup [--sample] [--sql CONNECTION] [--assistant demarrage|utilisateur] [--portail oui|non]
//            [--paquet FILE] FOLDER
// Makes a product folder, or renews the program's files in it. With --paquet it also writes a
// package of the standard plan, for other installations to install.
#include "core/maintenance/company/plan_package.h"
#include "core/maintenance/installation/installation.h"
#include "core/maintenance/sample/sample_company.h"
#include "core/runtime/exceptions.h"
#include "core/session/users.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QHostInfo>

#include <iostream>
#include <termios.h>
#include <unistd.h>

namespace {

QString readSecret(const char* prompt)
{
    std::cerr << prompt;
    termios saved{};
    const bool onTerminal = tcgetattr(STDIN_FILENO, &saved) == 0;
    termios silent = saved;
    silent.c_lflag &= ~tcflag_t(ECHO);
    if (onTerminal)
        tcsetattr(STDIN_FILENO, TCSANOW, &silent);
    std::string line;
    std::getline(std::cin, line);
    if (onTerminal)
        tcsetattr(STDIN_FILENO, TCSANOW, &saved);
    std::cerr << '\n';
    return QString::fromStdString(line);
}

QString askAdministratorPassword()
{
    const QString password = readSecret("Mot de passe de l'administrateur : ");
    if (password.isEmpty())
        throw ravo::Error("L'administrateur doit avoir un mot de passe.");
    if (isatty(STDIN_FILENO) && readSecret("Confirmation : ") != password)
        throw ravo::Error("Les deux saisies diffèrent.");
    return password;
}

// Neither a socket's folder nor this computer.
bool isDistant(const QString& server)
{
    const QString host = server.section(',', 0, 0);
    return !host.isEmpty() && !host.startsWith('/') && host != "localhost" && host != "::1" &&
           !host.startsWith("127.") &&
           host.compare(QHostInfo::localHostName(), Qt::CaseInsensitive) != 0;
}

// Every user of the machine can read a command line, so the password is asked for.
std::optional<ravo::TStringConnection> serverOf(const std::optional<QString>& connection)
{
    using namespace ravo::ConnectionKey;
    if (!connection)
        return std::nullopt;
    auto server = ravo::TStringConnection::parse(*connection);
    if (!server || !server->value(Password).isEmpty())
        throw ravo::Error(
            "La connexion s'écrit « host=… port=… user=… dbname=… », sans mot de passe.");
    // This account owns every company: its password must not go to whoever answers in the place of
    // a distant server.
    if (server->value(Provider) == "PostgreSQL" && server->value(SslMode).isEmpty() &&
        isDistant(server->value(Server)))
        server->set(SslMode, "verify-full");
    const QString password = readSecret("Mot de passe du serveur (vide s'il n'en faut pas) : ");
    return password.isEmpty() ? *server
                              : server->GSOC_ChaineAvecMotDePasse(server->value(User), password);
}

// Every user of the machine reads it in the list of processes until the program ends.
void hideConnection(int argc, char** argv)
{
    for (int i = 1; i + 1 < argc; ++i) {
        if (qstrcmp(argv[i], "--sql") == 0)
            std::fill_n(argv[i + 1], qstrlen(argv[i + 1]), ' ');
    }
}

void addSampleCompanies()
{
    for (const auto company : {ravo::SampleCompany::Demo, ravo::SampleCompany::Annual}) {
        if (!QFile::exists(ravo::sampleCompanyPath(company)))
            ravo::createSampleCompany(company);
    }
    // The first steps of a company are done there.
    if (!ravo::setWaitingAssistant(ravo::codeAdministrateur, false))
        throw ravo::Error("L'administrateur n'a pas pu être enregistré.");
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    QStringList arguments = application.arguments().mid(1);
    hideConnection(argc, argv);
    const bool sample = arguments.removeOne("--sample");
    const auto option = [&](const char* name) -> std::optional<QString> {
        const qsizetype at = arguments.indexOf(name);
        if (at < 0 || at + 1 >= arguments.size())
            return std::nullopt;
        const QString value = arguments[at + 1];
        arguments.remove(at, 2);
        return value;
    };
    const std::optional<QString> connection = option("--sql");
    const std::optional<QString> assistant = option("--assistant");
    const std::optional<QString> package = option("--paquet");
    const std::optional<QString> portail = option("--portail");
    const bool greetsUser = assistant == "utilisateur";
    if (arguments.size() != 1 || arguments[0].startsWith('-') ||
        (assistant && !greetsUser && assistant != "demarrage") ||
        (portail && portail != "oui" && portail != "non")) {
        std::cerr << "Usage : ravo-setup [--sample] [--sql CONNEXION] "
                     "[--assistant demarrage|utilisateur] [--portail oui|non] "
                     "[--paquet FICHIER] DOSSIER\n";
        return 2;
    }
    try {
        ravo::Installation installation{
            .folder = arguments[0],
            .administratorPassword = sample ? +[] { return QString(); } : askAdministratorPassword,
            .addCompanies = sample ? addSampleCompanies : +[] {},
            .server = serverOf(connection),
            .notice = [](const QString& text) { std::cerr << text.toStdString() << '\n'; }};
        if (assistant)
            installation.assistant = greetsUser ? ravo::AssistantAccueil::Utilisateur
                                                : ravo::AssistantAccueil::Demarrage;
        const QString packagePath = package ? QFileInfo(*package).absoluteFilePath() : QString();
        if (portail)
            installation.portail = portail == "oui";
        ravo::install(installation);
        if (package)
            ravo::writePaquet(packagePath);
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
    return 0;
}
