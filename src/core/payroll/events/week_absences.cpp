// The dated absences of the week that the grid shows.
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {

void GrilleHebdomadaire::showAbsences(ContexteEvaluation& contexte)
{
    Ligne absences{{}, "AB", programText(u"TPSHAB")};
    auto evenements = evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                            contexte.salarie->SA_No_Salarie, semaine());
    // Those of a line of the grid are taken off there.
    if (variante_ == Reelle)
        std::erase_if(evenements, [&](const F_GHRSAL& e) {
            return std::ranges::count(lignes_, e.NE_CodeNature, &Ligne::nature) != 0;
        });
    for (const auto& [day, absence] : absencesParJour(contexte, evenements, semaine())) {
        const int rang = daysBetween(lundi_, day);
        Cellule& heures = travail().jours[rang];
        const double planned = heuresPrevues(contexte, day);
        const double taken =
            std::clamp(absence.heures + absence.conge * planned, 0.0, std::max(planned, 0.0));
        absences.jours[rang].valeur = taken;
        absences.jours[rang].figee = true;
        if (variante_ == Reelle && !heures.nombre.isEntered() && !heures.pointee) {
            heures.absence = std::clamp(taken, 0.0, std::max(heures.sansInterventions(), 0.0));
            lignes_[travail_ + 1].jours[rang].absence = heures.absence;
        }
    }
    if (absences.total() > 0)
        lignes_.push_back(absences);
    lues_ = lignes_;
}

} // namespace ravo
