#include "app/shell/sample_session.h"

#include "app/shell/features.h"
#include "core/maintenance/installation/installation.h"
#include "core/platform/settings.h"
#include "core/runtime/exceptions.h"
#include "core/session/users.h"
#include "core/workstation/workstation.h"

namespace ravo {

SampleSession::SampleSession(const QString& folder, SampleCompany company,
                             const std::function<void(SampleCompany)>& provide)
{
    install({.folder = folder,
             .administratorPassword = [] { return QString(); },
             .addCompanies = [&] { provide(company); }});
    userSettings().setValue("Declarations/DSN", true); // what a first visit is told
    workstation_ = std::make_unique<Workstation>();
    registerFeatures();
    if (!workstation_->admit(UserSession::open(findUser(codeAdministrateur).value())) ||
        workstation_->openCompany(sampleCompanyPath(company)) != Workstation::Opening::Done)
        throw Error("La société d'exemple ne s'ouvre pas.");
}

SampleSession::~SampleSession() = default;

} // namespace ravo
