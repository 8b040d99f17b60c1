// The catalogue of the report generator's documents, which all companies share.
#pragma once

#include "database/record_file.h"
#include "session/records/FETATS.h"

#include <optional>

namespace ravo {

enum class GenreDocumentGA { Liste = 0, Texte = 1, Formulaire = 6 };

// Closed when it cannot be opened.
File<FETATS> ouvreCatalogueGA();
std::optional<FETATS> etatDuCatalogue(int numero);
// The first free "LST00001"; empty when there is none.
QString GA_NouveauNom(GenreDocumentGA genre);

void gereCatalogueGA();
// Lets the user choose a list, then opens its run.
void lanceListeGA();

// Edits a list, or makes one when `etat` has no name. True when it was saved; `etat` is then on it.
bool GA_LanceListe(const File<FETATS>& etat);

void registerCatalogue();

} // namespace ravo
