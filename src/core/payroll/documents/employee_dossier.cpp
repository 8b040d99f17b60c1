#include "core/payroll/documents/employee_dossier.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/employees/pay_state.h"

namespace ravo {

DossierSalarie::DossierSalarie()
    : salarie_(files().add<F_SAL>()), fiche_(files().add<F_RENSSAL>()),
      etablissement_(files().add<F_ETA>())
{
}

bool DossierSalarie::read(const F_SAL& salarie)
{
    *salarie_ = salarie;
    const bool read = LIRE_SAL(files(), salarie.SA_No_Salarie, LireSal::Tout);
    if (!read)
        SVIDER(salarie_);
    readEtablissement(fiche_->FP_Etab_.Code);
    return read;
}

void DossierSalarie::readEtablissement(const QString& code)
{
    if (!ChercheEtablissement(etablissement_, code))
        SVIDER(etablissement_);
}

bool DossierSalarie::readNumero(int numero)
{
    PrepareCleSalarieCompteur(salarie_, numero);
    if (!found(SCHERCHER(salarie_, 2)))
        SVIDER(salarie_);
    return read(F_SAL(*salarie_));
}

std::optional<F_RIB> DossierSalarie::banqueEmployeur()
{
    constexpr int ofEstablishment = 0;
    const auto banks = files().add<F_RIB>();
    SVIDER(banks);
    PrepareCleRib(*banks, ofEstablishment, fiche_->FP_Etab_.Code.text(),
                  fiche_->FP_Banque._Etablissement_1);
    if (!found(SCHERCHER(banks, 1)) || banks->RI_.Format != 0)
        return std::nullopt;
    return *banks;
}

bool DossierSalarie::attendUnBulletin(DayNumber jour) const
{
    return parametresPaie().PP_Mois_Ouvert && attendSonBulletin(salarie_, fiche_) &&
           jour >= SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
}

bool DossierSalarie::aUnServiceDeSantePartage(bool declare)
{
    return declare ||
           valeurDeLaSociete(*ContexteEvaluation(*this).donnees, "EFFECTIF").value_or(0) <
               Loi::effectifDuServiceDeSante;
}

} // namespace ravo
