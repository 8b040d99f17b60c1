// A company's own processing file: a table of its server, or else a file of its folder.
#pragma once

#include "core/database/record_file.h"

namespace ravo {

// Closed on failure.
RecordFile PRG_X_OuvreFichierReseau(const QString& companyPath);

// Whether the entries that a user has in the processing file of that folder outlived his program.
// They never do on a server.
bool entriesAreAbandoned(const RecordFile& file, const QString& folder, const QString& code);

// Who may be meant by "on another workstation": " (Marie Dupont ou Paul Martin)", the others who
// have the company open. Empty when there is nobody else.
QString parQuelAutrePoste();

} // namespace ravo
