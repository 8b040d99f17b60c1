#include "app/shell/users/configuration_import.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/session/users.h"
#include "core/workstation/generator_files.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>
#include <QScopeGuard>

namespace ravo {
namespace {

constexpr int groupe = 211;
constexpr int questionImport = 851;
constexpr int messageImported = 456;
enum Commande { Importer = 206 };
const QString rightsFiles = "UTIL/*.CFD";
const QString administratorRights = "___.CFD";

void require(bool done, const QString& name)
{
    if (!done)
        throw Error(name + " : " + fileErrorText());
}

// Each copy gets its name followed by `suffix`.
void CopieFichiersConfiguration(const QString& source, const QString& pattern,
                                const FileListener& copying, const QString& suffix = {})
{
    const QString folder = DOS_DecoupeChemin(pattern).folder;
    for (const QString& path : DOS_ChercheFichiers(source + pattern)) {
        if (fileNameOf(path) == administratorRights)
            continue;
        copying(folder + fileNameOf(path));
        while (!(QDir().mkpath(productPath(folder)) &&
                 VARINST_CopieFichier(path, folder + fileNameOf(path) + suffix)))
            require(MAIN_AfficheBoite(Boite::Question, path, fileErrorText(),
                                      "Voulez-vous réessayer ?") == Reponse::Oui,
                    path);
    }
}

bool completeLoginNames()
{
    const File<F_USER> users = OPUT_OuvreFichierUtilisateurs();
    for (F_USER& user : records(users, 0)) {
        if (!user.US_Connexion.isEmpty())
            continue;
        user.US_Connexion = user.US_Code.text().trimmed();
        user.US_CompteSystemeParDefaut = 0;
        if (!written(SMODIFIER(users)))
            return false;
    }
    return true;
}

// An installation from before the hashes has no password file: its records hold the passwords.
bool replaceUsers(const QString& source)
{
    const QString users = nomFichierUtilisateurs();
    const QString passwords = nomFichierMotsDePasse();
    const bool hashed = QFile::exists(resolvePath(passwords, source));
    return VARINST_CopieFichier(source + users, users) &&
           (hashed ? VARINST_CopieFichier(source + passwords, passwords)
                   : replaceFile(passwords, {})) &&
           opened(SREORGANISER("UTILISAT.BBL", users, "USER")) && convertOlderPasswords() &&
           completeLoginNames() && findUser(codeAdministrateur) && userHasEntry(codeAdministrateur);
}

void deleteRights(const QString& pattern)
{
    for (const QString& path : DOS_ChercheFichiers(productPath(pattern))) {
        if (fileNameOf(path) != administratorRights)
            DeleteF(path);
    }
}

// The rights come with their users or not at all: a code that both installations use must not open
// to one what the other was granted.
void importUsers(const QString& source, const FileListener& copying)
{
    const QString pending = ".NEW";
    deleteRights(rightsFiles + pending);
    const auto forget = qScopeGuard([&] { deleteRights(rightsFiles + pending); });
    CopieFichiersConfiguration(source, rightsFiles, copying, pending);

    const QStringList files = {nomFichierUtilisateurs(), nomFichierMotsDePasse()};
    for (const QString& name : files)
        require(VARINST_CopieFichier(name, name + ".OLD"), name);
    const bool replaced = replaceUsers(source);
    for (const QString& name : files)
        replaced ? DeleteF(name + ".OLD") : RenameF(name + ".OLD", name, true);
    if (!replaced)
        throw Error(source + files[0] + " est absent ou inutilisable.");
    deleteRights(rightsFiles);
    for (const QString& path : DOS_ChercheFichiers(productPath(rightsFiles + pending)))
        require(RenameF(path, path.chopped(pending.size()), true), path);
}

ScreenAnswer run(int request, const QString& source, QString& current)
{
    if (request != Importer)
        return ScreenAnswer::Close;
    if (source.isEmpty()) {
        bip_erreur();
        return ScreenAnswer::FirstField;
    }
    if (MAIN_AfficheMessage(Boite::Question, questionImport) != Reponse::Oui)
        return ScreenAnswer::Stay;
    try {
        importeConfiguration(source, [&](const QString& name) {
            current = name;
            EcranCourant()->Reaffiche();
            keepWindowsAlive();
        });
    } catch (const Error& error) {
        MAIN_AfficheBoite(Boite::Information, "L'importation a échoué.", error.reason());
        return ScreenAnswer::Stay;
    }
    MAIN_AfficheMessage(Boite::Information, messageImported);
    return ScreenAnswer::Close;
}

} // namespace

void importeConfiguration(const QString& sourceFolder, const FileListener& copying)
{
    const QString source = withFinalSlash(resolvePath(sourceFolder, RepertoireCourant()));
    copying(nomFichierUtilisateurs());
    importUsers(source, copying);
    for (const QString& pattern : {PrefixeProgramme() + ".?GA", QString("GA/*")})
        CopieFichiersConfiguration(source, pattern, copying);
    const QString reports = PrefixeProgramme() + ".FGA";
    require(opened(SREORGANISER("SOCIETE.BBL", reports, "FETATS")), reports);
    // The other installation's list may lack the reports that came with this program.
    const QString shipped = "NEWFGA.SAVE";
    require(!QFile::exists(productPath(shipped)) ||
                (VARINST_CopieFichier(shipped, "NEW.FGA") && PRGROOT_FusionneNouveauxFGA()),
            shipped);
}

void openImportConfiguration()
{
    QString product = RepertoireDonnees();
    QString source;
    QString current;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(groupe, 6, product);
    contexte->bind(groupe, 7, source);
    contexte->bind(groupe, 8, current);
    contexte->onRequest(1, [&](ScreenCall& call) { return run(call.request, source, current); });
    OuvreEcran(EcranImportConfiguration, contexte);
}

} // namespace ravo
