#include "screens/employees/registration.h"

#include "screens/employees/record/record_registration.h"

namespace ravo {

void registerEmployees()
{
    registerEmployeeRecord();
}

} // namespace ravo
