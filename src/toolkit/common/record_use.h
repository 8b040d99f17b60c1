// What the lists of parameters share when they show and delete a record.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/session/reservations.h"
#include "toolkit/common/standard_plan.h"

namespace ravo {

// A record that only holds a code while its creation screen is open.
inline bool isStub(Byte indicateurs)
{
    return indicateurs & IndicateurPlan::CodeReserve;
}

inline Reservation reserveDeletion()
{
    constexpr int traitementSuppression = 2220;
    return ReserveTraitement(traitementSuppression);
}

} // namespace ravo
