// SQL Server and Oracle, reached through ODBC. Neither has been tried on a server.
#include "core/database/sql/server/connection_string.h"
#include "core/database/sql/server/dialect.h"

#include <QSqlDatabase>

namespace ravo {

namespace {

QString driverName(const TStringConnection& items, const QString& usual)
{
    const QString named = items.value(ConnectionKey::Driver);
    return named.isEmpty() ? usual : named;
}

// Here a company's database has no schema but its own.
const QString schemaRemoval = "DROP SCHEMA IF EXISTS";

SqlScript forEachLock(const QString& text, const std::vector<qint64>& ids)
{
    SqlScript script;
    for (const qint64 id : ids)
        script.push_back({text, {QString::number(id)}});
    return script;
}

class OdbcDialect : public SqlDialect {
protected:
    static QString braced(const QString& value) { return quoted(value, '{', '}'); }

    // In braces, since Qt adds both to the connection string as they are: a name may hold a ";".
    static void setAccount(QSqlDatabase& database, const TStringConnection& items)
    {
        const auto given = [&](QStringView key) {
            const QString value = items.value(key);
            return value.isEmpty() ? QString() : braced(value);
        };
        database.setUserName(given(ConnectionKey::User));
        database.setPassword(given(ConnectionKey::Password));
    }
};

class SqlServer : public OdbcDialect {
public:
    void configure(QSqlDatabase& database, const TStringConnection& items) const override
    {
        setAccount(database, items);
        database.setDatabaseName(
            "DRIVER=" + braced(driverName(items, "ODBC Driver 18 for SQL Server")) +
            ";SERVER=" + braced(items.value(ConnectionKey::Server)) +
            ";DATABASE=" + braced(items.value(ConnectionKey::Catalog)) +
            (items.isIntegrated() ? ";Trusted_Connection=yes" : ""));
    }

    QStringList sessionSettings(const QString&) const override
    {
        return {"SET LOCK_TIMEOUT 30000"};
    }

    // Readers must not wait for the workstation that writes.
    QStringList databaseCreation(const QString& catalog) const override
    {
        return {"CREATE DATABASE " + name(catalog),
                "ALTER DATABASE " + name(catalog) + " SET READ_COMMITTED_SNAPSHOT ON"};
    }

    QString name(const QString& identifier) const override { return quoted(identifier, '[', ']'); }

    QString typeOf(const SqlColumn& column) const override
    {
        constexpr const char* types[] = {"smallint", "int",          "bigint",       "date",
                                         "float",    "nvarchar(%1)", "varbinary(%1)"};
        return QString(types[int(column.type)])
            .replace("%1", column.size == 0 ? "max" : QString::number(column.size));
    }

    QString uniqueIndex(const QString& table, const QString& column) const override
    {
        return SqlDialect::uniqueIndex(table, column) + " WHERE " + name(column) + " IS NOT NULL";
    }

    QString ownership(const QString& table, const QString& column, const QString& owner,
                      const QString& key) const override
    {
        return SqlDialect::ownership(table, column, owner, key).remove(" DEFERRABLE");
    }

    QString numberingFunction(const QString& table, const QString& column) const override
    {
        return QString(
                   "CREATE FUNCTION dbo.GetMatriculeMaxPlusUn(@neufs varchar(20)) RETURNS bigint"
                   " AS BEGIN RETURN (SELECT IsNull(MAX(TRY_CAST(%2 AS bigint)), 0) + 1 FROM %1"
                   " WHERE TRY_CAST(%2 AS bigint) BETWEEN 0 AND CAST(@neufs AS decimal(20))) END")
            .arg(name(table), name(column));
    }

    SqlRequest GetMatriculeMaxPlusUn(const QString& nines) const override
    {
        return {"SELECT dbo.GetMatriculeMaxPlusUn(?)", {nines}};
    }

    // This server cannot put the check of a constraint off: it can only turn it off, then on.
    QString translate(const QString& request) const override
    {
        const QString statement = request.simplified().toUpper();
        if (statement == "SET CONSTRAINTS ALL DEFERRED")
            return "EXEC sp_MSforeachtable 'ALTER TABLE ? NOCHECK CONSTRAINT ALL'";
        if (statement == "SET CONSTRAINTS ALL IMMEDIATE")
            return "EXEC sp_MSforeachtable 'ALTER TABLE ? WITH CHECK CHECK CONSTRAINT ALL'";
        if (statement.startsWith(schemaRemoval))
            return "SELECT 1";
        return request;
    }

    QString readForUpdate(const QString& column, const QString& table) const override
    {
        return "SELECT " + column + " FROM " + table + " WITH (UPDLOCK)";
    }

    QString readIfFree(const QString& column, const QString& table) const override
    {
        return "SELECT " + column + " FROM " + table + " WITH (UPDLOCK, READPAST)";
    }

    QStringList exclusiveUse(const QString& table) const override
    {
        return {"SELECT COUNT(*) FROM " + table + " WITH (TABLOCKX)",
                "SELECT COUNT(*) FROM sys.dm_exec_sessions WHERE database_id = DB_ID()"
                " AND is_user_process = 1"
                " AND NOT (host_name = HOST_NAME() AND host_process_id = HOST_ID())"};
    }

    QString savepoint(int depth) const override
    {
        return "SAVE TRANSACTION niveau" + QString::number(depth);
    }

    QString rollbackTo(int depth) const override
    {
        return "ROLLBACK TRANSACTION niveau" + QString::number(depth);
    }

    SqlRequest lock(qint64 id) const override
    {
        return forEachLock("SET NOCOUNT ON; DECLARE @issue int;"
                           " EXEC @issue = sp_getapplock ?, 'Exclusive', 'Session', 0;"
                           " SET NOCOUNT OFF; SELECT CASE WHEN @issue >= 0 THEN 1 ELSE 0 END",
                           {id})[0];
    }

    SqlScript unlock(const std::vector<qint64>& ids) const override
    {
        return forEachLock("EXEC sp_releaseapplock ?, 'Session'", ids);
    }

    QString separator() const override { return "GO"; }

    QString GenereFichierCTL(const QString& table, const std::vector<SqlColumn>& columns,
                             const QString& dataPath) const override
    {
        const QString copy = "BULK INSERT T_CHARGEMENT FROM " + quoted(dataPath, '\'', '\'') +
                             " WITH (FIELDTERMINATOR = '|', FIRSTROW = 2, CODEPAGE = '65001');";
        return stagedLoad(table, columns, copy, [this](const SqlColumn& column) -> QString {
            const QString text = name(column.name);
            if (column.type == ColumnType::Binary)
                return "CONVERT(" + typeOf(column) + ", " + text + ", 2)";
            if (column.type == ColumnType::Text)
                return QString(R"(TRANSLATE(%1, N'%2', CHAR(13) + CHAR(10) + '|\'))")
                    .arg(text, exportEscapes);
            return "CAST(NULLIF(" + text + ", '') AS " + typeOf(column) + ')';
        });
    }

    BulkLoader bulkLoader(const TStringConnection& items) const override
    {
        BulkLoader loader{"sqlcmd",
                          {"-b", "-f", "65001", "-i"},
                          {{"SQLCMDSERVER", items.value(ConnectionKey::Server)},
                           {"SQLCMDDBNAME", items.value(ConnectionKey::Catalog)}},
                          "Set IMPLICIT_TRANSACTIONS off\r\nGo\r\n"};
        if (items.isIntegrated()) {
            loader.arguments.prepend("-E");
        } else {
            loader.environment.emplace_back("SQLCMDUSER", items.value(ConnectionKey::User));
            loader.environment.emplace_back("SQLCMDPASSWORD", items.value(ConnectionKey::Password));
        }
        return loader;
    }

    QString GenereLigneBCP(const QString& controlFile) const override
    {
        return ":r \"" + controlFile + "\"\r\nGo\r\n";
    }

private:
    QString emptyBinary() const override { return "0x"; }

    QString folded(const QString& text, const QString& from, const QString& to) const override
    {
        return QString("TRANSLATE(COALESCE(NULLIF(%1, ''), ' ') COLLATE Latin1_General_BIN2, "
                       "N%2, N%3)")
            .arg(text, from, to);
    }

    QString bitOf(const QString& binary, int bit) const override
    {
        return QString("SIGN(CAST(SUBSTRING(%1, %2, 1) AS int) & %3)")
            .arg(binary, QString::number(bit / 8 + 1), QString::number(1 << bit % 8));
    }

    QString employeeKey(const QString& number) const override
    {
        return "CAST(" + number + " AS binary(2))";
    }
};

// A company is a schema that nobody logs in as.
class Oracle : public OdbcDialect {
public:
    void configure(QSqlDatabase& database, const TStringConnection& items) const override
    {
        setAccount(database, items);
        database.setDatabaseName("DRIVER=" + braced(driverName(items, "Oracle ODBC Driver")) +
                                 ";DBQ=" + braced(items.value(ConnectionKey::Server)));
    }

    QStringList sessionSettings(const QString& catalog) const override
    {
        if (catalog.isEmpty())
            return {};
        return {"ALTER SESSION SET CURRENT_SCHEMA = " + name(catalog)};
    }

    QStringList readingOnly(int) const override { return {"SET TRANSACTION READ ONLY"}; }

    QStringList databaseCreation(const QString& catalog) const override
    {
        return {"CREATE USER " + name(catalog) + " NO AUTHENTICATION",
                "GRANT UNLIMITED TABLESPACE TO " + name(catalog)};
    }

    QString databaseRemoval(const QString& catalog) const override
    {
        return "DROP USER " + name(catalog) + " CASCADE";
    }

    QString name(const QString& identifier) const override { return quoted(identifier.toUpper()); }

    QString typeOf(const SqlColumn& column) const override
    {
        constexpr int longestRaw = 2000;
        if (column.type == ColumnType::Text)
            return column.size == 0 ? "CLOB" : QString("NVARCHAR2(%1)").arg(column.size);
        if (column.type == ColumnType::Binary)
            return column.size == 0 || column.size > longestRaw
                       ? "BLOB"
                       : QString("RAW(%1)").arg(column.size);
        constexpr const char* types[] = {"NUMBER(5)", "NUMBER(10)", "NUMBER(19)", "DATE",
                                         "BINARY_DOUBLE"};
        return types[int(column.type)];
    }

    QString numberingFunction(const QString& table, const QString& column) const override
    {
        return QString("CREATE FUNCTION GetMatriculeMaxPlusUn(neufs VARCHAR2) RETURN NUMBER IS"
                       " suivant NUMBER; BEGIN SELECT NVL(MAX(numero), 0) + 1 INTO suivant FROM"
                       " (SELECT CASE WHEN REGEXP_LIKE(%2, '^ *[0-9]+ *$') THEN TO_NUMBER(%2) END"
                       " numero FROM %1) WHERE numero <= TO_NUMBER(neufs); RETURN suivant; END;")
            .arg(name(table), name(column));
    }

    SqlRequest GetMatriculeMaxPlusUn(const QString& nines) const override
    {
        return {"SELECT GetMatriculeMaxPlusUn(?) FROM DUAL", {nines}};
    }

    QString readForUpdate(const QString& column, const QString& table) const override
    {
        return "SELECT " + column + " FROM " + table + " FOR UPDATE WAIT 30";
    }

    SqlRequest lock(qint64 id) const override
    {
        return forEachLock("SELECT DECODE(DBMS_LOCK.REQUEST(" + lockNumber +
                               ", 6, 0), 0, 1, 4, 1, 0) FROM DUAL",
                           {id})[0];
    }

    SqlScript unlock(const std::vector<qint64>& ids) const override
    {
        return forEachLock("SELECT DBMS_LOCK.RELEASE(" + lockNumber + ") FROM DUAL", ids);
    }

    QString translate(const QString& request) const override
    {
        if (request.simplified().toUpper().startsWith(schemaRemoval))
            return "SELECT 1 FROM DUAL";
        return standardised(request, "NVL");
    }

    QString separator() const override { return "/"; }

    // For SQL*Loader.
    QString GenereFichierCTL(const QString& table, const std::vector<SqlColumn>& columns,
                             const QString& dataPath) const override
    {
        QStringList items;
        for (const SqlColumn& column : columns) {
            QString& item = items.emplace_back(name(column.name));
            if (column.type == ColumnType::Date)
                item += R"( DATE "YYYY-MM-DD")";
            else if (column.type == ColumnType::Binary)
                item += QString(" CHAR (%1) ").arg(2 * column.size);
            else if (column.type == ColumnType::Text)
                item +=
                    QString(
                        R"x( CHAR (%1) "TRANSLATE(:%2, '%3', CHR(13) || CHR(10) || '|' || CHR(92))")x")
                        .arg(QString::number(column.size), column.name, exportEscapes);
        }
        return "OPTIONS (SKIP = 1)\nLOAD DATA CHARACTERSET UTF8 LENGTH SEMANTICS CHAR\nINFILE " +
               quoted(dataPath, '\'', '\'') + "\nAPPEND INTO TABLE " + name(table) +
               "\nFIELDS TERMINATED BY '|'\n(" + items.join(",\n") + ")\n";
    }

private:
    QString emptyBinary() const override { return "NULL"; }

    QString folded(const QString& text, const QString& from, const QString& to) const override
    {
        return QString("TRANSLATE(NVL(%1, ' '), %2, %3)").arg(text, from, to);
    }

    QString bitOf(const QString& binary, int bit) const override
    {
        return QString("SIGN(BITAND(TO_NUMBER(NVL(SUBSTR(RAWTOHEX(%1), %2, 2), '0'), 'XX'), %3))")
            .arg(binary, QString::number(bit / 8 * 2 + 1), QString::number(1 << bit % 8));
    }

    QString employeeKey(const QString& number) const override
    {
        return "HEXTORAW(TO_CHAR(" + number + ", 'FM0XXX'))";
    }

    // Oracle's locks are numbered for the whole server.
    const QString lockNumber =
        "ORA_HASH(SYS_CONTEXT('USERENV', 'CURRENT_SCHEMA') || ?, 1073741823)";
};

} // namespace

const SqlDialect& SqlDialect::sqlServer()
{
    static const SqlServer dialect;
    return dialect;
}

const SqlDialect& SqlDialect::oracle()
{
    static const Oracle dialect;
    return dialect;
}

} // namespace ravo
