// The two screens that list companies: the welcome screen, shown while none is open, and the one
// that deletes them.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

class RecentCompanies;
class TMyMDIChild;

using CompanyOpener = std::function<void(const QString& path)>;

// In the workspace: the recent companies, then the others of the companies' folder.
TMyMDIChild* openAccueil(const RecentCompanies& recent, CompanyOpener open);

// The same companies, and the user plans.
void ROOTUNIT_ChoisitSociete(RecentCompanies& recent);

// A copied file of a company on a server still leads to the company itself. Whoever opens one for
// the first time is told so; false when he gives up.
bool confirmeFichierCopie(const QString& path, const RecentCompanies& recent);

} // namespace ravo
