// The fonts that the form-drawing library knows by name.
#pragma once

#include "core/printing/mask/form_object.h"

namespace ravo {

bool isRotated(const FormObject& object);

// Among the sizes of the object's style, the largest that is not larger than its own, else the
// first. Empty when the library lacks the style.
QByteArray ChercheTablePolices(const FormObject& object);

} // namespace ravo
