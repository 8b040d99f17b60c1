// All that differs from one kind of server to another. A dialect only writes statements.
#pragma once

#include "database/sql/request.h"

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
    int size = 0; // of a text or a binary; 0 for any length
};

// Rows to write, held column by column. An update or a deletion finds them by the first column.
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

class SqlDialect {
public:
    virtual ~SqlDialect() = default;

    // By the "Provider" item; null when it names no server that we know.
    static const SqlDialect* of(const TStringConnection& items);
    static const SqlDialect& postgres();
    static const SqlDialect& sqlServer();
    static const SqlDialect& oracle();

    virtual QString driver() const { return "QODBC"; }
    virtual void configure(QSqlDatabase& database, const TStringConnection& items) const = 0;
    virtual QStringList sessionSettings(const QString& catalog) const = 0;
    virtual QStringList databaseCreation(const QString& catalog) const = 0;
    virtual QString databaseRemoval(const QString& catalog) const;

    // A table or a column, in the case that the server gives to names written without quotes.
    virtual QString name(const QString& identifier) const = 0;
    QString names(const std::vector<SqlColumn>& columns) const;
    virtual QString typeOf(const SqlColumn& column) const = 0;
    // Columns are zero by default, and dates null. With `keyed` the first is the primary key.
    QString tableCreation(const QString& table, const std::vector<SqlColumn>& columns,
                          bool keyed) const;

    // These give one statement for each row, unless the server has a better way.
    virtual SqlScript insertion(const SqlRows& rows) const;
    virtual SqlScript update(const SqlRows& rows) const;
    virtual SqlScript deletion(const SqlRows& rows) const;

    // Reads the rows and keeps them from others until the transaction ends.
    virtual QString readForUpdate(const QString& column, const QString& table) const = 0;
    virtual QString savepoint(int depth) const;
    virtual QString rollbackTo(int depth) const;
    // A lock of the session. The query does not wait, and answers 1 when it took the lock.
    virtual SqlRequest lock(qint64 id) const = 0;
    virtual SqlScript unlock(const std::vector<qint64>& ids) const = 0;

    // A stored request or a fragment, which may use SQL Server's "TOP 0" and "IsNull".
    virtual QString translate(const QString& request) const { return request; }

    // What ends a statement in a script file.
    virtual QString separator() const { return ";"; }
    // The control file that loads the data of an exported table: see table_export.h.
    virtual QString GenereFichierCTL(const QString& table, const std::vector<SqlColumn>& columns,
                                     const QString& dataPath) const = 0;

protected:
    // A script that loads the data as texts with `copy`, then converts them with `conversion`.
    QString stagedLoad(const QString& table, const std::vector<SqlColumn>& columns,
                       const QString& copy,
                       const std::function<QString(const SqlColumn&)>& conversion) const;
    virtual QString emptyBinary() const = 0;
    static QString quoted(QString text, QChar open = '"', QChar close = '"');
    static QString standardised(QString request, const QString& firstNotNull);
};

} // namespace ravo
