#include "core/payroll/events/waiting_events.h"

#include "core/datamodel/events/open_days.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/owner_files.h"
#include "core/runtime/dates.h"

namespace ravo {

bool reporteCeQuiAttend(FileOwner& fichiers, const F_RENSSAL& fiche)
{
    const DayNumber paye = fiche.FP_Salaire_.DateDeCloture;
    const DayNumber ouvert = premierJourAPayer(fiche);
    if (paye == 0 || ouvert <= addDays(paye, 1))
        return true;
    const auto evenements = ownerFile<F_GHRSAL>(fichiers);
    const auto valeurs = ownerFile<F_VALEURSGHRSAL>(fichiers);
    for (const F_GHRSAL& e : evenementsValides(evenements, fiche.SA_No_Salarie, addDays(paye, 1),
                                               addDays(ouvert, -1))) {
        // Days between his two stays are those of no contract.
        if (isCancelled(e) || e.EV_PeriodeFin == 0 || e.EV_PeriodeFin > paye)
            continue;
        *evenements = e;
        evenements->EV_DateValidite = ouvert;
        if (!written(SMODIFIER(evenements)))
            return false;
        PrepareCleValorisationEvenement(*valeurs, e.IdGHrSal, e.NE_CodeNature);
        const auto isItsOwn = [&](const F_VALEURSGHRSAL& ligne) {
            return ligne.EV_IdGHrSal == e.IdGHrSal && ligne.VG_Nature == e.NE_CodeNature;
        };
        if (!changeGroup(valeurs, 1, isItsOwn, [&](const F_VALEURSGHRSAL&) {
                valeurs->VG_DateValidite = ouvert;
                return written(SMODIFIER(valeurs));
            }))
            return false;
    }
    return true;
}

} // namespace ravo
