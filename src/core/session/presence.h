// Tells a user's running program from one that was killed. The entries of a processing file outlive
// their program; the lock that it holds beside that file, in "<name>.LCK", does not.
#pragma once

#include "core/runtime/files.h"

namespace ravo {

// `folder` is that of the processing file: a company's, or empty for the product folder.
class Presence {
public:
    Presence() = default;
    Presence(const QString& folder, const QString& code);

    // True proves that no other program runs there under that code.
    explicit operator bool() const { return file_.isOpen(); }

private:
    SystemFile file_;
};

// False while a program runs there under that code, and whenever that cannot be told.
bool programHasStopped(const QString& folder, const QString& code);

} // namespace ravo
