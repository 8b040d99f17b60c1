#include "shell/features.h"
#include "screens/company/registration.h"

#include "datamodel/company/company_opening.h"
#include "print/view/printing.h"
#include "reports/framework/registration.h"
#include "screens/employees/registration.h"
#include "shell/root/registration.h"
#include "shell/start/sql_password_screen.h"
#include "shell/users/registration.h"
#include "ui/screens/toolkit.h"

namespace ravo {

void registerFeatures()
{
    initialiseToolkit();
    initialiseDatamodel();
    installPrinting();
    initialiseSqlInstallation();

    registerRoot();
    registerCompanyScreens();
    registerUsers();
    registerEmployees();
    registerReportLauncher();
}

} // namespace ravo
