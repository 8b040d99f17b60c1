#include "features/exchange/rules/exchange_data.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/evaluator.h"

namespace ravo {

DonneesEchange::DonneesEchange(const DemandeEchange& demande, const QString& chemin)
    : demande(demande), annee(SocieteCourante->DonnePAI().DonneDatesPeriode()), lignes(chemin)
{
    for (const F_ETA& each : records(openFile<F_ETA>(), 1))
        etablissements[each.ET_Code.text()] = each;
    for (const F_ETAHST& each : records(openFile<F_ETAHST>(), 1))
        anneesPrecedentes[each.ETH_Code.text()] = each;
    for (const F_KES& each : records(openFile<F_KES>(), 1))
        caisses[each.KE_Code] = each;
}

bool SalarieEchange::read(const F_SAL& autre, const Periode& sienne)
{
    salarie = autre;
    periode = sienne;
    *owner.files().add<F_SAL>() = salarie;
    const File<F_RENSSAL> lue = owner.files().add<F_RENSSAL>();
    if (!LIRE_SAL(owner.files(), salarie.SA_No_Salarie,
                  LireSal::Fiche | LireSal::Bulletin | LireSal::Cumuls))
        return false;
    fiche = *lue;
    return true;
}

double SalarieEchange::evaluate(const Operand& operande)
{
    ContexteEvaluation contexte(owner);
    contexte.dateDePaie = contexte.finPeriode = periode.fin;
    contexte.debutPeriode = periode.debut;
    return CALCCST_CalculUneConstante(contexte, operande);
}

Operand horaireDe(const F_ETA& etablissement)
{
    const Operand& horaire = etablissement.ET_HeureCollectif;
    return horaire.isCode() || horaire.value() != 0 ? horaire : Operand::ofCode(u"HORAISOC");
}

} // namespace ravo
