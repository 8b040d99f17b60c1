// What goes with the open company for as long as a workstation is in it: its processing file, and
// its name in the audit trail. The company closes with this object.
#pragma once

#include "core/database/record_file.h"

namespace ravo {

class CompanyStay {
public:
    CompanyStay() = default;
    ~CompanyStay();
    CompanyStay(const CompanyStay&) = delete;

    // The company's bases are open. Answers its processing file, closed on failure.
    RecordFile join();
};

} // namespace ravo
