// SQL installations: the server that receives new companies, and the way from a connection file to
// an open base.
#pragma once

#include "core/database/sql/server/connection_string.h"

#include <functional>

namespace ravo {

struct TDescripteurBase;

// The connection file of the server itself, in the product folder. It makes an SQL installation.
inline constexpr const char* serverFileName = "SERVEUR.INI";

// A company file of this size or more is a base of the engine.
inline constexpr qint64 connectionFileLimit = 1024;

// From now on a new company is a database of this server, and connection files can be opened.
void ADO_InitialiseBase(const TStringConnection& server);
// The same with the server of the product folder, if it names one.
void ADO_InitialiseBase();
void ADO_LibereBase();
// 0 for PostgreSQL and SQL Server, 1 for Oracle, -1 outside an SQL installation.
int ADO_TypeBase();

// Where new companies go; nothing outside an SQL installation.
const std::optional<TStringConnection>& serveurInstalle();

// Answers what `connect` does: 0, or a code of engine_errors.h. When the server refuses the
// account, it is tried again with the administration account, whose password the user gives.
int connectAskingPassword(const TStringConnection& items,
                          const std::function<int(const TStringConnection&)>& connect);

// Asks for the password of `account` on that server; nothing when the user gives up. The shell
// fills it.
using SqlPasswordPrompt =
    std::function<std::optional<QString>(const QString& account, const QString& server)>;
void setSqlPasswordPrompt(SqlPasswordPrompt prompt);

// The name of the open company's database; empty outside SQL mode.
QString GSOC_CatalogueBase(const TDescripteurBase* set = nullptr);

// How to reach a company, with the account that opened it if it is the open one. Nothing for a
// company that is on the engine.
std::optional<TStringConnection> serverOfCompany(const QString& path);

// Whether the two files lead to the same database: one is then a copy of the other, and deleting
// what it leads to would take both.
bool meneALaMemeBase(const QString& path, const QString& other);

// Drops the database of a company that nobody has open, then deletes its connection file.
[[nodiscard]] bool dropSqlCompany(const QString& path);

} // namespace ravo
