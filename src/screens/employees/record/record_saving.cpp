// Saving an employee: checks and questions first, then one transaction for all that is his.
#include "screens/employees/record/record_saving.h"

#include "database/audit/audit_trail.h"
#include "database/transaction.h"
#include "datamodel/company/company.h"
#include "datamodel/employee/change_notices.h"
#include "datamodel/employee/payroll_state.h"
#include "datamodel/helpers/failure_reports.h"
#include "datamodel/helpers/identifiers.h"
#include "datamodel/lines/cumuls.h"
#include "datamodel/lines/payslip_lines.h"
#include "datamodel/records/F_CONTACT.h"
#include "payroll/calculation/model_application.h"
#include "payroll/employees/pay_state.h"
#include "payroll/employees/sub_files.h"
#include "runtime/interaction.h"
#include "runtime/text.h"
#include "runtime/texts.h"
#include "screens/employees/record/situation_screen.h"
#include "session/reservations.h"
#include "ui/windows/field_control.h"
#include "ui/windows/screen_window.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

constexpr int traitementEcritureSalarie = 2001;
constexpr int messageRecalculer = 134;
constexpr int messageBrutConges = 388;
constexpr int messageSuperieurEnBoucle = 469;
constexpr int messageSansEtablissement = 910;
constexpr int messageSansNom = 919;
constexpr int contactInterne = 0;

bool changesContacts(const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    return avant.FP_Identite_.Civilite != apres.FP_Identite_.Civilite ||
           avant.FP_Identite_.Nom != apres.FP_Identite_.Nom ||
           avant.FP_Identite_.Prenom != apres.FP_Identite_.Prenom ||
           avant.FP_Affectation_.EmploiOccupe != apres.FP_Affectation_.EmploiOccupe;
}

bool updateContacts(const File<F_CONTACT>& contacts, const F_RENSSAL& fiche)
{
    for (F_CONTACT& contact : records(contacts, 1)) {
        if (contact.CNT_TypeContact != contactInterne || contact.SA_Matricule != fiche.SA_Matricule)
            continue;
        contact.CNT_Civilite = fiche.FP_Identite_.Civilite;
        contact.CNT_Nom = fiche.FP_Identite_.Nom;
        contact.CNT_Prenom = fiche.FP_Identite_.Prenom;
        if (!written(SMODIFIER(contacts)))
            return false;
    }
    return true;
}

} // namespace

void FicheSalarie::declareEnregistrement()
{
    FIN_STD_DeclareCommande(Commande::Fermer, [this](ScreenCall& call) { return ferme(call); });
    beforeSaving([this](CommandCall& call) { return SAL_G_TestEnregistrement(call); });
    whileSaving([this] { return SAL_G_ApresEcriture(); });
    afterClosing([this](CommandCall& call) { SAL_G_FinCommande(call); });
    if (!creating())
        reserveForWriting([] { return ReserveTraitementListe(traitementEcritureSalarie); });
}

bool FicheSalarie::otherChanges()
{
    return personnel_ != lue_ || valeurs_.saisies() ||
           valeurs_.brutConges != valeursLues_.brutConges || annexesModifiees_ ||
           lignesModifiees_ || !photoChoisie_.isEmpty() ||
           std::ranges::any_of(extensions_, &ExtensionFiche::modified);
}

// The user is asked whether to save before the checks, which have questions of their own.
ScreenAnswer FicheSalarie::ferme(ScreenCall& call)
{
    if (!FIN_STD_FicheModifiable() || !modified())
        return FSS_G_FermeFiche(call);
    const int answer = MAIN_AfficheBoite(Boite::Enregistrer);
    if (answer == Reponse::Annuler)
        return ScreenAnswer::Stay;
    const QScopedValueRollback abandon(abandon_, answer != Reponse::Enregistrer);
    presetCloseAnswer(answer);
    return FSS_G_FermeFiche(call);
}

// --- Before the transaction

Check FicheSalarie::SAL_G_TestEnregistrement(CommandCall& call)
{
    if (abandon_)
        return Check::GoOn;
    if (!controleFiche())
        return call.stay();

    Class_CumulSalarie& cumuls = Get_PCumulSalarie(files());
    enregistrement_ = std::make_unique<Enregistrement>(
        Enregistrement{personnel_, *stockee_, Get_PBulletinSalarie(files()).save(), cumuls.save()});
    fixeEtatDePaie();
    if (personnel_.FP_Societe_.DateDepart == 0)
        personnel_.FP_AEDTransmise = 0;
    personnel_.FP_Etab_.LieuDifferent = personnel_.FP_Etab_.AL_ != TAdresseCourte();
    personnel_.FP_Secu_.Numero = trimmedRight(personnel_.FP_Secu_.Numero.text());
    if (creating())
        SAL_G_CompleteLibelleCompte(personnel_);
    if (!prepareBulletin())
        return call.stay();

    if (!creating()) {
        SuiviSituation& situation = enregistrement_->situation.emplace(
            *this, lue_, personnel_, valeursLues_.salaire, &cumuls, true);
        SaisitChangementSituation(situation);
    }
    return Check::GoOn;
}

// Says what is wrong, on the page and in the field where it can be put right.
bool FicheSalarie::refuse(int page, int message, ValueRef valeur)
{
    if (montrePage)
        montrePage(page);
    MAIN_AfficheMessage(Boite::Information, message);
    auto& fenetre = static_cast<TMyMDIChild&>(ecran());
    for (TEditChamps* champ : fenetre.fields()) {
        if (valeur && champ->donnee() && champ->donnee().bytes().data() == valeur.bytes().data())
            fenetre.moveFocusTo(*champ);
    }
    return false;
}

bool FicheSalarie::controleFiche()
{
    if (!exigeMatricule())
        return false;
    if (personnel_.FP_Identite_.Nom.isBlank())
        return refuse(PageSalarie::EtatCivil, messageSansNom, personnel_.FP_Identite_.Nom);
    if (personnel_.FP_Etab_.Code.isBlank())
        return refuse(PageSalarie::EntreeSortie, messageSansEtablissement,
                      personnel_.FP_Etab_.Code);
    if (superieurEnBoucle())
        return refuse(PageSalarie::Hierarchie, messageSuperieurEnBoucle,
                      personnel_.FP_MatriculeSuperieurHie);
    for (int compte = 0; compte < std::ssize(comptes_); ++compte) {
        comptes_[compte].DecomposeIBAN();
        if (!comptes_[compte].CleIBANCorrecte())
            return refuse(PageSalarie::Banque, MessageCleIBAN::PremierCompte + compte,
                          comptes_[compte].DonneZone(ZoneBancaire::IbanFormate));
    }
    PRG_X_ControleSIRET(personnel_.FP_InfosDADSU_.SiretLieuDeTrav, programText(u"SALSIR"));
    return true;
}

bool FicheSalarie::superieurEnBoucle()
{
    const File<F_SAL> superieur = collegues_.files().add<F_SAL>();
    return !personnel_.FP_MatriculeSuperieurHie.isBlank() &&
           found(ChercheSalarie(superieur, personnel_.FP_MatriculeSuperieurHie)) &&
           superieur->SA_MatriculeSuperieurHie == personnel_.SA_Matricule;
}

void FicheSalarie::fixeEtatDePaie()
{
    auto& paie = personnel_.FP_Salaire_;
    if (paie.EtaPaie == EtatPaie::Cloture)
        return;

    const Byte etat = etatDePaieAttendu(personnel_);
    if (etat == EtatPaie::Parti && creating())
        paie.EtaPaie = etat;
    const bool asks = etat == EtatPaie::ACalculer && paie.EtaPaie == EtatPaie::ACloturer &&
                      paie.BulletinModele == lue_.FP_Salaire_.BulletinModele &&
                      !personnel_.FP_Etab_.MiseEnSommeil;
    if (!asks || MAIN_AfficheMessage(Boite::Question, messageRecalculer) == Reponse::Oui)
        FixeEtatPaieSalarie(paie.EtaPaie, personnel_.FP_EtatPaieComplementaire, etat,
                            lue_.FP_EtatPaieComplementaire);
    rouvrePeriodeDePaie(lue_, personnel_);
    FixePeriodeDePaieSalarie(personnel_);

    if (valeurs_.brutConges != valeursLues_.brutConges && parametresPaie().PP_Mois_Ouvert &&
        premierTrimestreDesConges(*this)) {
        MAIN_AfficheMessage(Boite::Information, messageBrutConges);
        valeurs_.brutConges = valeursLues_.brutConges;
    }
}

// His lines and his cumuls, in memory.
bool FicheSalarie::prepareBulletin()
{
    const int modele = personnel_.FP_Salaire_.BulletinModele;
    const bool nouveauModele = creating() || modele != lue_.FP_Salaire_.BulletinModele;
    const bool nouveauBrut = valeurs_.brutConges != valeursLues_.brutConges;
    return (!nouveauModele || changeDeModele(files(), modele)) &&
           ecritValeursDuContrat(Get_PCumulSalarie(files()), personnel_.FP_Salaire_.Type,
                                 valeurs_) &&
           (!nouveauBrut || creating() || regulariseAvantBrutConges(*this)) &&
           (!nouveauBrut || corrigeBrutConges(*this, valeurs_.brutConges)) &&
           (!creating() || initialiseCumulsDuSalarie(files(), modele));
}

// --- In the transaction

void FicheSalarie::beforeWrite()
{
    CopieFichePersonnelVersSalarie(fiche, personnel_);
    if (creating())
        fiche.ZR_SA_FlagInfosGenerales &= ~marqueCodeReserve;
}

bool FicheSalarie::SAL_G_ApresEcriture()
{
    if (!creating() && changesContacts(lue_, personnel_) &&
        !updateContacts(files().add<F_CONTACT>(), personnel_))
        return false;
    return valideToutesLesAnnexes(*this, personnel_.SA_Matricule, true) &&
           std::ranges::all_of(extensions_, &ExtensionFiche::commit) && ecritHistoriques() &&
           ecritSalarie();
}

bool FicheSalarie::ecritHistoriques()
{
    if (enregistrement_->situation)
        return enregistrement_->situation->enregistre(personnel_);

    // A hire has no past: with this mark, only his entry is a reason to declare.
    const QScopedValueRollback<Byte> marque(fichier->ZR_SA_FlagInfosGenerales, marqueCodeReserve);
    const ChangementSituation embauche{lue_, personnel_, 0, &Get_PCumulSalarie(files())};
    return HST_DetermineCodesChangement(*this, embauche, false).has_value();
}

bool FicheSalarie::ecritSalarie()
{
    if (creating()) {
        const int numero = DonneCompteurNumeroSalarie(*fichier);
        if (numero == 0) {
            reportFailure(nullptr, Echec::NumerosEpuises, designation());
            return false;
        }
        fichier->SA_No_Salarie = personnel_.SA_No_Salarie = numero;
    }
    *stockee_ = personnel_;
    // The lines that come with his model, and the cumuls of a hire, are not the user's changes.
    SUIVI_FixeMasque(0, creating() ? SuiviFichePersonnel : SuiviFichePersonnel | SuiviCumuls);
    const ResultatEcriture saved = enregistreSalarie(files());
    SUIVI_FixeMasque(0, toutesClassesSuivi);
    if (!saved)
        return false;
    fiche = *fichier;
    return true;
}

// --- After it

void FicheSalarie::SAL_G_FinCommande(CommandCall& call)
{
    const std::unique_ptr<Enregistrement> tentative = std::move(enregistrement_);
    if (call.outcome != Outcome::Done) {
        if (tentative) {
            personnel_ = tentative->saisie;
            *stockee_ = tentative->stockee;
            Get_PBulletinSalarie(files()).restore(tentative->bulletin);
            Get_PCumulSalarie(files()).restore(tentative->cumuls);
        }
        if (call.outcome == Outcome::NotWritten && FIN_STD_FicheModifiable())
            annuleAnnexes();
        return;
    }

    lue_ = personnel_ = *stockee_;
    valeursLues_ = valeurs_ =
        litValeursDuContrat(Get_PCumulSalarie(files()), personnel_.FP_Salaire_.Type);
    annexesModifiees_ = lignesModifiees_ = false;
    for (const auto& extension : extensions_)
        extension->saved();
    if (!photoChoisie_.isEmpty())
        enregistrePhoto(std::exchange(photoChoisie_, {}), fiche);
    // He is saved whatever becomes of the notice.
    if (!SignaleModificationSalarieReseau(files().add<F_MAILRES>(), fiche,
                                          creating() ? ChangementSalarie::Creation
                                                     : ChangementSalarie::Modification))
        bip_erreur();
    if (creating() && call.result != ScreenAnswer::Close && montrePage)
        montrePage(PageSalarie::EtatCivil);
}

// What cannot be undone now keeps its marks, and is undone when he is next opened.
bool FicheSalarie::annuleAnnexes()
{
    annexesModifiees_ = false;
    if (personnel_.SA_Matricule.isBlank())
        return true;
    Transaction transaction;
    const bool undone = valideToutesLesAnnexes(*this, personnel_.SA_Matricule, false) &&
                        std::ranges::all_of(extensions_, &ExtensionFiche::rollback);
    return undone && transaction.commit();
}

} // namespace ravo
