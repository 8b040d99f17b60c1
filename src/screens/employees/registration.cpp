#include "screens/employees/registration.h"

#include "screens/employees/documents/documents.h"
#include "screens/employees/histories/history_screens.h"
#include "screens/employees/list/employee_list.h"
#include "screens/employees/provident/provident_screens.h"
#include "screens/employees/record/record_registration.h"
#include "screens/employees/sub-files/sub_file_screens.h"

namespace ravo {

void registerEmployees()
{
    registerEmployeeRecord();
    registerEmployeeList();
    registerSubFiles();
    registerProvidentContracts();
    registerProvidentPage();
    registerDocuments();
    registerHistories();
}

} // namespace ravo
