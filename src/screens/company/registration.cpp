#include "screens/company/registration.h"

#include "screens/company/accounting/accounting.h"
#include "screens/company/contacts/contacts.h"
#include "screens/company/establishments/establishments.h"
#include "screens/company/parameters/parameter_screens.h"
#include "screens/company/tables/agreements.h"
#include "screens/company/tables/code_table_screens.h"
#include "screens/company/tables/hr_tables.h"
#include "screens/company/tables/units.h"

namespace ravo {

void registerCompanyScreens()
{
    registerCompanyParameters();
    registerPayrollParameters();
    registerEstablishments();
    registerContacts();
    registerAgreements();
    registerUnits();
    registerCodeTables();
    registerAccounts();
    registerAxesAndPlans();
    registerJournals();
    registerDenominations();
    registerEntryModels();
    registerModelPrint();
    registerBreakdowns();
    registerHrTables();
}

} // namespace ravo
