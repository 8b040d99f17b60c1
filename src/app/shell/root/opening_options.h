// Where the user's companies are looked for.
#pragma once

#include <QString>

namespace ravo {

// Where the dialogs that open and create a company start.
QString dossierDesSocietes();

// What was typed as the file of a new company, without the extension. "S.A. Dupont" has none.
QString nomDuFichierSaisi(const QString& saisi);

// Edits that folder and the working date.
void DIALOPEN_ParametresDialogue();

// Asks where a company that is no longer at `path` went. Empty when the user gives up.
QString askEmplacement(const QString& path);

} // namespace ravo
