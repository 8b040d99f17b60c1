// Takes a file of any company to a server by way of text files, which the server's own tools load.
#pragma once

#include <QString>

namespace ravo {

class RecordFile;
class SqlDialect;

// Writes the records to `dataPath`, in UTF-8, one a line with "|" after each value, under a line of
// column names. Beside it go the control file (".CTL") that loads them into `table`, and the
// table's definition, added to "CREATEDATABASE.SQL". On false the user has been told.
//
// The record numbers are left out unless `numbered`; "NOENREG" is then the table's primary key.
[[nodiscard]] bool SExporteTableSQL(const QString& table, const RecordFile& file,
                                    const SqlDialect& dialect, bool newScript,
                                    const QString& dataPath, bool numbered = false);

} // namespace ravo
