#include "features/employees/histories/history_context.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/staff/provident.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/employees/deleted_codes.h"
#include "features/employees/provident/provident_screens.h"
#include "features/employees/record/employee_record.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int commandeQuitterSaisie = 151;
constexpr int familleFormulaire = 1;
constexpr Byte motifChangement = 1;

constexpr int messageDateOccupee = 192;
constexpr int messageDateObligatoire = 936;

bool refuse(int message)
{
    MAIN_AfficheMessage(Boite::Information, message);
    return false;
}

} // namespace

EcranHistorique::EcranHistorique(const F_SAL& salarie, int type, bool consultation,
                                 bool dansSaFenetre)
    : type_(type), consultation_(consultation), dansSaFenetre_(dansSaFenetre),
      historique_(files().add(HST_NumeroFichier(type)))
{
    readAt(salarie_, salarie.NoEnreg);
    loadSalarie();
    FSS_L_InitContexteListe({.fichier = historique_});

    bindValues();
    declareChampsCommuns();
    declareCodes();
    declareSalaire();
    declarePrevoyance();
    declareMotifs();
    declareCasesRattachement(*this, fiche_, [this] { return enSaisie_; });

    const auto after = [](bool done) {
        return done ? ScreenAnswer::RedisplayFirstField : ScreenAnswer::Stay;
    };
    FIN_STD_DeclareCommande(Commande::Valider, [=, this] { return after(save()); });
    FIN_STD_DeclareCommande(commandeQuitterSaisie, [=, this] { return after(quitteSaisie()); });
    FIN_STD_DeclareCommande(Commande::Fermer, [this] {
        return quitteSaisie() ? ScreenAnswer::Close : ScreenAnswer::Stay;
    });
    FIN_STD_DeclareCommande(Commande::Precedente, [this] { return passToNeighbour(false); });
    FIN_STD_DeclareCommande(Commande::Suivante, [this] { return passToNeighbour(true); });
    if (consultation)
        return;
    onListCommand(Commande::Creer, [this] { nouvelleLigne(); });
    onListCommand(Commande::Modifier, [this] {
        emptyFormulaire();
        saisie_ = readLigne(fiche_);
        commenceSaisie();
    });
    onListCommand(Commande::Supprimer, [this] {
        const DayNumber date = historique_.as<TeteHistorique>()->Date;
        FSS_S_OuvreFiche(*this, historique_,
                         {.designation = designation_ + " - " + FormateDate(date)});
    });
}

void EcranHistorique::init()
{
    // The fields look after themselves, and the list must stay usable.
    ecran().FixeEnConsultation(false);
    ContexteListe::init();
}

// --- The list

void EcranHistorique::loadSalarie()
{
    FileOwner apart;
    const File<F_RENSSAL> personnel = apart.files().add<F_RENSSAL>();
    LIRE_SAL(apart.files(), salarie_->SA_No_Salarie, LireSal::Fiche);
    actuelle_ = *personnel;
    designation_ = identiteSalarie(*salarie_);
    setSubtitle(designation_);
    // On his latest row.
    HST_ChercheALaDate(*this, type_, actuelle_, DateSansFin);
}

RowAnswer EcranHistorique::acceptLigne()
{
    if (historique_.as<TeteHistorique>()->SA_Matricule != salarie_->SA_Matricule)
        return RowAnswer::Stop;
    return acceptIf(
        type_ != TypeHistorique::Prevoyance ||
        !(historique_.as<F_HST_PREVOYANCE>()->ZR_ACP_InfosGenerales & marqueHistoriqueProvisoire));
}

bool EcranHistorique::prepareCle(Bord bord)
{
    HST_PrepareCle(*this, type_, salarie_->SA_Matricule,
                   bord == Bord::Fin ? DateSansFin : Jour31Decembre1979);
    return true;
}

FicheHistorique EcranHistorique::readLigne(F_RENSSAL& fiche)
{
    FicheHistorique ligne = readLigneHistorique(type_, historique_, fiche);
    ligne.debut = premierJourHistorique(type_, salarie_->SA_Matricule, ligne.debut);
    return ligne;
}

void EcranHistorique::loadLigne()
{
    ligne_ = readLigne(colonnes_);
}

void EcranHistorique::emptyFormulaire()
{
    saisie_ = {};
    fiche_ = {};
    fiche_.SA_Matricule = actuelle_.SA_Matricule;
    fiche_.FP_Societe_.DateDEmbauche = actuelle_.FP_Societe_.DateDEmbauche;
}

void EcranHistorique::ligneChoisie()
{
    if (!enSaisie_) {
        emptyFormulaire();
        avecFormulaire_ = nbLignes() > 0;
        if (avecFormulaire_)
            saisie_ = readLigne(fiche_);
        ReappliqueModes(*this, {familleFormulaire});
    }
    activateCommandes();
}

void EcranHistorique::activateCommandes()
{
    MENU_ActiveCommande(!enSaisie_, Commande::Creer);
    for (const int commande : {Commande::Modifier, Commande::Supprimer})
        MENU_ActiveCommande(!enSaisie_ && nbLignes() > 0, commande);
    for (const int commande : {Commande::Precedente, Commande::Suivante})
        MENU_ActiveCommande(!enSaisie_ && dansSaFenetre_, commande);
    for (const int commande : {Commande::Valider, commandeQuitterSaisie}) {
        MENU_RetireCommande(consultation_, commande);
        MENU_ActiveCommande(enSaisie_, commande);
    }
    activateCasesRattachement(enSaisie_);
}

// During an edit the list is not entered, so the first field is that of the form.
Answer EcranHistorique::FSS_L_ProcListe(FieldCall& call)
{
    if (enSaisie_)
        return yesIf(!call.entering());
    const Answer answer = ContexteListe::FSS_L_ProcListe(call);
    return enSaisie_ ? Answer::RedisplayFirstField : answer;
}

// --- Commands

void EcranHistorique::nouvelleLigne()
{
    emptyFormulaire();
    saisie_.date = dateNouvelHistorique(type_, actuelle_);
    saisie_.prevoyance.ACP_Motif = motifChangement;
    commenceSaisie();
}

void EcranHistorique::commenceSaisie()
{
    ficheAvant_ = fiche_;
    saisieAvant_ = saisie_;
    enSaisie_ = avecFormulaire_ = true;
    retires_.clear();
    activateCommandes();
}

bool EcranHistorique::modifiee() const
{
    return enSaisie_ && (fiche_ != ficheAvant_ || saisie_ != saisieAvant_);
}

bool EcranHistorique::check()
{
    if (saisie_.date == 0)
        return refuse(messageDateObligatoire);
    if (saisie_.date != saisieAvant_.date && !dateInOrder(saisie_.date, saisie_.debut))
        return false;
    if (type_ == TypeHistorique::Prevoyance && saisie_.prevoyance.ACP_Prevoyance.isBlank())
        return refuse(MessageStandard::ContratObligatoire);
    if (type_ != TypeHistorique::Changement)
        return type_ == TypeHistorique::Commentaire || acceptDate();
    if (saisie_.changement.ACH_CodeMotifDADSU.isBlank())
        return refuse(MessageStandard::MotifObligatoire);
    const bool nouvelleDate = saisie_.position == 0 || saisie_.date != saisieAvant_.date;
    return !(nouvelleDate && hasHistorique(type_, actuelle_.SA_Matricule, saisie_.date)) ||
           refuse(messageDateOccupee);
}

// One that the next change of the record would not get along with is asked about.
bool EcranHistorique::acceptDate() const
{
    if (saisie_.position != 0 && saisie_.date == saisieAvant_.date)
        return true;
    const auto asks = [](const QString& question) {
        return MAIN_AfficheBoite(Boite::Question, question) == Reponse::Oui;
    };
    const DayNumber cloture = actuelle_.FP_Salaire_.DateDeCloture;
    if (cloture != 0 && saisie_.date >= cloture &&
        !asks(programText(u"HSTTAR").arg(FormateDate(cloture))))
        return false;
    return !hasHistorique(type_, actuelle_.SA_Matricule, saisie_.date) ||
           asks(programText(u"HSTMEM").arg(FormateDate(saisie_.date)));
}

// False keeps the user in his edit.
bool EcranHistorique::save()
{
    if (modifiee()) {
        RecordNumber position = 0;
        const auto write = [&] {
            position = writeLigneHistorique(type_, saisie_, fiche_);
            return position != 0 ? Status::Done : Status::Refused;
        };
        if (!check() || !codesExist(fiche_, ficheAvant_, ecran()) ||
            !writeAtomically(historique_, write, {}, "FSSECR"))
            return false;
        readAt(historique_, position);
        FSS_L_GardePosition();
    }
    enSaisie_ = false;
    return true;
}

bool EcranHistorique::quitteSaisie()
{
    const int answer = modifiee() ? MAIN_AfficheBoite(Boite::Enregistrer) : Reponse::Abandonner;
    if (answer == Reponse::Enregistrer)
        return save();
    if (answer == Reponse::Abandonner)
        enSaisie_ = false;
    return !enSaisie_;
}

ScreenAnswer EcranHistorique::passToNeighbour(bool suivant)
{
    auto* fenetre = dynamic_cast<ContexteStandard*>(parent());
    if (!dansSaFenetre_ || !fenetre || enSaisie_)
        return ScreenAnswer::Stay;

    FileBookmark courant(salarie_);
    do {
        const auto ligne = fenetre->neighbour(salarie_, salarie_.recordNumber(), suivant);
        const bool moved = ligne ? readAt(salarie_, *ligne)
                                 : hasRecord((suivant ? SAVANCER : SRECULER)(salarie_, 1));
        if (!moved) {
            bip_erreur();
            return ScreenAnswer::Stay;
        }
    } while (isReservedCode(*salarie_) || !droitSurSalarie(*salarie_, consultation_) ||
             (type_ != TypeHistorique::Changement && !droitSurHistoriques(*salarie_)));
    if (TMDIChildDeBase* ouverte = fenetreOuverteSur(salarie_.recordNumber())) {
        ouverte->bringForward();
        return ScreenAnswer::Stay;
    }
    courant.dismiss();

    fenetre->followRecord(salarie_);
    loadSalarie();
    FSS_L_GardePosition();
    return ScreenAnswer::RedisplayFirstField;
}

} // namespace ravo
