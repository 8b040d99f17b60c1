// The commands that start another program or hand it a document: help, calculator, report designer,
// transmission client, payroll guide. Each shows in the menus only where its tool is installed.
#pragma once

namespace ravo {

void registerOutsideTools();

} // namespace ravo
