// The catalogue of the report generator's documents, which all companies share.
#pragma once

#include "core/forms/handlers.h"
#include "features/generator/documents.h"

#include <vector>

namespace ravo {

void gereCatalogueGA(int commande, const std::vector<int>& genres);
// Lets the user choose a document; nothing when he does not.
std::optional<FETATS> choisitDocumentGA(int commande, const std::vector<int>& genres);
// The handler of a field that names a letter or a form to print around a document.
Answer choisitDocumentAutour(FieldCall& call);
// Opens its run.
void imprimeDocumentGA(const FETATS& etat);

void registerCatalogue();

} // namespace ravo
