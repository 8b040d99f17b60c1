#include "core/payroll/events/dated_extra_hours.h"

#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/clocked_hours.h"

#include <algorithm>

namespace ravo {

bool estSaisieEnPlus(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    const F_GHR* nature = donnees.nature(evenement.NE_CodeNature);
    return nature && nature->NE_TypeNombre == TypeNature::HeuresSupplementaires &&
           !evenement.EV_FlagsControl.test(EtatEvenement::Impose) && !isCancelled(evenement);
}

bool estDansLeTravailNote(DonneesDePaie& donnees, std::span<const F_GHRSAL> evenements,
                          const F_GHRSAL& enPlus)
{
    return std::ranges::any_of(evenements, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return e.EV_PeriodeDebut <= enPlus.EV_PeriodeFin &&
               enPlus.EV_PeriodeDebut <= e.EV_PeriodeFin && !isCancelled(e) && !estCommePrevu(e) &&
               !estUneIntervention(e) && nature &&
               nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup);
    });
}

std::vector<F_GHRSAL> heuresEnPlusDatees(DonneesDePaie& donnees,
                                         std::span<const F_GHRSAL> evenements)
{
    std::vector<F_GHRSAL> datees;
    for (const F_GHRSAL& e : evenements) {
        if (estSaisieEnPlus(donnees, e) && e.EV_PeriodeDebut != 0 &&
            dernierJourDuPoste(e) == e.EV_PeriodeDebut &&
            !estDansLeTravailNote(donnees, evenements, e))
            datees.push_back(e);
    }
    return datees;
}

} // namespace ravo
