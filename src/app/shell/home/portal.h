// The home page of an installation that has the portal, shown while no company is open. The page is
// "Accueil/accueilPaie.htm" in the product folder; its links "?M=246" run main commands.
#pragma once

namespace ravo {

class RecentCompanies;
class TMyMDIChild;

constexpr int EcranPortail = 998;

// Null when it could not be opened.
TMyMDIChild* openPortail(const RecentCompanies& recent);
void declarePortalSample();

} // namespace ravo
