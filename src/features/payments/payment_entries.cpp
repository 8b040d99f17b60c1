#include "features/payments/payment_entries.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/loans/advances.h"
#include "core/platform/paths.h"
#include "core/printing/output/printers.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/payments/accounting/entry_report.h"

#include <QDir>

namespace ravo {
namespace {

enum Message { EcrituresEcrites = 389, SansTresorerie = 5622, SansCollectif = 5624 };
const QString fichierDuPont = "TRANSFERT/PONTCPT.PNM";

} // namespace

void TObjetLB::EnregistreGestionnaires()
{
    TObjetPaiements::EnregistreGestionnaires();
    bind("journal", journal_);
    bind("dateEcriture", ligne_.date);
    bind("compte", ligne_.compte);
    bind("marque", ligne_.marque);
    bind("auxiliaire", ligne_.auxiliaire);
    bind("reference", reference_);
    bind("libelle", ligne_.libelle);
    bind("sens", ligne_.sens);
    bind("montant", ligne_.montant);
    bind("axe", axe_);
}

Lancement TObjetLB::LanceImpression()
{
    if (TObjetPaiements::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    QDir().mkpath(productPath("TRANSFERT"));
    output = {.code = destination_code::Export, .fileName = fichierDuPont, .nameGiven = true};
    return Lancement::Continue;
}

void TObjetLB::add(const Ligne& ligne)
{
    addRang(2, [this, ligne] { ligne_ = ligne; });
}

// An advance goes to the account from which the entries of the payslips take it back.
QString TObjetLB::compteDesAcomptes()
{
    const auto rubriques = files().add<F_RUB>();
    findRubriqueDesAcomptes(rubriques);
    const QString code = QString::number(rubriques->RU_Rubrique);
    for (const PieceEcriture& modele : lisModeles(files())) {
        for (const LigneEcriture& ligne : modele.lignes) {
            for (const F_MOD& element : ligne.elements()) {
                if (!isConstante(element) && element.MO_CodeElement.text() == code)
                    return ligne.ecriture.EG_CompteGeneral;
            }
        }
    }
    return parametresPaie().PP_CollectifSalarie;
}

// Paid from the treasury account of the first journal that has one.
bool TObjetLB::composePaiements()
{
    if (parametresPaie().PP_CollectifSalarie.isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, SansCollectif);
        return false;
    }
    if (!confirmeLesMois(liste_->paiements))
        return false;
    QString treasury;
    for (const F_JNL& journal : records(files().add<F_JNL>(), 1)) {
        if (treasury.isEmpty() && !journal.ZR_JL_CptTresorerie.isEmpty()) {
            treasury = journal.ZR_JL_CptTresorerie;
            journal_ = journal.JL_Code;
        }
    }
    if (treasury.isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, SansTresorerie);
        return false;
    }
    liste_->gardeLesVirements(FormatVirement::Sepa);
    if (liste_->paiements.empty())
        return !nomme(RemarquePaiement::SansCompte);
    if (!confirmeLeRemplacement(fichierDuPont) || !reserve(liste_->paiements))
        return false;
    for (const auto& [jour, paiements] : parJour(liste_->paiements)) {
        debite(paiements, dateSurSix(jour));
        credite(paiements, dateSurSix(jour), treasury);
    }
    return true;
}

// As the bank's statement has them, unless another one is typed for all.
DayNumber TObjetLB::jourDe(const Paiement& paiement) const
{
    if (datePaiement != 0)
        return datePaiement;
    return paiement.sortiLe != 0 ? paiement.sortiLe : DonneDateDuJour();
}

QString TObjetLB::libelle() const
{
    return programText(isAcompte() ? u"PAIACO" : u"PAISAL");
}

void TObjetLB::debite(std::span<const Paiement> paiements, const QString& date)
{
    const QString collectif = parametresPaie().PP_CollectifSalarie;
    const QString compte = isAcompte() ? compteDesAcomptes() : collectif;
    for (const Paiement& paiement : paiements) {
        LIRE_SAL(files(), paiement.salarie.SA_No_Salarie, LireSal::Fiche);
        const QString auxiliaire =
            compte == collectif ? fiche->FP_Salaire_.CompteAuxiliaire.text() : QString();
        add({.date = date,
             .compte = compteTransfere(compte, auxiliaire),
             .marque = auxiliaire.isEmpty() ? "" : "X",
             .auxiliaire = auxiliaire,
             .libelle = libelle() + ' ' + paiement.salarie.SA_Nom.text(),
             .sens = "D",
             .montant = paiement.montant});
    }
}

void TObjetLB::credite(std::span<const Paiement> paiements, const QString& date,
                       const QString& treasury)
{
    for (const std::span<const Paiement> deUnCompte : parEmetteur(paiements)) {
        const F_RIB compte = readCompte(*this, deUnCompte.front().emetteur).value_or(F_RIB());
        const QString name =
            compte.RI_LibelleCompte.isBlank() ? compte.RI_NomBanque : compte.RI_LibelleCompte;
        add({.date = date,
             .compte = treasury,
             .libelle = (libelle() + ' ' + name).trimmed(),
             .sens = "C",
             .montant = totalDe(deUnCompte)});
    }
}

void TObjetLB::TesteSelection(ScreenAnswer& reponse)
{
    if (resultat == ResultatEdition::Faite && liste_) {
        noteDe(liste_->paiements)();
        sorties_.release();
        MAIN_AfficheMessage(Boite::Information, EcrituresEcrites, productPath(fichierDuPont));
    }
    nomme(RemarquePaiement::SansCompte);
    TObjetPaiements::TesteSelection(reponse);
}

} // namespace ravo
