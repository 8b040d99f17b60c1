#include "core/session/users.h"

#include "core/database/own-format/own_files.h"
#include "core/database/read_guard.h"
#include "core/platform/code_pages.h"
#include "core/platform/desktop.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/passwords.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "core/session/rights_files.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

#include <map>

namespace ravo {
namespace {

constexpr int codeLength = 3;

// In US_MotDePasseBrouille, where older records have 0 or 1: the password is in the other file.
constexpr Byte hashedElsewhere = 2;

const QByteArray refusedHash = "!";

using Hashes = std::map<QString, QByteArray>;

QString padded(const QString& code)
{
    return fixedWidth(code, codeLength);
}

// Lines are "<code>:<hash>". One that is cut or doubled gets a hash that no password has, since
// an empty hash means "no password".
Hashes readHashes()
{
    Hashes hashes;
    QFile file(productPath(nomFichierMotsDePasse()));
    if (!file.open(QIODevice::ReadOnly))
        return hashes;
    while (!file.atEnd()) {
        const QByteArray line = file.readLine();
        if (line.size() <= codeLength || line[codeLength] != ':')
            continue;
        const QString code = fromCp1252(line.left(codeLength));
        const bool sound = line.endsWith('\n') && !hashes.contains(code);
        hashes[code] = sound ? line.mid(codeLength + 1).chopped(1) : refusedHash;
    }
    return hashes;
}

// The users file is held meanwhile, so that two workstations do not lose each other's change.
bool changeHashes(const std::function<void(Hashes&)>& change)
{
    const File<F_USER> users = OPUT_OuvreFichierUtilisateurs();
    if (!users)
        return false;
    SBLOQUER(users, true);
    // Written again from nothing, the file would lock every other user out.
    const QFileInfo stored(productPath(nomFichierMotsDePasse()));
    if (stored.exists() && !stored.isReadable())
        return false;
    Hashes hashes = readHashes();
    change(hashes);
    QByteArray content;
    for (const auto& [code, hash] : hashes)
        content += toCp1252(code) + ':' + hash + '\n';
    return replaceFile(nomFichierMotsDePasse(), content);
}

std::optional<F_USER> search(const F_USER& key, int index)
{
    const File<F_USER> users = OPUT_OuvreFichierUtilisateurs();
    *users = key;
    return users && found(SCHERCHER(users, index)) ? std::optional(*users) : std::nullopt;
}

QString olderPassword(const F_USER& user)
{
    const QByteArray stored = toCp1252(user.US_MotDePasse.text());
    return fromCp1252(user.US_MotDePasseBrouille ? VARINST_BrouilleTexte(stored) : stored);
}

QString fileTag(const QString& code)
{
    return padded(code).replace(' ', '_');
}

} // namespace

QString nomFichierUtilisateurs()
{
    return PrefixeProgramme() + ".USR";
}

QString nomFichierMotsDePasse()
{
    return PrefixeProgramme() + ".PWD";
}

File<F_USER> OPUT_OuvreFichierUtilisateurs()
{
    const File<F_USER> users;
    SOUVRIR(users, nomFichierUtilisateurs());
    return users;
}

std::optional<F_USER> findUser(const QString& code)
{
    F_USER key;
    key.US_Code = padded(code);
    return search(key, ParCode);
}

F_USER nouvelUtilisateur()
{
    F_USER user;
    user.US_MotDePasseBrouille = hashedElsewhere;
    user.US_Attributs = {112, 112, 7, 32};
    user.US_Couleurs = {112, 7, 112, 112, 2, 32};
    user.US_AssistantEnAttente = 1;
    return user;
}

bool isValidUserCode(const QString& code)
{
    static const QRegularExpression form("\\A[A-Za-z0-9]{1,3} *\\z");
    return form.match(code).hasMatch();
}

bool isFreeUserCode(const QString& code)
{
    const ReadGuard reads;
    const File<F_USER> users = OPUT_OuvreFichierUtilisateurs();
    if (!users)
        return false;
    // A damaged index may have lost him, which only the end of a walk tells.
    for (Status read = SPREMIERE(users, ParCode); hasRecord(read);)
        read = SAVANCER(users, ParCode);
    return !findUser(code) && !reads.failed();
}

bool OPUT_CreeUtilisateur(const QString& code, const QString& name,
                          const std::optional<QString>& password)
{
    const File<F_USER> users = OPUT_OuvreFichierUtilisateurs();
    if (!users || !isFreeUserCode(code) || (password && !setUserPassword(code, *password)))
        return false;
    *users = nouvelUtilisateur();
    users->US_Code = padded(code);
    users->US_Nom = name;
    users->US_Connexion = code.trimmed();
    return VARINST_CreeAvecExtension(users);
}

bool setUserPassword(const QString& code, const QString& password)
{
    const QByteArray hash = password.isEmpty() ? QByteArray() : hashPassword(password);
    return changeHashes([&](Hashes& hashes) { hashes[padded(code)] = hash; });
}

bool userPasswordMatches(const QString& code, const QString& password)
{
    const Hashes hashes = readHashes();
    const auto line = hashes.find(padded(code));
    if (line == hashes.end())
        return false;
    return line->second.isEmpty() ? password.isEmpty() : passwordMatches(line->second, password);
}

bool userHasNoPassword(const QString& code)
{
    const Hashes hashes = readHashes();
    return hashes.contains(padded(code)) && hashes.at(padded(code)).isEmpty();
}

bool userHasEntry(const QString& code)
{
    const Hashes hashes = readHashes();
    return hashes.contains(padded(code)) && hashes.at(padded(code)) != refusedHash;
}

bool convertOlderPasswords()
{
    const File<F_USER> users = OPUT_OuvreFichierUtilisateurs();
    if (!users)
        return false;
    for (F_USER& user : records(users, 0)) {
        if (user.US_MotDePasseBrouille == hashedElsewhere)
            continue;
        // With a line, it is the record that is damaged.
        if (!readHashes().contains(padded(user.US_Code)) &&
            !setUserPassword(user.US_Code, olderPassword(user)))
            return false;
        user.US_MotDePasse.clear();
        user.US_MotDePasseBrouille = hashedElsewhere;
        if (!written(SMODIFIER(users)))
            return false;
    }
    return true;
}

std::optional<F_USER> userSigningOnAs(bool systemAccount, const QString& login)
{
    F_USER key;
    key.US_CompteSysteme = systemAccount;
    key.US_Connexion = login;
    return key.US_Connexion == login ? search(key, ParConnexion) : std::nullopt;
}

std::optional<F_USER> userByLogin(const QString& login)
{
    return userSigningOnAs(false, login.trimmed());
}

std::optional<F_USER> userBySystemAccount()
{
    // The index folds case and accents; account names do not.
    const QString account = systemAccount();
    const std::optional<F_USER> user = userSigningOnAs(true, account);
    return user && !account.isEmpty() && user->US_Connexion == account ? user : std::nullopt;
}

std::optional<F_USER> userByName(const QString& name)
{
    F_USER key;
    key.US_Nom = name;
    return search(key, ParNom);
}

bool authenticates(const F_USER& user, const QString& password)
{
    if (user.US_CompteSysteme)
        return !user.US_Connexion.isEmpty() && user.US_Connexion == systemAccount();
    return userPasswordMatches(user.US_Code, password);
}

QString nomFichierPreferences(const QString& code, const QString& infix)
{
    return productPath("UTIL/" + PrefixeProgramme() + infix + fileTag(code) + ".INI");
}

QString nomFichierTravail(const QString& code)
{
    return productPath("UTIL/" + PrefixeProgramme() + '.' +
                       (isBlank(code) ? "___" : code.trimmed()));
}

bool assistantEnAttente(const QString& code)
{
    const std::optional<F_USER> user = findUser(code);
    return user && user->US_AssistantEnAttente != 0;
}

bool setWaitingAssistant(const QString& code, bool enAttente)
{
    const File<F_USER> users = OPUT_OuvreFichierUtilisateurs();
    users->US_Code = padded(code);
    if (!users || !found(SCHERCHER(users, ParCode)))
        return false;
    users->US_AssistantEnAttente = Byte(enAttente);
    return written(SMODIFIER(users));
}

void deleteUserFiles(const QString& code)
{
    changeHashes([&](Hashes& hashes) { hashes.erase(padded(code)); });
    if (!isPlainFileName(code.trimmed()))
        return;
    deleteRightsFiles(code);
    for (const QString& name :
         {nomFichierTravail(code), nomFichierPreferences(code), nomFichierPreferences(code, "RSC"),
          "UTIL/DADSU" + fileTag(code) + ".INI", "UTIL/BASEOPEN." + code.trimmed(),
          "UTIL/FSELSOC." + code.trimmed(), "UTIL/FSELPPU." + code.trimmed(),
          "UTIL/TRITSOC." + code.trimmed(), "UTIL/TRILSOC." + code.trimmed()})
        DeleteF(name);
}

} // namespace ravo
