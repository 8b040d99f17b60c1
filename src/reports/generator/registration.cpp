#include "reports/generator/registration.h"

#include "reports/generator/catalogue.h"
#include "reports/generator/column_layout.h"
#include "reports/generator/form_editor.h"
#include "reports/generator/letter_editor.h"
#include "reports/generator/list_lines.h"
#include "reports/generator/merge_report.h"
#include "reports/generator/selections.h"
#include "reports/generator/template_report.h"

namespace ravo {

void registerReportGenerator()
{
    SAISVARS_FixeFabriqueType(TColonnesGA::type, factoryOf<TColonnesGA>());
    registerSelections();
    registerLists();
    registerCatalogue();
    registerLetterEditor();
    registerFormEditor();
    registerTemplateReport();
    registerMailMerge();
}

} // namespace ravo
