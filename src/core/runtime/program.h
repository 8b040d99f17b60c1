// The program's identity, the names of its files, and the first steps of every start.
#pragma once

#include <QString>

namespace ravo {

inline constexpr QStringView VersionProgramme = u"2.09  ";
inline constexpr QStringView VersionBase = u"370";

// "RVO", or the value of "/N="; it names the system, users and printer files.
QString PrefixeProgramme();
QString PrefixeProgrammeW();

// The value of "/DM=", else the above; it names the mask container and the message file.
QString PrefixeMessages();
QString PrefixeMessagesW();

// The value of "/TEMP=".
QString RepertoireTemporaire();

// The 3-character code of the user; blank for the administrator and before anybody has logged in.
const QString& currentUserCode();
void setCurrentUserCode(const QString& code);

// The user's part of per-user file names: his code, else the value of "/SUP=", else "___".
QString userFileTag();

// Finds the product folder: the first that holds "RVO.SYS" of the current folder, the folder of
// this code (a program or a module), the setting "ServerPath" and the main program's folder.
void INITAPP();

// With the switch "?", traces a step of the start.
void TraceChargementUnite(QStringView tag);

// Takes the command line, starts the trace, finds the product folder and makes its "UTIL".
// "/REGSERVER" and "/UNREGSERVER" do their work here and end the program with exit code 1.
void NPRG_Initialise(int argc, char** argv);

// Makes the desktop open our documents with this program, and records the product folder.
void NPRG_Enregistre();
void NPRG_Desenregistre();

} // namespace ravo
