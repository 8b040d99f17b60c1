#include "core/payroll/remarks/company_remarks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

namespace ravo {

QString arretsQuiFinissent()
{
    constexpr int aWeekend = 2;
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const DayNumber veille = addDays(mois.debut, -1);
    // The last opening named those that had begun by then, and ended before the last day.
    const auto isNamedHere = [&](const Periode& jours) {
        const bool isNew = jours.debut >= AjouteMois(mois.debut, -1);
        return jours.debut < mois.debut && jours.fin < mois.fin &&
               jours.fin >= (isNew ? addDays(veille, -aWeekend) : veille);
    };
    const auto evenements = openFile<F_GHRSAL>();
    QStringList noms;
    FileOwner apart;
    const auto fiche = apart.files().add<F_RENSSAL>();
    const auto salarie = apart.files().add<F_SAL>();
    for (const F_SAL& each : records(openFile<F_SAL>(), 1)) {
        if (!aDesEvenements(evenements, each.SA_No_Salarie, addDays(veille, -aWeekend)))
            continue;
        PrepareCleSalarieCompteur(salarie, each.SA_No_Salarie);
        if (!found(SCHERCHER(salarie, 2)) ||
            !LIRE_SAL(apart.files(), each.SA_No_Salarie, LireSal::Tout))
            continue;
        const DayNumber depart = fiche->FP_Societe_.DateDepart;
        for (const ArretConnu& arret : arretsEtCongesSansSolde(apart)) {
            const DayNumber fin = arret.jours.fin;
            if (isNamedHere(arret.jours) && arret.jours.debut != fin &&
                (depart == 0 || depart > fin))
                noms << QString("%1 (%2)").arg(nomComplet(*fiche), FormateDate(fin));
        }
    }
    return noms.isEmpty() ? QString() : programText(u"OUVARR").arg(noms.join(", "));
}

} // namespace ravo
