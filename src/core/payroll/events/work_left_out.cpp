#include "core/payroll/events/work_left_out.h"

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

bool estOublieAilleurs(ContexteEvaluation& contexte, const F_GHRSAL& e, DayNumber regle)
{
    return regle != 0 && joursComptes(e).fin < DonneLundiDeLaSemaine(regle) &&
           !estUneAbsence(*contexte.donnees, e);
}

double avecLesHeuresReprises(double heures, const HistoriqueDePaie& paie, Periode mois,
                             std::initializer_list<int> rubriques)
{
    double reprises = 0;
    for (const int rubrique : rubriques)
        reprises += paie.rubrique(rubrique, int(Element::Nombre), mois, isRepris);
    return reprises > 0 ? std::max(heures, reprises) : heures;
}

DayNumber premierLundiARegler(ContexteEvaluation& contexte)
{
    const DayNumber lundi = DonneLundiDeLaSemaine(joursDuBulletin(contexte).debut);
    // Once weeks were settled, these are among periodesCorrigees().
    const DayNumber appris =
        contexte.fiche->FP_GHR_DateDerEnregHS == 0 ? joursApprisTard(contexte).debut : DayNumber(0);
    return appris == 0 ? lundi : std::min(lundi, DonneLundiDeLaSemaine(appris));
}

} // namespace ravo
