#include "core/payroll/events/corrected_months.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/late_meals.h"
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
    const DayNumber premier = joursDesRepasApprisTard(contexte).debut;
    if (premier == 0)
        return {};
    const DayNumber regle = premierJourRegleIci(*contexte.fiche);
    const Periode payes{std::max(DonneDebutDeMois(premier), regle),
                        addDays(joursDuBulletin(contexte).debut, -1)};
    return {std::max(moisDesLignes(contexte, payes).debut, regle), payes.fin};
}

} // namespace ravo
