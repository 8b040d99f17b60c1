#include "reports/generator/registration.h"

#include "reports/generator/catalogue.h"
#include "reports/generator/list_lines.h"
#include "reports/generator/selections.h"

namespace ravo {

void registerReportGenerator()
{
    registerSelections();
    registerLists();
    registerCatalogue();
}

} // namespace ravo
