#include "shell/sample_session.h"

#include "maintenance/installation/installation.h"
#include "runtime/exceptions.h"
#include "session/users.h"
#include "shell/features.h"
#include "workstation/workstation.h"

namespace ravo {

SampleSession::SampleSession(const QString& folder, SampleCompany company,
                             const std::function<void(SampleCompany)>& provide)
{
    install({.folder = folder,
             .administratorPassword = [] { return QString(); },
             .addCompanies = [&] { provide(company); }});
    workstation_ = std::make_unique<Workstation>();
    registerFeatures();
    if (!workstation_->admit(UserSession::open(findUser(codeAdministrateur).value())) ||
        workstation_->openCompany(sampleCompanyPath(company)) != Workstation::Opening::Done)
        throw Error("La société d'exemple ne s'ouvre pas.");
}

SampleSession::~SampleSession() = default;

} // namespace ravo
