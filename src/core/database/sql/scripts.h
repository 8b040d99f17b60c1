// The scripts and stored requests that the program runs on a company's server. They ship with it,
// and a file of the same name in the "REQUETES" of the product folder wins.
#pragma once

#include <QStringList>

#include <optional>

namespace ravo {

// Put off the checks of the foreign keys, and make them: inside one transaction, around a copy.
inline constexpr const char* scriptDesactiveFK = "ExecDesactiveFK.txt";
inline constexpr const char* scriptActiveFK = "ExecActiveFK.txt";

// What the server says when it refuses a statement is noted here.
inline constexpr const char* requestLog = "REQUETES/FILESQL.LOG";

// Where those that ship with the program are.
QString scriptFolder();
// The file that serves under this name.
QString requestPath(const QString& name);
// What a script runs, one after the other: a line "GO" parts them. None, and the user is told, when
// it is missing or empty.
QStringList statementsOf(const QString& name);
// Puts the numbered requests in the product folder, or renews them there. Those that the
// installation has changed are kept: answers their names, or nothing when a write failed.
[[nodiscard]] std::optional<QStringList> installStoredRequests();
QString withoutComments(QString sql);
// False, and the user is told, when a script that a company needs is missing or empty.
[[nodiscard]] bool GSOC_ControleRepertoireServeur();

// Runs a script on the open company; its statements end with a line "GO". Outside SQL mode there
// is nothing to do. On false the user has been told. "%1", "%2"... stand between quotes in the
// script for these values.
[[nodiscard]] bool EXEC_ScriptSQL(const QString& name, const QStringList& values = {});

} // namespace ravo
