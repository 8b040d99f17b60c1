#include "features/time/parameters/registration.h"

#include "features/time/parameters/general_parameters.h"
#include "features/time/parameters/groups.h"
#include "features/time/parameters/natures.h"
#include "features/time/parameters/tables.h"

namespace ravo {

void registerWorkingTimeParameters()
{
    registerNatures();
    registerTimeTables();
    registerGroups();
    registerGeneralParameters();
    registerSheetPrints();
}

} // namespace ravo
