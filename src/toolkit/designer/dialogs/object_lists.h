// The dialogs that list objects and put them in order: those of a band, and the cells of a column.
#pragma once

#include "toolkit/designer/designer.h"

namespace ravo {

// The designer does these, since it tells its host of the variables that come and go.
struct ObjectActions {
    std::function<void(int rank)> edit;
    std::function<void(int rank)> remove;
    std::function<void()> moved;
};

void listBandObjects(FormBand& band, ObjectActions actions);

// Changes the column as the user goes, and calls `changed` each time. False when it was cancelled:
// the caller then puts the column back.
bool editColumnCells(TObjetItem& column, int number, const DesignerOptions& options,
                     std::function<void()> changed);

} // namespace ravo
