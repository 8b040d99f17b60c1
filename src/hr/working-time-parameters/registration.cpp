#include "hr/working-time-parameters/registration.h"

#include "hr/working-time-parameters/general_parameters.h"
#include "hr/working-time-parameters/groups.h"
#include "hr/working-time-parameters/natures.h"
#include "hr/working-time-parameters/tables.h"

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
