// The properties of an object or of a column's cell. One screen serves them all: its fields show by
// the kind of the object and by what is being edited.
#pragma once

#include "toolkit/designer/designer.h"

namespace ravo {

enum class ObjectAspect { All, Colours, Frame, Justification, Position };

struct ObjectEdit {
    TObjetItem item;
    int number; // in the title; 0 when the dialog is about the whole selection
    ObjectAspect aspect;
    DesignerOptions options;
    // Gets the object as typed, on "Appliquer" and on OK.
    std::function<void(const TObjetItem&)> apply;
};

// False when it was cancelled: the caller then undoes what was applied.
bool editProperties(ObjectEdit edit);

// Changes the object's font and size, unless the user cancels.
bool chooseFont(FormObject& object, const DesignerOptions& options);

} // namespace ravo
