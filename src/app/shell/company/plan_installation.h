// Brings in a new standard payroll plan: from the publisher's server, or from a package on disk.
#pragma once

namespace ravo {

void installNouveauPlan();
void registerPlanInstallation();

} // namespace ravo
