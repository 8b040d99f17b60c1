// Whole files kept in a column of an SQL row, and worked on through a copy in "UTIL/".
// `connection` is what GSOC_ConnexionADO answers: with 0 each routine acts on the named file
// itself.
#pragma once

#include "core/database/sql/request.h"

namespace ravo {

struct SqlColumnValue {
    QString column;
    QVariant value;
};

// The names are the program's own; only the values may come from outside.
struct BlobRow {
    QString table;
    QString column;
    std::vector<SqlColumnValue> keys;
};

enum class BlobStatement { Insert = 0, Update = 1, Delete = 2, Select = 3 };

// The first value of an Update, the content, is left null.
SqlRequest TexteSQLFileBlob(BlobStatement kind, const BlobRow& row, bool oracle = false);
SqlRequest TexteSQLMiseAJourFileBlob(const BlobRow& row,
                                     const std::vector<SqlColumnValue>& changes);

QString RepertoireFileBlob();
QString CheminFileBlob(bool sql, const QString& name);

// A number of the handle pool; 0 on failure.
int OuvrirFileBlob(const QString& name, bool readBlob, const BlobRow& row, int connection);
[[nodiscard]] bool CreerFileBlob(const QString& name, bool insertRow, const BlobRow& row,
                                 int connection);
// When the content cannot be written back the copy stays, and the user is told where.
[[nodiscard]] bool FermerFileBlob(int handle, bool writeBlob, bool keepCopy, const BlobRow& row,
                                  int connection);
[[nodiscard]] bool DetruireFileBlob(const QString& name, const BlobRow& row, int connection);
[[nodiscard]] bool RenommeFileBlob(const QString& from, const QString& to, bool replace,
                                   const std::vector<SqlColumnValue>& changes, const BlobRow& row,
                                   int connection);

} // namespace ravo
