// A base on a server, as the routines that run statements of their own see it.
#pragma once

#include "core/database/database.h"
#include "core/database/sql/request.h"

#include <map>
#include <optional>

namespace ravo {

class SqlDatabase : public Database {
public:
    bool isSql() const final { return true; }
    virtual bool isOracle() const { return false; }
    // Asks the server whether the session still stands, and reports nothing.
    virtual bool answers() { return true; }
    // What the server said when it last refused a statement.
    virtual QString lastRefusal() const { return {}; }

    // Each answers nothing when it failed, which the user has then been told.
    virtual std::optional<int> execute(const SqlRequest& statement) = 0; // the rows it changed
    // The first column of the first row; null when there is no row.
    virtual std::optional<QVariant> queryValue(const SqlRequest& query) = 0;
    // The highest employee code that is a number of at most so many digits, plus one.
    virtual std::optional<qint64> GetMatriculeMaxPlusUn(int digits) = 0;

    // The stored requests read so far; empty for a missing one. A batch asks for some with every
    // employee, and must not go to the disk each time.
    std::map<int, QString> requestTexts;
};

// The base that GSOC_ConnexionADO names; null for 0, that is outside SQL mode.
inline std::shared_ptr<SqlDatabase> sqlDatabase(int connection)
{
    return std::dynamic_pointer_cast<SqlDatabase>(Database::fromHandle(connection));
}

} // namespace ravo
