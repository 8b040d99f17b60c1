// Deleting an employee with everything that is attached to him.
#pragma once

#include "core/datamodel/links/references.h"

namespace ravo {

class TBaseF;
struct F_SAL;

// One transaction; `salarie` is his record, which the caller may already have deleted. His hiring
// declarations and an auxiliary account that he shares are kept.
[[nodiscard]] bool SupprimeSalarie(TBaseF& set, F_SAL salarie,
                                   HistoriquesDePaie historiques = HistoriquesDePaie::Conserves);

// Why an employee must stay. `set` holds F_RENSSAL.
enum class RefusSuppression {
    Aucun,
    DejaCloture,
    PretDebloque,
    BulletinEdite,
    AcompteEnCours,
    Paye
};
RefusSuppression refusDeSuppression(TBaseF& set, const F_SAL& salarie);

} // namespace ravo
