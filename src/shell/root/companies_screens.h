// The two screens that list companies: the welcome screen, shown while none is open, and the one
// that deletes them.
#pragma once

namespace ravo {

class RecentCompanies;
class TMyMDIChild;

// In the workspace. It runs the main commands that create and open a company.
TMyMDIChild* ouvreAccueil(const RecentCompanies& recent);

// The companies of the companies' folder, the user plans and the recent ones.
void ROOTUNIT_ChoisitSociete(RecentCompanies& recent);

} // namespace ravo
