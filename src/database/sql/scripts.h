// The scripts that the program runs on a company's server. They ship with it, and the installation
// may put its own under the same name in "REQUETES".
#pragma once

#include <QString>

namespace ravo {

// Put off the checks of the foreign keys, and make them: inside one transaction, around a copy.
inline constexpr const char* scriptDesactiveFK = "ExecDesactiveFK.txt";
inline constexpr const char* scriptActiveFK = "ExecActiveFK.txt";

// Where those that ship with the program are.
QString scriptFolder();
// False, and the user is told, when a script that a company needs is missing or empty.
[[nodiscard]] bool GSOC_ControleRepertoireServeur();

// Runs a script on the open company; its statements end with a line "GO". Outside SQL mode there
// is nothing to do. On false the user has been told.
[[nodiscard]] bool EXEC_ScriptSQL(const QString& name);

} // namespace ravo
