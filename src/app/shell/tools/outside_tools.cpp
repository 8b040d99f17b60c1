#include "app/shell/tools/outside_tools.h"

#include "app/shell/tools/help_window.h"
#include "app/shell/users/colours_screen.h"
#include "core/database/company/bases.h"
#include "core/database/sql/server/connection_string.h"
#include "core/database/sql/server/installation.h"
#include "core/forms/screen_reader.h"
#include "core/platform/paths.h"
#include "core/platform/settings.h"
#include "core/platform/staged_file.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "toolkit/launcher/running_processings.h"
#include "toolkit/preview/documents.h"
#include "toolkit/windows/frame.h"

#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>

namespace ravo {
namespace {

constexpr int messageIntrouvable = 47;
constexpr int messageDocumentAbsent = 5300;
constexpr int labelDocument = 885;
enum Commande {
    Aide = 1,
    Calculatrice = 26,
    Recompilation = 106,
    Guide = 230,
    Transmission = 277,
    Concepteur = 427,
    Document = 525
};

QString firstExisting(const QStringList& names)
{
    for (const QString& name : names) {
        if (!name.isEmpty() && QFileInfo(productPath(name)).isFile())
            return productPath(name);
    }
    return {};
}

QString helpFile()
{
    const QString base = PrefixeProgramme();
    return firstExisting({base + ".CHM", base + ".PDF", base + ".HTML", guideFile()});
}

QString calculator()
{
    for (const char* name : {"kcalc", "gnome-calculator", "galculator", "mate-calc", "xcalc"}) {
        if (const QString path = QStandardPaths::findExecutable(name); !path.isEmpty())
            return path;
    }
    return {};
}

QString configuredPath(const char* key)
{
    return firstExisting({userSettings().value(key).toString()});
}

void startProgram(const QString& path, const QStringList& arguments = {})
{
    if (!QProcess::startDetached(path, arguments, QFileInfo(path).path()))
        MAIN_AfficheMessage(Boite::Information, messageIntrouvable, path);
}

void showDocument(const QString& path)
{
    if (OuvreDocument(path) != OuvertureDocument::Ouvert)
        MAIN_AfficheMessage(Boite::Information, messageIntrouvable, path);
}

void PRGROOT_Aide(const QString& path)
{
    if (ParametrePresent(u"/TRACERESEAU"))
        return AfficheTraitementsEnCours();
    path == guideFile() ? showGuide() : showDocument(path);
}

int designerRights()
{
    // From the lowest bit up.
    constexpr int functions[] = {42701, 42702, 42703, 42704, 42711, 42705,
                                 42706, 42707, 42708, 42709, 42710};
    int mask = 0;
    for (int bit = 0; const int function : functions)
        mask |= int(UFILED_FonctionAutorisee(function)) << bit++;
    return mask;
}

// Empty unless the open company is on a server.
QString connectionString()
{
    using namespace ConnectionKey;
    TStringConnection connection;
    if (!GSOC_ModeSQL() || !connection.LitSection(GSOC_CheminBase()))
        return {};
    QString text;
    for (const QStringView key : {Provider, Server, Catalog, User, Password, Integrated, SslMode}) {
        if (const QString value = connection.value(key); !value.isEmpty())
            text += key.toString() + '=' + value + ';';
    }
    return text;
}

// The connection string may hold a password: only the user can read the file.
bool writeDesignerSettings()
{
    const QString text =
        QString("[Requeteur]\nCnxString=%1\nDataFolder=%2\nACCESSCODE=%3\nUSERRIGHTS=%4\n")
            .arg(connectionString(), RepertoireDonnees(),
                 userSettings().value("Outils/CodeAccesConcepteur", "TORVILANDEX").toString(),
                 QString::number(designerRights()));
    StagedFile file(productPath("Ostrel.ini"));
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    file.write(text.toUtf8());
    return file.publish();
}

void PRGROOT_LanceConcepteurEtats(const QString& path)
{
    if (!writeDesignerSettings())
        return bip_erreur();
    startProgram(path, {"/SQL=TRUE", "/EXTERNALTABLE=TRUE", "/MULTISOCIETE=TRUE"});
}

// The script may have changed any screen file.
void recompileScreens(const QString& script)
{
    if (!TMDIWindow::instance()->FermeEnfants())
        return void(DialogueCouleurs(couleursDeLaSession()));
    const Sablier sablier;
    QProcess process;
    process.setWorkingDirectory(QFileInfo(script).path());
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.start("/bin/sh", {script});
    if (!process.waitForFinished(-1) || process.exitCode() != 0)
        MAIN_AfficheMessage(Boite::Information, messageIntrouvable, script);
    forgetScreenFiles();
}

// Its row only shows while the document is there.
void registerManual(int numero, const QString& titre, const QString& folder,
                    std::function<int()> label)
{
    registerCommand({.numero = numero,
                     .besoin = Besoin::Rien,
                     .portee = Portee::Aucune,
                     .run =
                         [=] {
                             if (!OuvreDocumentDossier(label(), folder))
                                 MAIN_AfficheMessage(Boite::Information, messageDocumentAbsent,
                                                     NomDocumentLibelle(label(), folder));
                         },
                     .libelle =
                         [=] {
                             const QFileInfo document(NomDocumentLibelle(label(), folder));
                             return document.isFile() ? titre : QString();
                         }});
}

void registerManuals()
{
    constexpr int labelInstallation = 136; // the next one on a server
    const QString manuels = "Manuels";
    for (const auto& [numero, titre, label] : {std::tuple(7, "Manuel de &référence", 25),
                                               {8, "&Prise en main", 27},
                                               {76, "Manuel des &temps", 134},
                                               {77, "Manuel des ressources &humaines", 135},
                                               {257, "Manuel des &déclarations", 857}})
        registerManual(numero, titre, manuels, [label] { return label; });
    registerManual(78, "Manuel d'&installation", manuels,
                   [] { return labelInstallation + (ADO_TypeBase() >= 0); });
    registerManual(9, "&Notice du plan de paie", "SBASE", [] { return 28; });
    registerManual(24, "&Lisez-moi", ".", [] { return 856; });
}

struct Tool {
    Commande numero;
    QString libelle;
    std::function<QString()> locate; // empty when the tool is not there
    std::function<void(const QString& path)> start;
    int droit = 0;
    Besoin besoin = Besoin::Societe;
    Portee portee = Portee::Societe;
};

} // namespace

void registerOutsideTools()
{
    const auto start = [](const QString& path) { startProgram(path); };
    const Tool tools[] = {
        {Aide, "&Aide", helpFile, PRGROOT_Aide, 0, Besoin::Rien, Portee::Aucune},
        {Calculatrice, "&Calculatrice", calculator, start, 0, Besoin::Rien, Portee::Aucune},
        {Recompilation, "Recompiler les écra&ns",
         [] { return firstExisting({"CompilationRSC.Bat"}); }, recompileScreens,
         Recompilation * 100, Besoin::Rien, Portee::ToutesLesSocietes},
        {Guide, "&Guide de la paie", [] { return configuredPath("Outils/Quelvar"); }, showDocument,
         Guide * 100},
        {Transmission, "&Transmettre les déclarations",
         [] { return configuredPath("Outils/Kelmliaison"); }, start},
        {Concepteur, "Concepteur d'&états", [] { return firstExisting({"Brannoc.exe"}); },
         PRGROOT_LanceConcepteurEtats, Concepteur * 100},
        {Document, "&Nouveautés", [] { return firstExisting({LibelleCodeC(labelDocument)}); },
         showDocument},
    };
    for (const Tool& tool : tools) {
        registerCommand(
            {.numero = tool.numero,
             .besoin = tool.besoin,
             .portee = tool.portee,
             .run = [tool] { tool.start(tool.locate()); },
             .droit = tool.droit,
             .libelle = [tool] { return tool.locate().isEmpty() ? QString() : tool.libelle; }});
    }
    registerManuals();
    listenForHelpKey();
}

} // namespace ravo
