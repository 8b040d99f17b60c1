#include "core/payroll/events/corrected_months.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

Periode moisDesLignes(ContexteEvaluation& contexte, Periode mois)
{
    DayNumber debut = mois.debut;
    for (const F_GHRSAL& e :
         evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.fiche->SA_No_Salarie,
                           mois.debut, mois.fin)) {
        const DayNumber premier = joursComptes(e).debut;
        if (premier != 0 && !isCancelled(e))
            debut = std::min(debut, premier);
    }
    const Periode tous{DonneDebutDeMois(debut), mois.fin};
    return tous.debut < mois.debut ? moisDesLignes(contexte, tous) : tous;
}

Periode moisDesLignesDejaPayees(ContexteEvaluation& contexte)
{
    const Periode payes = joursDejaPayes(contexte);
    if (payes.debut == 0)
        return payes;
    return {std::max(moisDesLignes(contexte, payes).debut, premierJourRegleIci(*contexte.fiche)),
            payes.fin};
}

} // namespace ravo
