// The report generator's selections of employees: their list, and the screen that edits one.
#pragma once

#include "core/payroll/selection/generator_selection.h"

namespace ravo {

// The one that this user makes for a single run. It has a file, and no place in the list.
QString selectionDuMoment();
// With an empty code a creation; the screen keeps or writes it. Answers the code that was written.
// That of the moment takes a code only to become one of the list.
QString SELGA_G_EditeSelection(const QString& code, bool copie = false, bool consultation = false);

void manageSelectionsGA();
// The catalogue stays on the selection that he chose, which is loaded.
bool chooseSelectionGA();

void registerSelections();

} // namespace ravo
