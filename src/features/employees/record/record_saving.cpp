// Saving an employee: the questions that go with the steps of SaisieSalarie.
#include "core/database/transaction.h"
#include "core/datamodel/employee/change_notices.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/payroll/employees/known_people.h"
#include "core/payroll/employees/missing_values.h"
#include "core/payroll/remarks/past_elsewhere.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/employees/deleted_codes.h"
#include "features/employees/record/employee_record.h"
#include "features/employees/record/situation_screen.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/missed_sessions.h"
#include "toolkit/windows/field_control.h"
#include "toolkit/windows/screen_window.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

constexpr int traitementEcritureSalarie = 2001;
constexpr int messageRecalculer = 134;
constexpr int messageBrutConges = 388;
constexpr int messageSituationInchangee = 5205;
constexpr int droitChangementDeSituation = 51900;

int pageOf(RefusSalarie::Motif motif)
{
    switch (motif) {
    case RefusSalarie::SansEtablissement:
    case RefusSalarie::EtablissementInconnu:
    case RefusSalarie::BulletinAClore:
    case RefusSalarie::BulletinEdite:
    case RefusSalarie::RetourAvantSolde:
    case RefusSalarie::CongesDuDepart:
    case RefusSalarie::ContratRemplace:
    case RefusSalarie::ContratSansDepart:
    case RefusSalarie::ContratsReunis:
    case RefusSalarie::LieuSansAdresse:
        return PageSalarie::EntreeSortie;
    case RefusSalarie::CodePostalIncomplet:
        return PageSalarie::Coordonnees;
    case RefusSalarie::SuperieurEnBoucle:
        return PageSalarie::Hierarchie;
    case RefusSalarie::ClePremierIBAN:
    case RefusSalarie::CleSecondIBAN:
        return PageSalarie::Banque;
    case RefusSalarie::ValeurNegative:
    case RefusSalarie::TauxImpotTropGrand:
    case RefusSalarie::BulletinPlein:
    case RefusSalarie::CumulsRefuses:
        return PageSalarie::Salaire;
    default:
        return PageSalarie::EtatCivil;
    }
}

} // namespace

void FicheSalarie::declareEnregistrement()
{
    FIN_STD_DeclareCommande(Commande::Fermer, [this](ScreenCall& call) { return close(call); });
    FIN_STD_DeclareCommande(Commande::Valider, [this](ScreenCall& call) { return valide(call); });
    FIN_STD_DeclareCommande(CommandeFiche::ChangementDeSituation,
                            [this](ScreenCall& call) { return changeDeSituation(call); });
    beforeSaving([this](CommandCall& call) { return SAL_G_TestEnregistrement(call); });
    whileSaving([this] { return SAL_G_ApresEcriture(); });
    afterClosing([this](CommandCall& call) { SAL_G_FinCommande(call); });
    editBeside(saisie_);
    if (!creating())
        reserveForWriting([] { return ReserveTraitementListe(traitementEcritureSalarie); });
}

bool FicheSalarie::otherChanges()
{
    return saisie_.modifiee() || annexesModifiees_ || lignesModifiees_ ||
           !photoChoisie_.isEmpty() || std::ranges::any_of(extensions_, &ExtensionFiche::modified);
}

// The user is asked whether to save before the checks, which have questions of their own.
ScreenAnswer FicheSalarie::close(ScreenCall& call)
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

// A hire whose record lacks something is saved, and stays open to be completed.
ScreenAnswer FicheSalarie::valide(ScreenCall& call)
{
    const auto isHired = [this] { return !creating() && lue_.FP_Societe_.DateDEmbauche != 0; };
    const bool wasHired = isHired();
    const ScreenAnswer answer = FSS_G_ValideFiche(call);
    if (!wasHired && isHired() && answer != ScreenAnswer::Close)
        reloadRecord();
    return answer;
}

// A save that always shows the whole screen of the histories.
ScreenAnswer FicheSalarie::changeDeSituation(ScreenCall& call)
{
    if (!requireRight(droitChangementDeSituation) || creating() || !FIN_STD_FicheModifiable())
        return ScreenAnswer::Stay;
    if (HST_DetecteChangements(lue_, personnel_, true).none() && !valeurs_.saisies()) {
        MAIN_AfficheMessage(Boite::Information, messageSituationInchangee);
        return ScreenAnswer::Stay;
    }
    const QScopedValueRollback demandee(situationDemandee_, true);
    ScreenCall valider{Commande::Valider, call.famille};
    return FSS_G_ValideFiche(valider);
}

// --- Before the transaction

Check FicheSalarie::SAL_G_TestEnregistrement(CommandCall& call)
{
    if (abandon_)
        return Check::GoOn;
    std::vector<RefusSalarie> refus = saisie_.check(position());
    std::erase_if(refus, &RefusSalarie::isOverruled);
    if (!refus.empty()) {
        refuse(refus.front());
        return call.stay();
    }
    const auto corrige = [&](std::size_t rang, int zone) {
        if (montrePage)
            montrePage(PageSalarie::Banque);
        moveTo(comptes_[rang].DonneZone(zone));
        return call.stay();
    };
    for (std::size_t rang = 0; rang < comptes_.size(); ++rang) {
        if (!comptes_[rang].ControleCleRIB())
            return corrige(rang, ZoneBancaire::CleRib);
        if (!ControleBicConserve(personnel_.FP_Banque_.Sal_[rang],
                                 personnel_.FP_Banque._CFONB_[rang], lue_.FP_Banque_.Sal_[rang],
                                 lue_.FP_Banque._CFONB_[rang]))
            return corrige(rang, ZoneBancaire::Bic);
    }
    if (!codesExist(personnel_, lue_, ecran()))
        return call.stay();
    if (QString cle = personnel_.FP_Secu_.Cle;
        saisie_.cleSecuPerimee() && proposeCleSecu(personnel_.FP_Secu_.Numero, cle))
        personnel_.FP_Secu_.Cle = cle;
    if (personnel_.FP_Etab_.LieuDifferent) // else it is that of his establishment
        PRG_X_ControleSIRET(personnel_.FP_InfosDADSU_.SiretLieuDeTrav, programText(u"SALSIR"));
    const bool recalcule =
        !saisie_.recalculFacultatif() ||
        (!saisie_.changeSeulementDeCompte() &&
         MAIN_AfficheMessage(Boite::Question, messageRecalculer) == Reponse::Oui);
    if (saisie_.brutCongesFige())
        MAIN_AfficheMessage(Boite::Information, messageBrutConges);

    if (const std::optional<RefusSalarie> refusal = saisie_.prepare(recalcule)) {
        refuse(*refusal);
        return call.stay();
    }
    if (const QStringList remises = saisie_.rubriquesRemises();
        !remises.isEmpty() &&
        MAIN_AfficheBoite(Boite::Question, programText(u"SAI105").arg(remises.join(", "))) !=
            Reponse::Oui)
        saisie_.laisseRetirees();
    if (SuiviSituation* situation = saisie_.situation();
        situation && !SaisitChangementSituation(*situation, situationDemandee_)) {
        // He goes back to the record. Nothing was missing from it, so nothing more is said.
        saisie_.cancel();
        return call.goBack();
    }
    return Check::GoOn;
}

// Says what is wrong, on the page and in the field where it can be put right.
void FicheSalarie::refuse(const RefusSalarie& refus)
{
    const int page = pageOf(refus.motif);
    if (montrePage && refus.motif != RefusSalarie::SansMatricule)
        montrePage(page);
    MAIN_AfficheMessage(Boite::Information, refus.motif);

    moveTo(page == PageSalarie::Banque ? comptes_.at(refus.motif - RefusSalarie::ClePremierIBAN)
                                             .DonneZone(ZoneBancaire::IbanFormate)
                                       : refus.champ);
}

void FicheSalarie::moveTo(const ValueRef& valeur)
{
    static_cast<TMyMDIChild&>(ecran()).moveFocusTo(valeur);
}

// --- In the transaction

void FicheSalarie::beforeWrite()
{
    CopieFichePersonnelVersSalarie(fiche, personnel_);
}

bool FicheSalarie::SAL_G_ApresEcriture()
{
    if (!std::ranges::all_of(extensions_, &ExtensionFiche::commit) || !saisie_.write(position()))
        return false;
    fiche = *fichier;
    return true;
}

// --- After it

QStringList FicheSalarie::manquesDeLEmbauche() const
{
    if (!saisie_.estUneEmbauche())
        return {};
    QStringList remarks;
    if (personnel_.FP_Affectation_.EmploiOccupe.isBlank())
        remarks << programText(u"SAIEMP");
    if (const QStringList missing = manqueALaFiche(personnel_); !missing.isEmpty())
        remarks << programText(u"SAIMQE").arg(missing.join(" ; "));
    return remarks;
}

void FicheSalarie::SAL_G_FinCommande(CommandCall& call)
{
    if (call.outcome != Outcome::Done) {
        saisie_.cancel();
        if (call.outcome == Outcome::NotWritten && FIN_STD_FicheModifiable())
            cancelAnnexes();
        return;
    }

    const bool leaves = personnel_.FP_Societe_.DateDepart != lue_.FP_Societe_.DateDepart;
    const QStringList missing = manquesDeLEmbauche();
    QStringList remarks = contradictionsDuNIR(lue_, personnel_) + missing;
    if (saisie_.estUneEmbauche())
        remarks << passeADonner(personnel_, valeurs_.brutConges);
    if (saisie_.creation())
        remarks << PersonnesConnues().remarque(personnel_);
    remarks << PersonnesConnues().remarqueCompte(personnel_, lue_);
    saisie_.finish();
    remarks << saisie_.remarque().split('\n');
    remarks.removeAll(QString());
    std::ranges::transform(remarks, remarks.begin(), enPhrase);
    if (const QString remark = remarks.join('\n'); !remark.isEmpty())
        MAIN_AfficheBoite(Boite::Information, remark);
    if (leaves)
        proposeDeRetirerDesSessions({personnel_.SA_Matricule});
    annexesModifiees_ = lignesModifiees_ = false;
    for (const auto& extension : extensions_)
        extension->saved();
    if (!photoChoisie_.isEmpty())
        savePhoto(std::exchange(photoChoisie_, {}), fiche);
    // He is saved whatever becomes of the notice.
    if (!SignaleModificationSalarieReseau(files().add<F_MAILRES>(), fiche,
                                          creating() ? ChangementSalarie::Creation
                                                     : ChangementSalarie::Modification))
        bip_erreur();
    if (!missing.isEmpty() && call.command == Commande::Valider)
        call.result = ScreenAnswer::RedisplayFirstField;
    if (creating() && call.result != ScreenAnswer::Close && montrePage)
        montrePage(PageSalarie::EtatCivil);
}

// What cannot be undone now keeps its marks, and is undone when he is next opened.
bool FicheSalarie::cancelAnnexes()
{
    annexesModifiees_ = false;
    if (personnel_.SA_Matricule.isBlank())
        return true;
    Transaction transaction;
    const bool undone = validateAllAnnexes(*this, personnel_.SA_Matricule, false) &&
                        std::ranges::all_of(extensions_, &ExtensionFiche::rollback);
    return undone && transaction.commit();
}

} // namespace ravo
