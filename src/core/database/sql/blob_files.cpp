#include "core/database/sql/blob_files.h"

#include "core/database/sql/sql_database.h"
#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "core/runtime/handle_pool.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QFile>

namespace ravo {

namespace {

// `pattern` for each column, "%1" standing for its name.
SqlRequest listOf(const std::vector<SqlColumnValue>& columns, const QString& pattern,
                  const QString& separator)
{
    SqlRequest list;
    for (const auto& [column, value] : columns) {
        list.text +=
            (list.isEmpty() ? QString() : separator) + QString(pattern).replace("%1", column);
        if (pattern.contains('?'))
            list.values << value;
    }
    return list;
}

SqlRequest restricted(SqlRequest statement, const BlobRow& row)
{
    if (!row.keys.empty())
        (statement += {" WHERE ", {}}) += listOf(row.keys, "%1 = ?", " AND ");
    return statement;
}

SqlRequest insertion(const BlobRow& row, bool oracle)
{
    const QString columns =
        (oracle ? row.column + ", " : QString()) + listOf(row.keys, "%1", " , ").text;
    const SqlRequest values = listOf(row.keys, "?", " , ");
    return {"INSERT INTO " + row.table + " ( " + columns + " ) VALUES ( " +
                (oracle ? " EMPTY_BLOB(), " : "") + values.text + " ) ",
            values.values};
}

QString workingName(int connection, const QString& name)
{
    return productPath(DOS_OteBlancsNom(CheminFileBlob(connection != 0, name)));
}

bool run(int connection, BlobStatement kind, const BlobRow& row)
{
    const auto base = sqlDatabase(connection);
    return base && base->execute(TexteSQLFileBlob(kind, row, base->isOracle())).has_value();
}

bool fetch(const QString& path, const BlobRow& row, int connection)
{
    const auto base = sqlDatabase(connection);
    const auto content =
        base ? base->queryValue(TexteSQLFileBlob(BlobStatement::Select, row)) : std::nullopt;
    return content && content->isValid() && replaceFile(path, content->toByteArray());
}

bool store(const QString& path, const BlobRow& row, int connection)
{
    const auto base = sqlDatabase(connection);
    QFile file(path);
    if (!base || !file.open(QIODevice::ReadOnly))
        return false;
    SqlRequest update = TexteSQLFileBlob(BlobStatement::Update, row);
    update.values[0] = file.readAll();
    return file.error() == QFile::NoError && base->execute(update).value_or(0) > 0;
}

} // namespace

SqlRequest TexteSQLFileBlob(BlobStatement kind, const BlobRow& row, bool oracle)
{
    switch (kind) {
    case BlobStatement::Insert:
        return insertion(row, oracle);
    case BlobStatement::Update:
        return restricted({"UPDATE " + row.table + " SET " + row.column + " = ? ", {QVariant()}},
                          row);
    case BlobStatement::Delete:
        return restricted({"DELETE FROM  " + row.table, {}}, row);
    case BlobStatement::Select:
        break;
    }
    return restricted({"SELECT " + row.column + " FROM " + row.table, {}}, row);
}

SqlRequest TexteSQLMiseAJourFileBlob(const BlobRow& row, const std::vector<SqlColumnValue>& changes)
{
    if (changes.empty())
        return {};
    const SqlRequest assignments = listOf(changes, "%1 = ? ", " , ");
    return restricted(
        {"UPDATE " + row.table + "  SET " + assignments.text + ' ', assignments.values}, row);
}

QString RepertoireFileBlob()
{
    return withFinalSlash(productPath("UTIL"));
}

QString CheminFileBlob(bool sql, const QString& name)
{
    return sql ? RepertoireFileBlob() + fileNameOf(name) : name;
}

int OuvrirFileBlob(const QString& name, bool readBlob, const BlobRow& row, int connection)
{
    const QString path = workingName(connection, name);
    // After a failed read, an older copy must not pass for the row's content.
    if (connection != 0 && readBlob && !fetch(path, row, connection))
        return 0;
    return DISQUE_Ouvre(path);
}

bool CreerFileBlob(const QString& name, bool insertRow, const BlobRow& row, int connection)
{
    if (connection != 0 && insertRow && !run(connection, BlobStatement::Insert, row))
        return false;
    return DISQUE_Cree(workingName(connection, name));
}

bool FermerFileBlob(int handle, bool writeBlob, bool keepCopy, const BlobRow& row, int connection)
{
    const QString path = productPath(DISQUE_NomFichier(handle));
    if (!DISQUE_Ferme(handle))
        return false;
    if (connection == 0 || !writeBlob)
        return true;
    if (store(path, row, connection))
        return keepCopy || DISQUE_Detruit(path);

    const auto warn = [path] {
        MAIN_AfficheBoite(Boite::Information, programText(u"BASBLA"), programText(u"BASBLB"), path);
    };
    const auto base = sqlDatabase(connection);
    base ? base->afterTransaction(warn) : void(warn());
    return false;
}

bool DetruireFileBlob(const QString& name, const BlobRow& row, int connection)
{
    if (connection != 0 && !run(connection, BlobStatement::Delete, row))
        return false;
    const QString path = workingName(connection, name);
    return !QFile::exists(path) || DISQUE_Detruit(path);
}

bool RenommeFileBlob(const QString& from, const QString& to, bool replace,
                     const std::vector<SqlColumnValue>& changes, const BlobRow& row, int connection)
{
    const auto base = sqlDatabase(connection);
    if (connection != 0 && !changes.empty() &&
        !(base && base->execute(TexteSQLMiseAJourFileBlob(row, changes))))
        return false;
    // On a server the row is what counts: there may be no copy to rename.
    return DISQUE_Renomme(from, to, replace) || (connection != 0 && ResultatFichier() == ENOENT);
}

} // namespace ravo
