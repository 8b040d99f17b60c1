// The catalogue of the report generator's documents, which all companies share.
#pragma once

#include "core/forms/handlers.h"
#include "features/generator/documents.h"

#include <vector>

namespace ravo {

void manageCatalogueGA(int commande, const std::vector<int>& genres);
// Lets the user choose a document; nothing when he does not.
std::optional<FETATS> chooseDocumentGA(int commande, const std::vector<int>& genres);
// The handler of a field that names a letter or a form to print around a document.
Answer chooseDocumentNearby(FieldCall& call);
// Opens its run.
void printDocumentGA(const FETATS& etat);

void registerCatalogue();

} // namespace ravo
