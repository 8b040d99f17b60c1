// Letters to an employee, from the templates of the folder COURRIER.
#pragma once

#include "core/datamodel/records/F_SAL.h"

namespace ravo {

void EcranCourriersSalarie(const F_SAL& salarie);
// Writes the letter and opens it in the user's word processor. False when he was told why not.
bool PublipostageSalarie(const F_SAL& salarie, const QString& modele);

} // namespace ravo
