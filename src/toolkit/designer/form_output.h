// How a form leaves the designer: on paper, and as drawing code.
#pragma once

#include "core/printing/form/form.h"

class QWidget;

namespace ravo {

// One page, on the printer that the user chooses.
void printForm(const Form& form, QWidget* parent);
// Asks for the file and the name of the function.
void exportForm(const Form& form);

// Replaces a file whole. False after a message, and any earlier file is then as it was.
bool writeOrTell(const QString& name, const QByteArray& content);

// What a printer cannot reach, as FormPage has it. None when there is no printer.
using FormMargins = std::array<int, 4>;
std::optional<FormMargins> usualPrinterMargins();
std::optional<FormMargins> askPrinterMargins(Orientation orientation);

} // namespace ravo
