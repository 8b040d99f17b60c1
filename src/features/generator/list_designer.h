// The screen that lays out a list, and that of one of its columns.
#pragma once

#include "core/session/records/FETATS.h"
#include "features/generator/list_template.h"

namespace ravo {

// Edits the list that the catalogue is on, or makes one when it has no name. True when it was
// saved; the catalogue is then on it.
bool GA_LanceListe(const File<FETATS>& etat, bool consultation = false);
void declareConcepteurDeListe();

// Modal; true when the user validates, which alone changes `colonne`. A calculated one may name the
// columns of `liste`.
bool editColonneGA(ColonneGA& colonne, const ListeGA& liste);
// A field of a letter or of a form.
bool editColonneGA(ColonneGA& colonne, int source = SourceGA::Salaries);

} // namespace ravo
