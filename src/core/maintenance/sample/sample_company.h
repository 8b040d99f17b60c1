// The companies of data/sample/, on which a new user can try everything.
#pragma once

#include <QString>

namespace ravo {

// Both have the same staff.
enum class SampleCompany {
    Demo,   // January 2026 is closed, February is open
    Annual, // December 2026 is closed, January 2027 is not opened: for the annual declarations
};

// In the product folder.
QString sampleCompanyPath(SampleCompany company = SampleCompany::Demo);

// Builds it, replacing any file there, and closes it. Throws, saying which line failed.
void createSampleCompany(SampleCompany company = SampleCompany::Demo);

} // namespace ravo
