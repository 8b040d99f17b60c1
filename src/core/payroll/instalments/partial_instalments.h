// A payslip that may not withhold a whole instalment takes a part of it, and the schedule gives the
// rest another date.
#pragma once

#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_PRET.h"

#include <vector>

namespace ravo {

class Class_BulletinSalarie;
class DonneesDePaie;

struct PretPartage {
    F_PRET pret;
    std::vector<F_AMORTIS> echeances;
};

// His loans of which the open payslip has withheld less than their instalments, as its closing
// leaves them. Nothing is written.
std::vector<PretPartage> pretsPartages(Class_BulletinSalarie& bulletin, DonneesDePaie& donnees,
                                       const ShortString<10>& matricule);

// The same, when his payslip isn't read yet.
std::vector<PretPartage> pretsPartages(int salarie, const ShortString<10>& matricule);

// The payslip is being closed: writes them. Inside the caller's transaction; false when a write was
// refused.
[[nodiscard]] bool partagePrets(Class_BulletinSalarie& bulletin, DonneesDePaie& donnees,
                                const ShortString<10>& matricule);

} // namespace ravo
