// A user's stay in a company or a plan: the open bases, checked and brought up to date, the company
// object, and the entry that tells the other workstations that he is there.
#pragma once

#include "core/database/company/file_types.h"
#include "core/session/presence.h"
#include "core/session/processings.h"
#include "core/workstation/company_stay.h"

#include <memory>

namespace ravo {

class Class_PSC;

class CompanySession {
public:
    // No company is open. Null, with nothing left open, once the user knows why. `motDePasse` is
    // tried before he is asked for one.
    static std::unique_ptr<CompanySession> open(const QString& path,
                                                const QString& motDePasse = {});
    // No screen is still using the company.
    ~CompanySession();

private:
    CompanySession() = default;

    bool registerSession();
    void PROC_ApresOuverture();

    Presence presence_;
    CompanyStay stay_;
    Reservation entry_;
    bool ready_ = false;
};

// The kinds of base that the user's rights let him open or create.
FileTypeMask typesAutorises();

// Whether he holds that right at the company's level of confidentiality; a refusal names it.
bool requireCompanyLevel(int droit, const Class_PSC& societe);

} // namespace ravo
