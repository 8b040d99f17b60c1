#include "features/import/rules/kinds/pay/employee.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/entry/open_payslip.h"

namespace ravo {

using namespace ErreurImportation;

void SalarieLu::noteSiDejaDonnee(const ValeurDonnee& valeur)
{
    int& ligne = lignesDesValeurs[{matricule, valeur}];
    if (ligne != 0)
        journal.avertit(texteErreur(ValeurRemplacee).arg(ligne));
    ligne = journal.ligne;
}

bool estHorsDuContrat(const ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    return presencesDe(*contexte.fiche, {evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin})
        .empty();
}

int sansBulletinOuvert(const SalarieLu& lu)
{
    if (hasOpenBulletin(*lu.salarie))
        return 0;
    return departDejaPaye(*lu.fiche) ? DepartDejaPaye : SansBulletinOuvert;
}

} // namespace ravo
