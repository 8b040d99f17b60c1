// The screen that lays out a list, and that of one of its columns.
#pragma once

#include "reports/generator/list_template.h"
#include "session/records/FETATS.h"

namespace ravo {

// Edits the list that the catalogue is on, or makes one when it has no name. True when it was
// saved; the catalogue is then on it.
bool GA_LanceListe(const File<FETATS>& etat);
void declareConcepteurDeListe();

// Modal; true when the user validates, which alone changes `colonne`. A calculated one may name the
// columns of `liste`.
bool editeColonneGA(ColonneGA& colonne, const ListeGA& liste);
// A field of a letter or of a form.
bool editeColonneGA(ColonneGA& colonne, int source = SourceGA::Salaries);

} // namespace ravo
