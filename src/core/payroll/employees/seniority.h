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

// His seasons add up (article L1244-2).
inline bool estSaisonnier(const F_RENSSAL& fiche)
{
    return fiche.FP_Contrat_.Nature.text().trimmed() == "SAISON";
}

} // namespace ravo
