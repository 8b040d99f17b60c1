// The lock of an employee, for the dialogs that change his payslip.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_SAL.h"

#include <optional>
#include <vector>

namespace ravo {

class ContexteFiche;

// The user is told when the employee is held by another workstation, or has changes pending in one
// of this workstation's windows.
class VerrouSalarie {
public:
    // Quietly, for a run that names those whom it leaves out.
    explicit VerrouSalarie(RecordNumber salarie, bool enSilence = false);
    explicit operator bool() const { return lock_ && *lock_; }

private:
    FileOwner cursor_;
    std::optional<RecordLock> lock_;
};

// The windows that edit that employee or his payslip. Locks do not keep the windows of one
// workstation apart.
std::vector<ContexteFiche*> fenetresDuSalarie(RecordNumber salarie);

} // namespace ravo
