// The screen of one text printer, and the notation in which it shows control sequences.
#pragma once

#include "core/printing/output/printers.h"

namespace ravo {

// Creates a printer when given none. Answers the code of the one that the screen ended on.
QString ROOTUNIT_FicheImprimante(const Destination* imprimante);

// "<27>E" for Escape and E.
QString sequenceNotation(const QByteArray& bytes);
// Nothing for a faulty or too long notation.
std::optional<QByteArray> sequenceBytes(const QString& notation);
QString sequenceLabel(int number);

} // namespace ravo
