// The lists on which the user unticks what a report is to leave out. A set holds the record numbers
// of what is excluded, so that an empty one prints everything. All are modal.
#pragma once

namespace ravo {

class EnsembleMarques;
struct F_ENT;

void chooseRubriquesExclues(EnsembleMarques& exclues);
void chooseCumulsExclus(EnsembleMarques& exclus);

// With `ecritures`, the accounting documents, whose entries follow them in that second set; with
// `details` the user may open a document's entries. Without it, the entries of `piece`.
void SELECR_OuvreSelection(EnsembleMarques* exclus, EnsembleMarques* ecritures, bool details,
                           const F_ENT* piece = nullptr);

void declareExclusionSamples();

} // namespace ravo
