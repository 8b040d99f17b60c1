#include "reports/generator/registration.h"

#include "reports/generator/catalogue.h"
#include "reports/generator/form_editor.h"
#include "reports/generator/letter_editor.h"
#include "reports/generator/list_lines.h"
#include "reports/generator/selections.h"
#include "reports/generator/template_report.h"

namespace ravo {

void registerReportGenerator()
{
    registerSelections();
    registerLists();
    registerCatalogue();
    registerLetterEditor();
    registerFormEditor();
    registerTemplateReport();
}

} // namespace ravo
