// The designer in a window of its own, with the commands that open and save its files.
#pragma once

namespace ravo {

void FORMGA_LanceFormulaires();

// Registers that command, and the field that holds a designer.
void registerFormDesigner();

} // namespace ravo
