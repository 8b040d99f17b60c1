#include "core/payroll/constants/agreement.h"

#include "core/datamodel/tables/code_lookups.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payroll_data.h"

namespace ravo {

QString conventionNationale(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    const auto conventions = donnees.file<F_COL>();
    const F_ETA* site = donnees.etablissement(fiche.FP_Etab_.Code);
    return UTILGA_ChercheCode(conventions, codeDeConvention(fiche, site))
               ? conventions->CO_CodeDADSU.text().trimmed()
               : QString();
}

double contingentAnnuel(ContexteEvaluation& contexte, const Operand& duPlan)
{
    const double contingent = CALCCST_CalculUneConstante(contexte, duPlan);
    const bool deSaConvention =
        contingent == Loi::contingentSansAccord &&
        conventionNationale(*contexte.donnees, *contexte.fiche) == Convention::Hotels;
    return deSaConvention ? Loi::contingentDesHotels : contingent;
}

} // namespace ravo
