#include "features/company/registration.h"

#include "features/company/accounting/accounting.h"
#include "features/company/contacts/contacts.h"
#include "features/company/establishments/establishments.h"
#include "features/company/parameters/parameter_screens.h"
#include "features/company/tables/agreements.h"
#include "features/company/tables/code_table_screens.h"
#include "features/company/tables/hr_tables.h"
#include "features/company/tables/units.h"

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
