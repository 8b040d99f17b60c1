#include "core/payroll/employees/hidden_employees.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/session/rights.h"

namespace ravo {

QSet<QString> salariesCaches(int fonction)
{
    QSet<QString> caches;
    if (UFILED_FonctionAutorisee(fonction, TousLesDroits))
        return caches;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!UFILED_FonctionAutorisee(fonction, salarie.SA_Confidentialite))
            caches.insert(salarie.SA_Matricule);
    }
    return caches;
}

} // namespace ravo
