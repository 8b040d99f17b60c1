// The general parameters of working time, with its types of events, its controls and group 0 of
// overtime.
#pragma once

namespace ravo {

enum class PagesDuTemps { Toutes = 1, Bulletin = 3 };

void PARFOR_G_GereParametres(PagesDuTemps pages);

void registerGeneralParameters();

} // namespace ravo
