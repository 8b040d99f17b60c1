// The two databases that the conversion of a company makes on a server: the company's own, and the
// work database that its records go through.
//
// Each bears the mark of its conversion. A later try so tells what an earlier one left, which it
// replaces, from somebody else's database, which it never touches.
#pragma once

#include "core/database/sql/server/connection.h"
#include "core/database/sql/server/connection_string.h"

namespace ravo {

// The name of a company's database: that of its file.
QString GetDataBaseNameFromRvb(const QString& path);

class TPaieDBSQL {
public:
    // `account` is the server's own way in, and `server` a session there.
    TPaieDBSQL(SqlConnection& server, const TStringConnection& account, const QString& name);

    const QString& GetDatabaseName() const { return name_; }
    const TStringConnection& items() const { return items_; }
    SqlConnection& session() { return session_; }

    // Creates it and opens the session. One that exists is refused, unless it may be replaced and
    // bears the mark or is still empty. Answers why it failed, or nothing.
    std::optional<QString> CreateDatabase(const QString& mark, bool replaceable);

private:
    bool isAbandoned(const QString& mark);
    std::optional<QString> DeleteDatabase();

    SqlConnection& server_;
    const QString name_;
    TStringConnection items_;
    SqlConnection session_;
};

class TPaieDBSQLODBC : public TPaieDBSQL {
public:
    static inline const QString suffix = "_ODBC";

    TPaieDBSQLODBC(SqlConnection& server, const TStringConnection& account, const QString& name)
        : TPaieDBSQL(server, account, name + suffix)
    {
    }
};

} // namespace ravo
