// Start-up of printing.
#pragma once

namespace ravo {

// Gives print jobs their destination dialog, printers, PDF files and preview; installs the standard
// running report and registers the command of the printer list.
void installPrinting();

} // namespace ravo
