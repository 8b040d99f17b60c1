#include "shell/features.h"

#include "datamodel/company/company_opening.h"
#include "shell/users/registration.h"
#include "ui/screens/toolkit.h"

namespace ravo {

void registerFeatures()
{
    initialiseToolkit();
    initialiseDatamodel();

    registerUsers();
}

} // namespace ravo
