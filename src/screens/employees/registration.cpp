#include "screens/employees/registration.h"

#include "screens/employees/hierarchy/hierarchy_screen.h"
#include "screens/employees/list/employee_list.h"
#include "screens/employees/record/record_extensions.h"
#include "screens/employees/record/record_registration.h"

namespace ravo {

void registerEmployees()
{
    registerEmployeeRecord();
    registerEmployeeList();
    ecransDeLaFiche().hierarchie = ouvreHierarchieDeLaFiche;
}

} // namespace ravo
