// Text printers: they are sent the characters of a spool and their own control sequences.
#pragma once

#include <QByteArray>
#include <QString>

namespace ravo {

// The bytes for the printer, in code page 850. Control codes 1 to 8 become the sequences 0 to 7 of
// the spool's destination, and a file name between two tabs becomes that file.
QByteArray characterOutput(const QString& spoolPath, bool oem);

// Hands bytes to the print system, which passes them on untouched.
bool sendRaw(const QString& printerName, const QByteArray& bytes);

} // namespace ravo
