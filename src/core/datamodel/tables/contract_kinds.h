// What the nature of a contract is for the annual declaration (TA_CodeDADSU), or that of training.
#pragma once

#include "core/datamodel/records/F_TAB.h"

namespace ravo {

inline bool estDureeIndeterminee(const F_TAB& nature)
{
    return nature.TA_CodeDADSU == "01";
}

inline bool estApprentissage(const F_TAB& nature)
{
    return nature.TA_CodeDADSU == "04";
}

// A fixed-term contract for the annual declaration, but not for that of training.
inline bool estProfessionnalisation(const F_TAB& nature)
{
    return nature.TA_CodeCerfa2483.text().trimmed() == "5";
}

// An officer's, who has no contract of employment: neither leave nor unemployment insurance.
inline bool estMandat(const F_TAB& nature)
{
    return nature.TA_CodeDADSU == "90";
}

} // namespace ravo
