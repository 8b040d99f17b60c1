// The program's own files, open for the life of this object. The program cannot run without any of
// them: a failure is fatal, and names the file.
#pragma once

#include "core/runtime/system_record.h"

namespace ravo {

// A guest works inside another program's stay, as a loadable module does: it converts none of the
// program's files, and writes none back.
enum class WorkstationRole { Owner, Guest };

class ProgramFiles {
public:
    explicit ProgramFiles(WorkstationRole role = WorkstationRole::Owner);
    // Writes the system record back.
    ~ProgramFiles();
    ProgramFiles(const ProgramFiles&) = delete;

private:
    WorkstationRole role_;
};

// What the program is, and its version, as the first screens say it.
QString programDescription();

} // namespace ravo
