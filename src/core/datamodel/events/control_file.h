// The user's work file of the event controls, which lasts for one run.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/work_records/F_GHRCTRL.h"

namespace ravo {

// Creates the file empty and opens it; deletes it at the end.
class FichierControle {
public:
    FichierControle();
    ~FichierControle();
    FichierControle(const FichierControle&) = delete;

    // Closed when the file could not be made.
    const File<F_GHRCTRL>& file() const { return file_; }

private:
    QString name_;
    File<F_GHRCTRL> file_;
};

} // namespace ravo
