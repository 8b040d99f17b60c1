#include "toolkit/preview/printing.h"

#include "core/printing/standard_report.h"
#include "core/session/commands.h"
#include "toolkit/preview/preview/preview_field.h"
#include "toolkit/preview/screens/destination_dialog.h"
#include "toolkit/preview/screens/printer_list.h"
#include "toolkit/preview/spool_renderer.h"

namespace ravo {

void installPrinting()
{
    constexpr int PrinterListCommand = 105;
    installPrintOutputs();
    SAISVARS_FixeFabriqueType(FieldKind::Preview, factoryOf<TChampPreview>());
    printHooks().CrochetChoixImprimante = SELIMP_ChoixImprimanteTravail;
    RAPPORT_FixeProcedure(RAPPORT_Standard);
    registerCommand({.numero = PrinterListCommand,
                     .besoin = Besoin::Rien,
                     .portee = Portee::ToutesLesSocietes,
                     .travaux = {Travail::UneFois},
                     .run = ROOTUNIT_ListeImprimantes,
                     .droit = PrinterListCommand * 100});
    declarePrinterSamples();
    declareDestinationSamples();
}

} // namespace ravo
