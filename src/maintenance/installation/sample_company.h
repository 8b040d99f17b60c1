// The company of data/sample/, on which a new user can try everything.
#pragma once

#include <QString>

namespace ravo {

// In the product folder.
QString sampleCompanyPath();

// Builds it, replacing any file there, and closes it. Throws, saying which line failed.
void createSampleCompany();

} // namespace ravo
