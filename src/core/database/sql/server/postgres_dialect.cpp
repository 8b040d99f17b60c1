// PostgreSQL. Many rows travel in one statement, each column bound as an array.
#include "core/database/sql/server/connection_string.h"
#include "core/database/sql/server/dialect.h"

#include <QSqlDatabase>

#include <charconv>

namespace ravo {

namespace {

template <typename Number>
void appendNumber(QByteArray& text, Number number)
{
    // The shortest digits that give the very same number back.
    char digits[32];
    text.append(digits, std::to_chars(std::begin(digits), std::end(digits), number).ptr - digits);
}

void appendElement(QByteArray& array, const QVariant& value, ColumnType type)
{
    if (value.isNull()) {
        array += "NULL";
        return;
    }
    switch (type) {
    case ColumnType::Real:
        return appendNumber(array, value.toDouble());
    case ColumnType::Date:
        array += value.toDate().toString(Qt::ISODate).toLatin1();
        return;
    case ColumnType::Text:
        array += '"' + value.toString().toUtf8().replace('\\', "\\\\").replace('"', "\\\"") + '"';
        return;
    case ColumnType::Binary:
        array.append("\\\\x").append(value.toByteArray().toHex());
        return;
    default:
        return appendNumber(array, value.toLongLong());
    }
}

QString arrayOf(const QVariantList& values, ColumnType type)
{
    QByteArray array = "{";
    for (const QVariant& value : values) {
        if (array.size() > 1)
            array += ',';
        appendElement(array, value, type);
    }
    return QString::fromUtf8(array += '}');
}

class Postgres : public SqlDialect {
public:
    QString driver() const override { return "QPSQL"; }

    void configure(QSqlDatabase& database, const TStringConnection& items) const override
    {
        const QStringList server = items.value(ConnectionKey::Server).split(',');
        database.setHostName(server[0]);
        database.setPort(server.size() > 1 ? server[1].toInt() : -1);
        database.setDatabaseName(items.value(ConnectionKey::Catalog));
        database.setUserName(items.value(ConnectionKey::User));
        database.setPassword(items.value(ConnectionKey::Password));
        QString options = "connect_timeout=10;application_name=Ravo";
        if (QString mode = items.value(ConnectionKey::SslMode); !mode.isEmpty())
            options += ";sslmode='" + mode.remove('\'').remove('\\') + '\'';
        database.setConnectOptions(options);
    }

    // Our statements all go along an index, whatever the statistics of a young table say, and
    // planning them again for each set of values would cost more than running them.
    // A workstation that went to sleep gives its locks back within half an hour, and not two hours.
    QStringList sessionSettings(const QString&) const override
    {
        return {"SET lock_timeout = '30s'; SET extra_float_digits = 3; SET jit = off;"
                "SET enable_sort = off; SET enable_seqscan = off; SET plan_cache_mode = "
                "force_generic_plan;"
                "SET tcp_keepalives_idle = 900;"
                "SET default_transaction_isolation = 'read committed'"};
    }

    // Its sessions are no workstations of the company.
    QStringList schemaChoice(const QString& schema) const override
    {
        return {"SET search_path TO " + name(schema) +
                "; SET application_name = " + quoted("Ravo " + schema, '\'', '\'')};
    }

    QStringList databaseCreation(const QString& catalog) const override
    {
        return {"CREATE DATABASE " + quoted(catalog) + " TEMPLATE template0 ENCODING 'UTF8'"};
    }

    QString name(const QString& identifier) const override { return quoted(identifier.toLower()); }

    QString typeOf(const SqlColumn& column) const override
    {
        if (column.type == ColumnType::Text && column.size != 0)
            return QString("varchar(%1)").arg(column.size);
        constexpr const char* types[] = {"smallint", "integer", "bigint", "date",
                                         "float8",   "text",    "bytea"};
        return types[int(column.type)];
    }

    // A new version of a row that fits in the page of the old one touches no index, and the page
    // takes its room back without waiting for a vacuum.
    QStringList roomForRewrites(const QString& table) const override
    {
        return {"ALTER TABLE " + name(table) + " SET (fillfactor = 45)"};
    }

    QString numberingFunction(const QString& table, const QString& column) const override
    {
        return QString("CREATE FUNCTION GetMatriculeMaxPlusUn(neufs text) RETURNS bigint"
                       " LANGUAGE sql STABLE AS $$ SELECT COALESCE(MAX(numero), 0) + 1 FROM (SELECT"
                       " CASE WHEN %2 ~ '^ *[0-9]+ *$' THEN CAST(%2 AS bigint) END AS numero"
                       " FROM %1) codes WHERE numero <= CAST(neufs AS numeric) $$")
            .arg(name(table), name(column));
    }

    SqlRequest GetMatriculeMaxPlusUn(const QString& nines) const override
    {
        return {"SELECT GetMatriculeMaxPlusUn(?)", {nines}};
    }

    SqlScript insertion(const SqlRows& rows) const override
    {
        SqlRequest statement{"INSERT INTO " + name(rows.table) + " (" + names(rows.columns) + ") ",
                             {}};
        return {statement += selectionOf(rows)};
    }

    // Joined by "=", a table that the planner takes for empty would be read whole for each given
    // row, and it takes "T_SAL" for empty until it is analysed. ANY can only use the index.
    SqlScript update(const SqlRows& rows) const override
    {
        QStringList terms;
        for (const SqlColumn& column : rows.columns)
            terms << name(column.name) + " = given." + name(column.name);
        terms.removeFirst();
        const QString condition =
            QString("stored.%1 = ANY(ARRAY[given.%1])").arg(name(rows.columns.front().name));
        const SqlRequest given = selectionOf(rows);
        return {{"UPDATE " + name(rows.table) + " stored SET " + terms.join(", ") + " FROM (" +
                     given.text + ") given (" + names(rows.columns) + ") WHERE " + condition,
                 given.values}};
    }

    SqlScript deletion(const SqlRows& rows) const override
    {
        const SqlColumn& key = rows.columns.front();
        return {{"DELETE FROM " + name(rows.table) + " WHERE " + name(key.name) + " = ANY(" +
                     arrayMark(key) + ')',
                 {arrayOf(rows.values.front(), key.type)}}};
    }

    bool takesArrays() const override { return true; }

    SqlRequest rowsOfRanges(const QString& selection, const QString& column,
                            const QVariantList& lows, const QVariantList& highs,
                            int limit) const override
    {
        return {QString("SELECT stored.* FROM unnest(CAST(? AS bytea[]), CAST(? AS bytea[]))"
                        " given (low, high), LATERAL ("
                        "(%1 WHERE %2 >= given.low AND %2 < given.high ORDER BY %2 LIMIT ?)"
                        " UNION ALL (%1 WHERE %2 >= given.high ORDER BY %2 LIMIT 1)) stored")
                    .arg(selection, column),
                {arrayOf(lows, ColumnType::Binary), arrayOf(highs, ColumnType::Binary), limit}};
    }

    SqlRequest locks(const std::vector<qint64>& ids) const override
    {
        return {"SELECT id FROM unnest(CAST(? AS bigint[])) id WHERE pg_try_advisory_lock(id)",
                {arrayOf({ids.begin(), ids.end()}, ColumnType::BigInteger)}};
    }

    QString readForUpdate(const QString& column, const QString& table) const override
    {
        return "SELECT " + column + " FROM " + table + " FOR UPDATE";
    }

    QString lockPatience(int milliseconds) const override
    {
        return QString("SET LOCAL lock_timeout = %1").arg(milliseconds);
    }

    // The planner cannot tell how many rows a user's own query leaves: it would compare each with
    // every row of a history.
    QStringList readingOnly(int milliseconds) const override
    {
        return {"SET TRANSACTION READ ONLY",
                QString("SET LOCAL statement_timeout = %1").arg(milliseconds),
                "SET LOCAL enable_nestloop = off", "SET LOCAL jit = off"};
    }

    QStringList exclusiveUse(const QString& table) const override
    {
        return {"LOCK TABLE " + table, "SELECT pg_stat_clear_snapshot()",
                "SELECT count(*) FROM pg_stat_activity WHERE datname = current_database()"
                " AND application_name = current_setting('application_name') AND pid <> "
                "pg_backend_pid()"};
    }

    SqlScript sideSessionSettings() const override
    {
        return {{"SET application_name = 'Ravo (reservations)'", {}}};
    }

    SqlRequest lock(qint64 id) const override
    {
        return {"SELECT CAST(pg_try_advisory_lock(CAST(? AS bigint)) AS integer)", {id}};
    }

    SqlScript unlock(const std::vector<qint64>& ids) const override
    {
        return {{"SELECT count(pg_advisory_unlock(id)) FROM unnest(CAST(? AS bigint[])) id",
                 {arrayOf({ids.begin(), ids.end()}, ColumnType::BigInteger)}}};
    }

    QString translate(const QString& request) const override
    {
        return standardised(request, "COALESCE").replace("CROSS APPLY", "CROSS JOIN LATERAL");
    }

    // A script for psql.
    QString GenereFichierCTL(const QString& table, const std::vector<SqlColumn>& columns,
                             const QString& dataPath) const override
    {
        const QString copy = "\\copy T_CHARGEMENT FROM " + quoted(dataPath, '\'', '\'') +
                             " WITH (DELIMITER '|', HEADER, ENCODING 'UTF8')";
        return stagedLoad(table, columns, copy, [this](const SqlColumn& column) -> QString {
            const QString text = name(column.name);
            if (column.type == ColumnType::Binary)
                return "decode(" + text + ", 'hex')";
            if (column.type == ColumnType::Text)
                return QString(R"(translate(%1, '%2', E'\r\n|\\'))").arg(text, exportEscapes);
            return "CAST(NULLIF(" + text + ", '') AS " + typeOf(column) + ')';
        });
    }

    // In one transaction, which spares a wait for the disk after each table.
    BulkLoader bulkLoader(const TStringConnection& items) const override
    {
        const QStringList server = items.value(ConnectionKey::Server).split(',');
        return {"psql",
                {"-X", "-q", "-1", "-f"},
                {{"PGHOST", server[0]},
                 {"PGPORT", server.value(1)},
                 {"PGUSER", items.value(ConnectionKey::User)},
                 {"PGPASSWORD", items.value(ConnectionKey::Password)},
                 {"PGDATABASE", items.value(ConnectionKey::Catalog)},
                 {"PGSSLMODE", items.value(ConnectionKey::SslMode)},
                 {"PGCLIENTENCODING", "UTF8"}},
                "\\set ON_ERROR_STOP on\r\nSET synchronous_commit = off;\r\n"};
    }

    QString GenereLigneBCP(const QString& controlFile) const override
    {
        return "\\i " + controlFile + "\r\n";
    }

private:
    QString emptyBinary() const override { return "''"; }

    QString folded(const QString& text, const QString& from, const QString& to) const override
    {
        return QString(R"((translate(COALESCE(NULLIF(%1, ''), ' '), %2, %3) COLLATE "C"))")
            .arg(text, from, to);
    }

    QString bitOf(const QString& binary, int bit) const override
    {
        return QString("get_bit(%1 || decode('%2', 'hex'), %3)")
            .arg(binary, QString("00").repeated(bit / 8 + 1), QString::number(bit));
    }

    QString employeeKey(const QString& number) const override
    {
        return "substring(int4send(" + number + ") FROM 3)";
    }

    // Without the size: a cast would cut a long text silently.
    QString arrayMark(const SqlColumn& column) const
    {
        return "CAST(? AS " + typeOf({column.name, column.type}) + "[])";
    }

    SqlRequest selectionOf(const SqlRows& rows) const
    {
        QStringList marks;
        QVariantList arrays;
        for (std::size_t i = 0; i < rows.columns.size(); ++i) {
            const QString elements = "unnest(" + arrayMark(rows.columns[i]) + ')';
            marks << (rows.values[i].size() == rows.count() ? elements
                                                            : "(SELECT " + elements + ')');
            arrays << arrayOf(rows.values[i], rows.columns[i].type);
        }
        return {"SELECT " + marks.join(", "), arrays};
    }
};

} // namespace

const SqlDialect& SqlDialect::postgres()
{
    static const Postgres dialect;
    return dialect;
}

} // namespace ravo
