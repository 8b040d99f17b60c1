// The page that lists the codes under which the standard plan declares contributions to the funds.
#pragma once

#include <QString>

namespace ravo {

// In HTML, read from the text of the plan: throws PlanError when that has a mistake.
QString pageDesCodesDeCaisse();

} // namespace ravo
