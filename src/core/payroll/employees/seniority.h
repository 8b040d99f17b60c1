// From when somebody's seniority counts: he may have brought some of a former contract.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"

namespace ravo {

// 0 before his hiring is known.
inline DayNumber debutDeLAnciennete(const F_RENSSAL& fiche)
{
    const auto& presence = fiche.FP_Societe_;
    return presence.DateAnciennete != 0 ? presence.DateAnciennete : presence.DateDEmbauche;
}

} // namespace ravo
