#include "core/payroll/employees/late_departure.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/runtime/dates.h"

namespace ravo {

Byte etatComplementairePour(const F_RENSSAL& fiche)
{
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    return isBefore(fiche.FP_Societe_.DateDepart, mois) ? EtatComplementaire::EnCours
                                                        : EtatComplementaire::Demande;
}

bool changeSonDepart(const F_RENSSAL& avant, const F_RENSSAL& fiche)
{
    const auto& presence = fiche.FP_Societe_;
    return presence.DateDepart != avant.FP_Societe_.DateDepart ||
           presence.MotifDepart.text().trimmed() != avant.FP_Societe_.MotifDepart.text().trimmed();
}

bool attendUnComplementaire(F_RENSSAL& fiche)
{
    if (fiche.FP_EtatPaieComplementaire == EtatComplementaire::EnCours)
        fiche.FP_EtatPaieComplementaire = EtatComplementaire::Aucun;
    return departDejaPaye(fiche);
}

bool revientSansEtreParti(const F_RENSSAL& avant, DayNumber embauche)
{
    const DayNumber fin = avant.FP_Contrat_.DateFint;
    return avant.FP_Societe_.DateDepart == 0 && fin != 0 && isBefore(fin, embauche) &&
           HST_EstRetour(avant, embauche) && isFixedTerm(avant);
}

} // namespace ravo
