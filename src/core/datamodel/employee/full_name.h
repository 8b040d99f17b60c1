// An employee's name as lists and messages show it: "ROUX Éloïse".
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"

namespace ravo {

inline QString nomComplet(const F_SAL& salarie)
{
    return salarie.SA_Nom.text() + ' ' + salarie.SA_Prenom.text();
}

inline QString nomComplet(const F_RENSSAL& fiche)
{
    return fiche.FP_Identite_.Nom.text() + ' ' + fiche.FP_Identite_.Prenom.text();
}

} // namespace ravo
