#include "core/payroll/remarks/company_remarks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/runtime/texts.h"

namespace ravo {

QString partsSansLigne(DonneesDePaie& donnees)
{
    std::vector<const F_RUB*> payantes;
    std::ranges::copy_if(donnees.rubriquesActives(), std::back_inserter(payantes),
                         [](const F_RUB* rubrique) { return paieLaRepartition(*rubrique); });
    QStringList oublies;
    bool isPaidToOthers = false;
    FileOwner apart;
    const auto fiche = apart.files().add<F_RENSSAL>();
    const auto salarie = apart.files().add<F_SAL>();
    for (const F_CUMPARTSAL& part : records(openFile<F_CUMPARTSAL>(), 1)) {
        PrepareCleSalarieCompteur(salarie, part.SA_No_Salarie);
        if (part.PB_Cumul_.ValeurRepartition <= 0 || !found(SCHERCHER(salarie, 2)) ||
            !LIRE_SAL(apart.files(), part.SA_No_Salarie, LireSal::Tout))
            continue;
        const bool isPaid =
            hasOpenBulletin(*salarie) && std::ranges::any_of(payantes, [&](const F_RUB* rubrique) {
                return LigneBulletin(Get_PBulletinSalarie(apart.files()), *rubrique).estActive();
            });
        isPaidToOthers |= isPaid;
        if (!isPaid)
            oublies << nomComplet(*fiche);
    }
    // A company may pay them all outside its payslips.
    const auto hasModels = [](const F_RUB* rubrique) {
        return !modelesDeLaRubrique(*rubrique).empty();
    };
    if (oublies.isEmpty() || (!isPaidToOthers && std::ranges::none_of(payantes, hasModels)))
        return {};
    return programText(u"CALPSL").arg(oublies.join(", "), payantes.front()->RU_Intitule.text());
}

} // namespace ravo
