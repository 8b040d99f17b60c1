#include "shell/sample_session.h"

#include "datamodel/company/company_opening.h"
#include "maintenance/installation/installation.h"
#include "runtime/exceptions.h"
#include "session/users.h"
#include "shell/features.h"
#include "shell/start/program_files.h"
#include "shell/start/user_session.h"

namespace ravo {

SampleSession::SampleSession(const QString& folder, SampleCompany company,
                             const std::function<void(SampleCompany)>& provide)
{
    install({.folder = folder,
             .administratorPassword = [] { return QString(); },
             .addCompanies = [&] { provide(company); }});
    files_ = std::make_unique<ProgramFiles>();
    registerFeatures();
    user_ = UserSession::open(findUser(codeAdministrateur).value());
    if (!user_ || !openCompany(sampleCompanyPath(company)))
        throw Error("La société d'exemple ne s'ouvre pas.");
}

SampleSession::~SampleSession()
{
    closeCompany();
}

} // namespace ravo
