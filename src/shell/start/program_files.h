// The program's own files, open for the life of this object. The program cannot run without any of
// them: a failure is fatal, and names the file.
#pragma once

#include "runtime/system_record.h"

namespace ravo {

class ProgramFiles {
public:
    ProgramFiles();
    // Writes the system record back.
    ~ProgramFiles();
    ProgramFiles(const ProgramFiles&) = delete;
};

// What the program is, and its version, as the first screens say it.
QString programDescription();

} // namespace ravo
