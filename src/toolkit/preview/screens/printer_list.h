// The list of the text printers, from which they are created, changed, deleted and printed.
#pragma once

namespace ravo {

void ROOTUNIT_ListeImprimantes();

void declarePrinterSamples();

} // namespace ravo
