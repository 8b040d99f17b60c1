// The dialogs that ask where a print goes. Each answers false when the user cancels, and then
// leaves the choice as it was.
#pragma once

#include "core/printing/output/printers.h"
#include "core/printing/print_hooks.h"

namespace ravo {

// Printer, preview, PDF, spool file, spreadsheet or text printer.
bool SELIMP_ChoixImprimanteTravail(OutputChoice& choix);

// The plain one: a destination by its code.
bool PSELIMP_SelectionneSortie(OutputChoice& choix);

// Makes the graphic destination write for that text printer.
bool SELIMP_CopieSequences(const Destination& modele, bool avecSequences);

// Whether a mask entry of the messages marks that mask with ";X".
bool SELIMP_ExportExcelInterdit(const QString& masque);

void declareDestinationSamples();

} // namespace ravo
