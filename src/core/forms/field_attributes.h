// How the attributes of an XML element become a field descriptor.
#pragma once

#include "core/forms/screen_description.h"

namespace ravo {

// Fills `item.champ`. `defaultType` serves when the element has no TypeChamp. Answers what is
// wrong, in French, or an empty text.
QString describeField(ScreenItem& item, const QString& defaultType);

} // namespace ravo
