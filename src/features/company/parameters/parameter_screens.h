// The two parameter records of a company. Their screens are modal, and answer whether they wrote.
#pragma once

#include "core/payroll/constants/cumul_numbers.h"

#include <functional>

namespace ravo {

class FileOwner;

enum class ModeParametres {
    Creation = 1, // the first pay month may be set
    Modification = 2,
    PlanStandard = 255,
};

// The only tab that shows, by its rank.
enum class PageParametres { Toutes = -1, Calcul = 1, BulletinImprime = 3, Codification = 4 };

bool PAI_G_AfficheParametresPaie(ModeParametres mode = ModeParametres::Modification,
                                 PageParametres page = PageParametres::Toutes,
                                 bool consultation = false);
bool PSC_G_AfficheParametresSociete();
void PSC_E_LanceFiche();

// Lets the user edit the cumuls that a total adds and, unless `moins` is null, subtracts; true when
// he confirmed. The folder of the constants fills it.
using EditeurEnsembles =
    std::function<bool(FileOwner&, EnsembleCumuls& plus, EnsembleCumuls* moins)>;
void setEditeurEnsembles(EditeurEnsembles editeur);

void registerPayrollParameters();
void registerCompanyParameters();

} // namespace ravo
