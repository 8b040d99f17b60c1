#include "features/generator/registration.h"

#include "features/generator/catalogue.h"
#include "features/generator/column_layout.h"
#include "features/generator/form_editor.h"
#include "features/generator/letter_editor.h"
#include "features/generator/list_lines.h"
#include "features/generator/merge_report.h"
#include "features/generator/selections.h"
#include "features/generator/template_report.h"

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
