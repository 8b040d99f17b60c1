#include "core/payroll/calculation/trial_calculation.h"

#include "core/database/transaction.h"
#include "core/database/write_turn.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/owner_files.h"

namespace ravo {

bool calculeUnEssai(FileOwner& fichiers, DemandeCalcul demande, const std::function<bool()>& avant)
{
    const BSEL_D_ChargeConstantesLocales plan(fichiers);
    if (ownerFile<F_SAL>(fichiers)->SA_MiseEnSommeil || donneesDePaie(fichiers)->poseDesQuestions())
        return false;

    const WithoutWaiting atOnce;
    Transaction undone;
    if (undone.failed() || (avant && !avant()))
        return false;
    ContexteLot silent;
    demande.lot = &silent;
    return !SUPERCAL_CalculeBulletinSalarie(fichiers, demande).ecritureRefusee && !undone.failed();
}

} // namespace ravo
