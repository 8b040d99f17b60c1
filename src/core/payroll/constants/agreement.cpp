#include "core/payroll/constants/agreement.h"

#include "core/datamodel/tables/code_lookups.h"
#include "core/payroll/constants/evaluator.h"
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
    constexpr double sansAccord = 220, hotels = 360; // article L3121-30
    const double contingent = CALCCST_CalculUneConstante(contexte, duPlan);
    const bool deSaConvention =
        contingent == sansAccord &&
        conventionNationale(*contexte.donnees, *contexte.fiche) == Convention::Hotels;
    return deSaConvention ? hotels : contingent;
}

} // namespace ravo
