#include "core/payroll/events/planning_and_contract.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/uneven_year.h"
#include "core/payroll/events/week_averages.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <algorithm>
#include <vector>

namespace ravo {

QString autresHeuresQueSonContrat(ContexteEvaluation& contexte, const F_GHRTAB& planning)
{
    constexpr double rounded = 0.5;
    const F_RENSSAL& fiche = *contexte.fiche;
    const Periode moisDePaie = SocieteCourante->DonnePAI().DonneMoisDePaie();
    // Those of his record: his last payslip may have been calculated with others, or not at all.
    const double contrat =
        heuresParSemaine(contratDuJour(contexte, addDays(moisDePaie.fin, 1)).heures);
    if (cumulDuSalaire(fiche.FP_Salaire_.Type) != Cumul::SalaireMensuel || contrat == 0)
        return {};
    // Those of next year may not have been chosen yet.
    const CalendrierAnnuel annee = GHR_ConstruitCalendrierAnnuel(
        contexte.donnees->file<F_GHRCAL>(),
        {TypeCalendrier::PlanningModele, planning.GT_ModeleHebdoDefaut, planning.GT_Code});
    std::vector<double> heures;
    int premiere = 0, derniere = -1;
    for (const SemaineCalendrier& semaine : std::span(annee).first(GHR_NombreDeSemaines())) {
        const bool isPast = isBefore(semaine.fin, moisDePaie.debut);
        if (!isPast && semaine.heures == 0)
            return {};
        if (semaine.saisie && !isPast)
            derniere = int(heures.size());
        heures.push_back(semaine.heures);
        premiere += isPast;
    }
    std::vector<double> ecarts;
    for (const double siennes : heures)
        ecarts.push_back(siennes - contrat);
    if (premiere == int(heures.size()) || ontDesSemainesBasses(ecarts))
        return {};
    const MoyenneDesSemaines moyenne = moyenneDesSemaines(heures, premiere, derniere);
    const double proche = std::clamp(contrat, moyenne.moins, moyenne.plus);
    return std::abs(proche - contrat) < rounded
               ? QString()
               : programText(u"SALHEB").arg(formatAmount(proche), formatAmount(contrat));
}

} // namespace ravo
