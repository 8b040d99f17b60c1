#include "core/datamodel/employee/employee_deletion.h"

#include "core/database/company/bases.h"
#include "core/database/generated.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/failure_reports.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_VERSEMENT.h"
#include "core/runtime/dates.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"

namespace ravo {
namespace {

// The counters that a company makes for itself, from the first advance on.
bool deleteSideCumulHistory(TBaseF& files, int numero)
{
    const File<F_HCUM> historique = files.add<F_HCUM>();
    PrepareCleHistoConstante(historique, numero, NumeroCumul::PremierAcompte, 0, 0);
    return deleteGroup(historique, 1,
                       [=](const F_HCUM& cumul) { return cumul.SA_No_Salarie == numero; });
}

bool deleteAccountUnlessShared(TBaseF& files, const QString& compte)
{
    if (compte.isEmpty())
        return true;
    for (const F_RENSSAL& other : records(files.add<F_RENSSAL>(), 1)) {
        if (other.FP_Salaire_.CompteAuxiliaire == compte)
            return true;
    }
    const File<F_CPX> comptes = files.add<F_CPX>();
    comptes->CX_Compte = compte;
    return !found(SCHERCHER(comptes, 1)) || written(SDETRUIRE(comptes));
}

bool deleteWithAll(TBaseF& set, const F_SAL& salarie, HistoriquesDePaie historiques)
{
    TBaseF own{nullptr, set.bases()}; // the caller's files stay where they are
    const int numero = salarie.SA_No_Salarie;
    // The personnel record names the account, so it is read before it goes.
    LIRE_SAL(set, numero, LireSal::Fiche);
    const QString compte = set.file<F_RENSSAL>()->FP_Salaire_.CompteAuxiliaire;

    const File<F_SAL> salaries = own.add<F_SAL>();
    *salaries = salarie;
    // His record goes last: on a server it would take the personnel record with it, unaudited.
    return detruire_Sal_0(set, numero) && deleteDependances(salaries, set.bases(), historiques) &&
           deleteSideCumulHistory(own, numero) &&
           (!hasRecord(readRecord(salaries, salarie.NoEnreg)) || written(SDETRUIRE(salaries))) &&
           deleteAccountUnlessShared(own, compte);
}

} // namespace

RefusSuppression refusDeSuppression(TBaseF& set, const F_SAL& salarie)
{
    if (salarie.SA_Cloture & IndicateurCloture::DejaCloture)
        return RefusSuppression::DejaCloture;

    const ReadGuard reads;
    const File<F_PRET> prets = set.add<F_PRET>();
    PrepareClePret(prets, 0, salarie.SA_Matricule, {});
    for (const F_PRET& pret : recordsOf(prets, 2, &F_PRET::SA_Matricule)) {
        if (pret.PR_Pretdebloque)
            return RefusSuppression::PretDebloque;
    }

    // What was paid, or may be at the bank, is still to be taken back.
    const auto acomptes = openFile<F_CUM2SAL>();
    acomptes->SA_NumeroSal = salarie.SA_No_Salarie;
    for (const F_CUM2SAL& acompte : recordsOf(acomptes, 1, &F_CUM2SAL::SA_NumeroSal)) {
        const Operand& aVerser = acompte.VC_Cumul_.ElementAVerser;
        if (aVerser.isCode() || aVerser.value() != 0)
            return RefusSuppression::AcompteEnCours;
    }

    // A payslip is still to account for it. Entries may be left of one that did not arrive.
    const auto versements = openFile<F_VERSEMENT>();
    versements->SA_No_Salarie = salarie.SA_No_Salarie;
    for (const F_VERSEMENT& versement : recordsOf(versements, 1, &F_VERSEMENT::SA_No_Salarie)) {
        if (versement.VE_Voie == 0)
            return RefusSuppression::Paye;
    }

    LIRE_SAL(set, salarie.SA_No_Salarie, LireSal::Fiche);
    // One that nobody was given goes with him: he may have been typed twice.
    const Byte etat = set.file<F_RENSSAL>()->FP_Salaire_.EtaPaie;
    return reads.failed() || etat == EtatPaie::ACloturer || etat == EtatPaie::Cloture
               ? RefusSuppression::BulletinEdite
               : RefusSuppression::Aucun;
}

bool SupprimeSalarie(TBaseF& set, F_SAL salarie, HistoriquesDePaie historiques)
{
    const Sablier sablier;
    Transaction transaction(databaseOf(set.bases()));
    transaction.afterCommit([photo = DonneNomFichierPhoto(salarie)] { DeleteF(photo); });
    if (salarie.SA_No_Salarie != 0 && deleteWithAll(set, salarie, historiques) &&
        transaction.commit())
        return true;

    transaction.rollback();
    reportFailure(set.bases(), Echec::Suppression, "Salarié " + matriculeEtNom(salarie));
    return false;
}

} // namespace ravo
