#include "core/payroll/events/waiting_events.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/runtime/dates.h"

namespace ravo {
namespace {

// Up to which day his payslips have taken what was told. One that closed with the month once his
// departure was paid alone took nothing more.
DayNumber dernierJourPris(const F_RENSSAL& fiche)
{
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    const JoursPayes payes(openFile<F_HAFF>(), fiche.SA_No_Salarie, cloture);
    DayNumber pris = 0;
    for (const F_HAFF& bulletin : payes.bulletins())
        pris = std::max(pris, bulletin.HA_FinPaiement.get());
    return pris != 0 ? std::min(pris, cloture) : cloture;
}

// Days between his two stays are those of no contract. On those of a contract that was suspended he
// had no work to be absent from, but his leave is due.
bool estDuContrat(DonneesDePaie& donnees, const F_RENSSAL& fiche, const F_GHRSAL& e)
{
    return e.EV_PeriodeFin >= fiche.FP_Societe_.DateDEmbauche &&
           alimente(donnees, e, Cumul::CongesPris);
}

} // namespace

bool reporteCeQuiAttend(FileOwner& fichiers, const F_RENSSAL& fiche)
{
    const DayNumber paye = dernierJourPris(fiche);
    const DayNumber ouvert = premierJourAPayer(fiche);
    if (paye == 0 || ouvert <= addDays(paye, 1))
        return true;
    DonneesDePaie donnees;
    const auto evenements = ownerFile<F_GHRSAL>(fichiers);
    const auto valeurs = ownerFile<F_VALEURSGHRSAL>(fichiers);
    for (const F_GHRSAL& e : evenementsValides(evenements, fiche.SA_No_Salarie, addDays(paye, 1),
                                               addDays(ouvert, -1))) {
        if (isCancelled(e) || e.EV_PeriodeFin == 0 ||
            (e.EV_PeriodeFin > paye && !estDuContrat(donnees, fiche, e)))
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
