#include "core/workstation/workstation.h"

#include "core/database/sql/server/installation.h"
#include "core/datamodel/company/company_opening.h"

namespace ravo {

Workstation::Workstation(WorkstationRole role) : files_(role)
{
    initialiseDatamodel();
    ADO_InitialiseBase();
}

bool Workstation::admit(std::unique_ptr<UserSession> user)
{
    user_ = std::move(user);
    return user_ != nullptr;
}

Workstation::Opening Workstation::openCompany(const QString& path)
{
    company_.emplace();
    const Opening opening = !ravo::openCompany(path) ? Opening::NoCompany
                            : !company_->join()      ? Opening::NoProcessingFile
                                                     : Opening::Done;
    if (opening != Opening::Done)
        company_.reset();
    return opening;
}

} // namespace ravo
