// All that differs from one kind of server to another. A dialect only writes statements.
#pragma once

#include "core/database/sql/request.h"

#include <QStringList>

#include <functional>
#include <vector>

class QSqlDatabase;

namespace ravo {

class TStringConnection;

enum class ColumnType { SmallInteger, Integer, BigInteger, Date, Real, Text, Binary };

struct SqlColumn {
    QString name;
    ColumnType type = ColumnType::Integer;
    int size = 0;          // of a text or a binary; 0 for any length
    bool nullable = false; // else it is zero by default; a date is always null by default
};

// Rows to write, held column by column. An update or a deletion finds them by the first column.
// Any other column may hold a single value, which is then that of every row.
struct SqlRows {
    QString table;
    std::vector<SqlColumn> columns;
    std::vector<QVariantList> values = std::vector<QVariantList>(columns.size());

    qsizetype count() const { return values.front().size(); }
    void add(const QVariantList& row);
};

// In exported data the first characters are written as the second, which the code page lacks.
inline constexpr QStringView reservedInExports = u"\r\n|\\";
inline constexpr QStringView exportEscapes = u"␍␊∣∖";

using SqlScript = std::vector<SqlRequest>;

// The server's own tool for loading text files. It reads a script, named by its last argument.
struct BulkLoader {
    QString program; // empty when there is none
    QStringList arguments;
    // The way to the base, with the password: neither a file nor the command line holds it.
    std::vector<std::pair<QString, QString>> environment;
    QString opening; // the first lines of the script
};

class SqlDialect {
public:
    virtual ~SqlDialect() = default;

    // By the "Provider" item; null when it names no server that we know.
    static const SqlDialect* of(const TStringConnection& items);
    static const SqlDialect& postgres();
    static const SqlDialect& sqlServer();
    static const SqlDialect& oracle();

    virtual QString driver() const { return "QODBC"; }
    // The whole way to the server, the account included.
    virtual void configure(QSqlDatabase& database, const TStringConnection& items) const = 0;
    virtual QStringList sessionSettings(const QString& catalog) const = 0;
    // These let a second dictionary lie in the database of a company, with tables of the same
    // names. Empty where a session cannot choose the part that it works in.
    virtual QStringList schemaChoice(const QString& /*schema*/) const { return {}; }
    virtual QString schemaCreation(const QString& schema) const
    {
        return "CREATE SCHEMA " + name(schema);
    }
    virtual QStringList databaseCreation(const QString& catalog) const = 0;
    virtual QString databaseRemoval(const QString& catalog) const;

    // A table or a column, in the case that the server gives to names written without quotes.
    virtual QString name(const QString& identifier) const = 0;
    QString names(const std::vector<SqlColumn>& columns) const;
    virtual QString typeOf(const SqlColumn& column) const = 0;
    // With `keyed` the first column is the primary key.
    QString tableCreation(const QString& table, const std::vector<SqlColumn>& columns,
                          bool keyed) const;

    // For a table whose rows are all rewritten again and again.
    virtual QStringList roomForRewrites(const QString&) const { return {}; }

    // Any number of rows may have NULL in the column.
    virtual QString uniqueIndex(const QString& table, const QString& column) const;
    // The rows of `table` are deleted with the row of `owner` that their column names.
    virtual QString ownership(const QString& table, const QString& column, const QString& owner,
                              const QString& key) const;
    // Creates "GetMatriculeMaxPlusUn", which is given as many nines as a code may have digits, and
    // answers the highest number that is not above them among the codes of the column, plus one.
    virtual QString numberingFunction(const QString& table, const QString& column) const = 0;
    virtual SqlRequest GetMatriculeMaxPlusUn(const QString& nines) const = 0;

    // These give one statement for each row, unless the server has a better way.
    virtual SqlScript insertion(const SqlRows& rows) const;
    virtual SqlScript update(const SqlRows& rows) const;
    virtual SqlScript deletion(const SqlRows& rows) const;

    // A server that takes arrays spares a batch a round trip for each employee. Where it does not,
    // the two queries that follow are empty.
    virtual bool takesArrays() const { return false; }
    // For each range of an index column, the first `limit` rows of `selection` from its low bound
    // to just below its high one, and the first row from there on. Their order is not defined.
    virtual SqlRequest rowsOfRanges(const QString& /*selection*/, const QString& /*column*/,
                                    const QVariantList& /*lows*/, const QVariantList& /*highs*/,
                                    int /*limit*/) const
    {
        return {};
    }
    // Does what lock() does for each of them, and answers the ids of the locks that it took.
    virtual SqlRequest locks(const std::vector<qint64>&) const { return {}; }

    // Reads the rows and keeps them from others until the transaction ends.
    virtual QString readForUpdate(const QString& column, const QString& table) const = 0;
    // The same without waiting: rows that another session holds are left out.
    virtual QString readIfFree(const QString& column, const QString& table) const;
    // Makes the transaction in progress wait that long at most for a lock, and then fail as Busy.
    // Empty where that failure cannot be told from others.
    virtual QString lockPatience(int /*milliseconds*/) const { return {}; }
    // Statements that keep the transaction in progress from writing, and a query in it from lasting
    // longer, as far as the server knows how.
    virtual QStringList readingOnly(int /*milliseconds*/) const { return {}; }
    // Statements that keep newcomers from reading the table until the transaction ends. The last
    // one counts the other workstations. None where a rollback would not undo a change of layout.
    virtual QStringList exclusiveUse(const QString& /*table*/) const { return {}; }
    // For a workstation's further sessions, which that count leaves out.
    virtual SqlScript sideSessionSettings() const { return {}; }
    virtual QString savepoint(int depth) const;
    virtual QString rollbackTo(int depth) const;
    // A lock of the session. The query does not wait, and answers 1 when it took the lock.
    virtual SqlRequest lock(qint64 id) const = 0;
    virtual SqlScript unlock(const std::vector<qint64>& ids) const = 0;

    // A stored request or a fragment, which may use SQL Server's "TOP 0" and "IsNull", and the
    // standard "SET CONSTRAINTS ALL".
    virtual QString translate(const QString& request) const { return request; }
    // Writes out the functions that data/requests/README.md offers to stored requests.
    QString expandFunctions(QString request) const;

    // What ends a statement in a script file.
    virtual QString separator() const { return ";"; }
    // The control file that loads the data of an exported table: see table_export.h.
    virtual QString GenereFichierCTL(const QString& table, const std::vector<SqlColumn>& columns,
                                     const QString& dataPath) const = 0;
    virtual BulkLoader bulkLoader(const TStringConnection&) const { return {}; }
    // The line of the loader's script that runs a control file of its own folder.
    virtual QString GenereLigneBCP(const QString& /*controlFile*/) const { return {}; }

protected:
    // A script that loads the data as texts with `copy`, then converts them with `conversion`.
    QString stagedLoad(const QString& table, const std::vector<SqlColumn>& columns,
                       const QString& copy,
                       const std::function<QString(const SqlColumn&)>& conversion) const;
    virtual QString emptyBinary() const = 0;
    // The text with the letters `from` changed into `to`, compared by character code. An empty one
    // is a blank.
    virtual QString folded(const QString& text, const QString& from, const QString& to) const = 0;
    // 0 or 1. A binary is stored without its final zeros.
    virtual QString bitOf(const QString& binary, int bit) const = 0;
    // The two bytes that a key which starts with this employee number starts with.
    virtual QString employeeKey(const QString& number) const = 0;
    static QString quoted(QString text, QChar open = '"', QChar close = '"');
    static QString standardised(QString request, const QString& firstNotNull);
};

} // namespace ravo
