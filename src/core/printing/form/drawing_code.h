// Writes a form as the body of a C++ function for a form-drawing library: one statement for each
// frame, line, text and special drawing, in hundredths of a millimetre from the sheet's corner.
#pragma once

#include "core/printing/form/form.h"

#include <functional>

namespace ravo {

// In twips.
struct FormFontMetrics {
    int averageWidth = 0;
    int lineHeight = 0;
    int descent = 0;
};

struct DrawingCodeOptions {
    static constexpr int FunctionLimit = 20;

    QByteArray function; // see isFunctionName()
    QByteArray header;   // copied before the function
    std::function<FormFontMetrics(const FormObject&)> measure;
};

bool isFunctionName(const QString& name);

// A text for which the library has no font is left out.
QByteArray ExporteCpp(const Form& form, const DrawingCodeOptions& options);

} // namespace ravo
