// The hiring declaration of one employee.
#pragma once

#include "features/documents/document_screen.h"

namespace ravo {

std::shared_ptr<EcranDocument> ecranDeclarationEmbauche(const F_SAL& salarie);

// Sends those that are complete, prints what the others lack, and says how many were accepted.
void transmetDeclarations(const std::vector<int>& salaries);

} // namespace ravo
