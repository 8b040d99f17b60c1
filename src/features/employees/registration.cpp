#include "features/employees/registration.h"

#include "features/employees/documents/documents.h"
#include "features/employees/histories/history_screens.h"
#include "features/employees/list/employee_list.h"
#include "features/employees/provident/provident_screens.h"
#include "features/employees/record/record_registration.h"
#include "features/employees/sub-files/sub_file_screens.h"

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
