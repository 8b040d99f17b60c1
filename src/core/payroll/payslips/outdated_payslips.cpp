#include "core/payroll/payslips/outdated_payslips.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/trial_calculation.h"

namespace ravo {

bool BulletinsPerimes::estPerime(const F_SAL& salarie)
{
    constexpr int longestGroupInMs = 500;
    if (turnMissed_ || !isCalculated(salarie))
        return false;
    if (group_ && (group_->failed() || groupAge_.hasExpired(longestGroupInMs)))
        finish();
    if (!group_) {
        group_.emplace();
        groupAge_.start();
        turnMissed_ = group_->failed();
        if (turnMissed_) {
            finish();
            return false;
        }
    }
    TBaseF& set = essai_.files();
    *set.add<F_SAL>() = salarie;
    if (!LIRE_SAL(set, salarie.SA_No_Salarie, LireSal::Tout))
        return false;
    const auto stored = montantsDuBulletin(set);
    if (!computeEssai(essai_)) {
        nonVerifies_.push_back(salarie);
        return false;
    }
    const bool perime = montantsDuBulletin(set) != stored;
    if (perime)
        perimes_[salarie.SA_No_Salarie] = stored;
    return perime;
}

bool BulletinsPerimes::hasNewAmounts(const F_SAL& salarie)
{
    TBaseF& set = essai_.files();
    return LIRE_SAL(set, salarie.SA_No_Salarie, LireSal::Tout) &&
           montantsDuBulletin(set) != perimes_[salarie.SA_No_Salarie];
}

bool BulletinsPerimes::setBackToCalculate(const F_SAL& salarie)
{
    finish();
    *essai_.files().add<F_SAL>() = salarie;
    const auto nothing = [](Class_BulletinSalarie&) { return true; };
    return editBulletin(essai_.files(), nothing, true).isEmpty();
}

} // namespace ravo
