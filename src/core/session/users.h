// The users file "<name>.USR", and the hashes of their passwords beside it in "<name>.PWD".
//
// Every user has a line in that second file, with an empty hash when he has no password. A user
// with no line cannot log in: losing the file never opens the door.
#pragma once

#include "core/database/record_file.h"
#include "core/session/records/F_USER.h"

#include <optional>

namespace ravo {

enum IndexUtilisateurs { ParCode = 1, ParNom = 2, ParConnexion = 3 };

inline const QString codeAdministrateur = "   ";
constexpr int longestPassword = 50; // what the login screen takes

QString nomFichierUtilisateurs();
QString nomFichierMotsDePasse();

// Closed when the file cannot be opened.
File<F_USER> OPUT_OuvreFichierUtilisateurs();

std::optional<F_USER> findUser(const QString& code);

// A blank record with the standard display attributes, of a user whom an assistant will greet.
F_USER nouvelUtilisateur();

// One to three letters or digits, since it goes into file names.
bool isValidUserCode(const QString& code);

// Whether the whole file was read, and has nobody of that code: he would lose his password.
bool isFreeUserCode(const QString& code);

// The login name is the code. The record and its password are both written, or neither. With no
// password given, his line of the password file stays as it is.
[[nodiscard]] bool OPUT_CreeUtilisateur(const QString& code, const QString& name,
                                        const std::optional<QString>& password);

[[nodiscard]] bool setUserPassword(const QString& code, const QString& password);
bool userPasswordMatches(const QString& code, const QString& password);
bool userHasNoPassword(const QString& code);
// Whether the password file has his line, whole, without which he cannot log in.
bool userHasEntry(const QString& code);

// Hashes the passwords that older records still hold, and blanks their field.
[[nodiscard]] bool convertOlderPasswords();

// The user who logs in under that name, or under the system account; nothing when there is none.
std::optional<F_USER> userSigningOnAs(bool systemAccount, const QString& login);
std::optional<F_USER> userByLogin(const QString& login);
std::optional<F_USER> userBySystemAccount();
std::optional<F_USER> userByName(const QString& name);

// Whether the person at the keyboard is that user: by his system account if he signs on with it,
// else by his password.
bool authenticates(const F_USER& user, const QString& password);

// "UTIL/<prefix><code>.INI" and the like.
QString nomFichierPreferences(const QString& code, const QString& infix = {});
QString nomFichierTravail(const QString& code);

// Whether he is still to be greeted by an assistant.
bool assistantEnAttente(const QString& code);
[[nodiscard]] bool setWaitingAssistant(const QString& code, bool enAttente);

// Removes his password and every file that the program keeps for him.
void deleteUserFiles(const QString& code);

} // namespace ravo
