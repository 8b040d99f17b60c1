// How far the open company has been set up.
#pragma once

namespace ravo {

// Both answer false for a file that cannot be read: it is not known to be empty.
bool companyHasNoEmployee();
bool companyHasNoModel();
// Besides those that came with the standard plan.
bool companyHasOwnModel();

} // namespace ravo
