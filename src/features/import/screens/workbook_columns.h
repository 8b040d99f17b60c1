// The user's own workbooks: a document of the report generator says which title each column of a
// list has there.
#pragma once

#include "features/import/screens/contents.h"

namespace ravo {

std::vector<ContenuImport> contenusPersonnels();

// The format to import it by, until the import is done; empty when it cannot be written.
QString formatDuContenu(const ContenuImport& contenu);
void oublieFormat(const ContenuImport& contenu);

void registerWorkbookColumns();

} // namespace ravo
