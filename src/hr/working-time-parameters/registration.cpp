#include "hr/working-time-parameters/registration.h"

#include "hr/working-time-parameters/natures.h"

namespace ravo {

void registerWorkingTimeParameters()
{
    registerNatures();
}

} // namespace ravo
