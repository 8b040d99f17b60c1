// The form that comes with the program, to learn the designer from: a badge for each employee under
// a letterhead, with every kind of object.
#pragma once

#include "core/printing/form/form.h"

namespace ravo {

// Under the product folder. As a mask it is "EXEMPLE".
inline const QString SampleFormName = "Newetats/EXEMPLE.FOR";

Form sampleForm();

// Writes the form and its picture, unless they are there: the user may have changed them.
[[nodiscard]] bool installSampleForm();

// What the new forms of the report generator start from, which the user may draw as he likes.
inline const QString BaseFormName = "GA/BASEGA.FOR", BasePayslipName = "GA/BASEBUL3.FOR";
[[nodiscard]] bool installBaseForms();

} // namespace ravo
