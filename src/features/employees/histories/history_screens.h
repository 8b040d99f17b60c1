// An employee's histories, outside his explorer window, where they are pages. All are modal.
#pragma once

namespace ravo {

struct F_SAL;

// The rows of one kind of TypeHistorique.
void HST_GereHistoriqueSalarie(const F_SAL& salarie, int type, bool consultation);
// His successive posts, for the list of the careers.
void HST_GereCarriere(const F_SAL& salarie);
// The kinds, of which the user opens those he wants.
void HST_ChoisitTypeHistorique(const F_SAL& salarie, bool consultation);

void registerHistories();

} // namespace ravo
