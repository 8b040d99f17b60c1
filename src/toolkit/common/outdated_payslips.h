// Before payslips are printed or closed: those that no longer say what a new calculation would are
// named, and by default sent back to be calculated.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_SAL.h"

#include <optional>
#include <set>

namespace ravo {

class ContexteEdition;

// Internal numbers of employees.
struct BulletinsTries {
    std::set<int> remis; // back to be calculated
    // The run leaves them out: it had nobody to ask, or they are held elsewhere.
    std::set<int> ecartes;

    bool contains(int numero) const { return remis.contains(numero) || ecartes.contains(numero); }
};

// Tries the selection of a run, and asks one question for all. In a run on several companies nobody
// is asked: when it `calcule` next, those that were not printed are sent back to be calculated, and
// the log names those who are left out. None when the user gives up.
std::optional<BulletinsTries> sortBulletinsPerimes(ContexteEdition& edition, bool calcule = false);
// The same for one employee, whose record is read again. False when the user gives up.
[[nodiscard]] bool checkBulletin(const File<F_SAL>& salarie);

} // namespace ravo
