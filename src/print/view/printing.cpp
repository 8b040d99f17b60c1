#include "print/view/printing.h"

#include "print/job/standard_report.h"
#include "print/view/preview/preview_field.h"
#include "print/view/screens/destination_dialog.h"
#include "print/view/screens/printer_list.h"
#include "print/view/spool_renderer.h"
#include "session/commands.h"

namespace ravo {

void installPrinting()
{
    constexpr int PrinterListCommand = 105;
    installPrintOutputs();
    SAISVARS_FixeFabriqueType(FieldKind::Preview, factoryOf<TChampPreview>());
    printHooks().CrochetChoixImprimante = SELIMP_ChoixImprimanteTravail;
    RAPPORT_FixeProcedure(RAPPORT_Standard);
    registerCommand({.numero = PrinterListCommand,
                     .prealables = {},
                     .run = ROOTUNIT_ListeImprimantes,
                     .libelle = {}});
    declarePrinterSamples();
    declareDestinationSamples();
}

} // namespace ravo
