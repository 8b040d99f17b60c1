#include "core/payroll/training/missed_sessions.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/dates.h"

namespace ravo {

std::vector<Inscription> inscriptionsApresSonDepart(const ShortString<10>& matricule)
{
    std::vector<Inscription> siennes;
    TBaseF files;
    const auto salaries = files.add<F_SAL>();
    if (!found(ChercheSalarie(salaries, matricule)) ||
        !LIRE_SAL(files, salaries->SA_No_Salarie, LireSal::Fiche))
        return siennes;
    const DayNumber depart = files.add<F_RENSSAL>()->FP_Societe_.DateDepart;
    if (depart == 0)
        return siennes;
    const auto fiches = openFile<F_PARTICIPANT>();
    fiches->SA_Matricule = matricule;
    for (const F_PARTICIPANT& fiche : recordsOf(fiches, 1, &F_PARTICIPANT::SA_Matricule)) {
        const F_FORMATION session = formationDe(fiche.FO_Formation);
        if (!session.FO_Code.isBlank() && isBefore(depart, session.FO_DateDebut) &&
            !estClose(session))
            siennes.push_back({fiche, session});
    }
    return siennes;
}

bool retireInscriptions(const std::vector<Inscription>& inscriptions)
{
    const auto fiches = openFile<F_PARTICIPANT>();
    Transaction transaction;
    return std::ranges::all_of(inscriptions,
                               [&](const Inscription& inscription) {
                                   return !hasRecord(
                                              readRecord(fiches, inscription.fiche.NoEnreg)) ||
                                          (deleteAvecDependances(fiches) &&
                                           PARTIC_G_ActualiseCoutsSession(inscription.session));
                               }) &&
           transaction.commit();
}

} // namespace ravo
