#include "toolkit/common/calculated_payslips.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/history_sums.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

void signaleBulletinsCalcules()
{
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (estCalcule(salarie)) {
            MAIN_AfficheBoite(Boite::Information, programText(u"CSTCAL"));
            return;
        }
    }
}

} // namespace ravo
