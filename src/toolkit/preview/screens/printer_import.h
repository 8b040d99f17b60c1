// Reads the definitions of text printers from a file.
#pragma once

#include <QString>

namespace ravo {

// Those numbered from `first` to `last` are created or replaced; a report says what became of each
// line. False when the file could not be read to its end.
bool importPrinters(const QString& format, const QString& file, int first, int last);

} // namespace ravo
