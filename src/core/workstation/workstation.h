// What must be open before any work: the program's files, a user, a company. The program, the tools
// and the loadable modules all start with one, and it closes them in the reverse order.
//
//     Workstation workstation(WorkstationRole::Guest);
//     if (!workstation.admit(UserSession::borrow(code)) ||
//         workstation.openCompany(path) != Workstation::Opening::Done)
//         return refused;
#pragma once

#include "core/workstation/company_stay.h"
#include "core/workstation/program_files.h"
#include "core/workstation/user_session.h"

#include <optional>

namespace ravo {

class Workstation {
public:
    enum class Opening { Done, NoCompany, NoProcessingFile };

    // The product folder is known. A program file that is missing is a fatal error.
    explicit Workstation(WorkstationRole role = WorkstationRole::Owner);

    // False for a null session, which is that of a user who could not come in.
    [[nodiscard]] bool admit(std::unique_ptr<UserSession> user);

    // Asks nothing: the company's password, and an entry in its processing file, are the caller's.
    // The program's windows enter a company through CompanySession instead.
    [[nodiscard]] Opening openCompany(const QString& path);
    void closeCompany() { company_.reset(); }

private:
    ProgramFiles files_;
    std::unique_ptr<UserSession> user_;
    std::optional<CompanyStay> company_;
};

} // namespace ravo
