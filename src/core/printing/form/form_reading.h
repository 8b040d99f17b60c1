// Reads what form_writing.h writes, and the forms of versions 1.01 and below. A file is taken whole
// or not at all: every length in it is checked.
#pragma once

#include "core/printing/form/form.h"

namespace ravo {

struct FormReading {
    enum Status {
        Done,
        Unreadable,
        // It has levels, controls or texts that saving it as a form would lose.
        CompiledMask,
    };

    Status status = Unreadable;
    Form form{};

    explicit operator bool() const { return status == Done; }
};

FormReading readForm(const QByteArray& bytes);
// The name goes through productPath().
FormReading readFormFile(const QString& name);

// Nothing when the bytes are not those of clipboardBytes().
std::vector<TObjetItem> readClipboard(const QByteArray& bytes);

} // namespace ravo
