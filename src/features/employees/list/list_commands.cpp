// What the employee list does with the selected employee: opens his record, deletes him, or hands
// him to another feature.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/change_notices.h"
#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/marks/shared_selection.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/payroll/training/participants.h"
#include "core/platform/switches.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/company_processings.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/employees/hierarchy/hierarchy_screen.h"
#include "features/employees/histories/history_screens.h"
#include "features/employees/list/list_messages.h"
#include "features/employees/list/list_screen.h"
#include "features/employees/record/employee_entry.h"
#include "features/employees/record/employee_record.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"

#include <QScopedValueRollback>

namespace ravo {

using namespace ActionSalarie;

// What an action of another feature asks of the user and of the employee.
struct ListeSalaries::Action {
    // The last two work on the ticked employees, or else the selected ones. Marques: only in a
    // list with marks.
    enum Exigence { Rien, Present, Actif, Marques, MarquesOuLigne };

    int numero;
    int droit = 0;
    bool consultable = false; // the right five numbers further on opens it read-only
    Exigence exigence = Rien;
};

namespace {

constexpr int versConsultation = 5;
constexpr int ecranSaisie = 226;
constexpr int ecranSaisieVariables = 169;
constexpr int ecranBulletinCalcule = 274;
constexpr int tableRefusSuppression = 1742;

// The histories also answer to these field commands, one for each kind.
constexpr int premierHistorique = 230;
constexpr int dernierHistorique = 255;

// For the maintainer who must remove an employee whatever his past.
bool modeAssistance()
{
    return isAdministrator() && ParametrePresent(u"/ASSISTANCE");
}

bool refuse(int message, const QString& parameter = {})
{
    MAIN_AfficheMessage(Boite::Information, message, parameter);
    return false;
}

bool bulletinSaisissable(const F_SAL& salarie)
{
    return estPresent(salarie) && salarie.SA_Etat_Paie != EtatPaie::Cloture &&
           !salarie.SA_MiseEnSommeil;
}

} // namespace

void ListeSalaries::offre(int commande, bool disponible, std::function<void()> action, Needs needs)
{
    std::erase(retirees_, commande);
    if (!disponible)
        return retirees_.push_back(commande);
    offertes_[commande] = action;
    onListCommand(commande, needs, std::move(action));
}

Answer ListeSalaries::FSS_L_ProcListe(FieldCall& call)
{
    if (call.validating() && call.command >= premierHistorique && call.command <= dernierHistorique)
        call.command =
            commandeDePage(PageSalarie::PremierHistorique + call.command - premierHistorique);
    if (call.validating() && std::ranges::count(modesDAffichage, call.command) != 0)
        call.command = commandeDuMode(call.command);
    // The buffer has just been read again.
    if (call.validating() && call.command != 0 && nbLignes() > 0 && !isConcerned(*salarie)) {
        refuse(MessageListe::PlusDansLaListe);
        return Answer::YesRedisplay;
    }
    return ContexteListe::FSS_L_ProcListe(call);
}

void ListeSalaries::SAL_L_OuvreSelonNature()
{
    if (ouverture_ == 0)
        return openFiche(ModeFiche::Modification);
    if (const auto offered = offertes_.find(ouverture_); offered != offertes_.end())
        return offered->second();
    bip_erreur();
}

// --- The record

void ListeSalaries::declareRecordCommands()
{
    onListCommand(Commande::Modifier, [this](const OptionsFiche& options) {
        const QScopedValueRollback seen(consultation_, options.consultation);
        SAL_L_OuvreSelonNature();
    });
    if (profil_.traitement == traitementSalaries) {
        onListCommand(Commande::Creer, [this] { openFiche(ModeFiche::Creation); });
        onListCommand(Commande::Dupliquer, [this] { openFiche(ModeFiche::Copy); });
        onListCommand(Commande::Supprimer, [this] { SAL_L_CommandeSupprimer(); });
    }
    for (int page = 0; page <= PageSalarie::ChangementsSituation; ++page) {
        const int commande = commandeDePage(page);
        // The numbers between the pages and the histories are other commands.
        const bool isPage = (page <= PageSalarie::ZonesLibres || page == PageSalarie::Competences ||
                             page >= PageSalarie::PremierHistorique);
        if (!isPage)
            continue;
        offre(commande, pagePresente(commande), [this, page, commande] {
            if (!PageAutorisee(commande))
                reportMissingRight();
            else if (page < PageSalarie::PremierHistorique || page > PageSalarie::Commentaires ||
                     exige(DroitSalarie::Historiques))
                openFiche(ModeFiche::Modification, commande);
        });
    }
    offre(CommandeListe::SommaireDesHistoriques, true, [this] {
        if (!canConsult())
            return reportMissingRight();
        if (exige(DroitSalarie::Historiques))
            HST_ChoisitTypeHistorique(*salarie, !autorise(DroitSalarie::Modifier));
    });
    offre(CommandeListe::Carriere, true, [this] { openCarriere(); });
    onListCommand(CommandeListe::FicheCompacte, Needs::Nothing,
                  [this] { ficheCompacte_ = !ficheCompacte_; });
    offre(CommandeListe::Hierarchie, true, [this] {
        if (!requireRight(DroitListe::Hierarchie))
            return;
        if (!canConsult())
            return reportMissingRight();
        OuvreHierarchieSalarie(*this, salarie.recordNumber());
        arbres_.perime();
    });
    offre(CommandeListe::Ventilation, true, [this] {
        constexpr int reservationVentilation = 2018;
        if (const Reservation held = ReserveFiche(*this, reservationVentilation))
            ANA_VentilationEntite(GenreVentilation::Salarie, salarie->SA_Matricule);
    });
    offre(CommandeListe::ValeursRubriques, genre() != GenreListe::ValeursRubriques, [this] {
        if (canReadPayslip() || exige(DroitBulletin::Consulter))
            SAL_L_OuvreListe(GenreListe::ValeursRubriques, 0, salarie->SA_Matricule);
    });
}

void ListeSalaries::openFiche(ModeFiche mode, int page)
{
    const bool creation = mode == ModeFiche::Creation;
    const bool consultation =
        consultation_ || (mode == ModeFiche::Modification && !autorise(DroitSalarie::Modifier));
    const OuvertureSalarie ouverture{.mode = mode,
                                     .record = creation ? 0 : salarie.recordNumber(),
                                     .commande = page,
                                     .consultation = consultation,
                                     .serie = creation && FSS_L_OptionSerie()};
    if (page != 0)
        OuvreSalarieMulti(ouverture);
    else if (ficheCompacte_)
        SAL_G_SaisitSalarie(ouverture, EcranFicheCompacte);
    else if (mode == ModeFiche::Modification && modeAffichage_ != EcranFicheClassique)
        openInMode(modeAffichage_);
    else
        openFicheSalarie(ouverture);
}

// A list whose Enter is not the record has no use for a mode, and opens the page at once.
void ListeSalaries::declareDisplayModes()
{
    const int fiche = genre() == GenreListe::Acomptes ? FicheDesAcomptes : EcranFicheClassique;
    for (const int mode : modesDAffichage) {
        const int ecran = SAL_G_EcranDePage(fiche, mode);
        if (profil_.ouverture == 0 && premierePageOfferte(ecran))
            onListCommand(commandeDuMode(mode), Needs::Nothing,
                          [this, ecran] { modeAffichage_ = ecran; });
        else
            offre(commandeDuMode(mode), premierePageOfferte(ecran).has_value(),
                  [this, ecran] { openInMode(ecran); });
    }
    for (int page = PageSalarie::EtatCivil; page <= PageSalarie::Temps; ++page) {
        const int commande = commandeDePage(page);
        if (profil_.ouverture == 0 && pagePresente(commande) && PageAutorisee(commande))
            onListCommand(commandeDOuverture(page), Needs::Nothing,
                          [this, page] { modeAffichage_ = PremierEcranDePage + page; });
        else
            retirees_.push_back(commandeDOuverture(page));
    }
}

void ListeSalaries::openInMode(int numero)
{
    if (numero >= PremierEcranDePage)
        return openFiche(ModeFiche::Modification, commandeDePage(numero - PremierEcranDePage));
    const std::optional<int> page = premierePageOfferte(numero);
    if (!page)
        return reportMissingRight();
    if (!ParametrePresent(u"/OLDFP") && genre() != GenreListe::Acomptes)
        return openFiche(ModeFiche::Modification, commandeDePage(*page));
    SAL_G_IncrusteEcran(ecran(),
                        {.record = salarie.recordNumber(),
                         .consultation = consultation_ || !autorise(DroitSalarie::Modifier)},
                        numero);
}

void ListeSalaries::openCarriere()
{
    constexpr int droitCarriere = 40800;
    if (!exige(droitCarriere))
        return;
    if (const RecordLock lock(salarie); lock)
        HST_GereCarriere(*salarie);
    else
        refuse(MessageStandard::SalarieVerrouille, parQuelAutrePoste());
}

void ListeSalaries::SAL_L_CommandeSupprimer()
{
    const auto refus = [this] {
        return modeAssistance() ? RefusSuppression::Aucun : refusDeSuppression(files(), salarie);
    };
    const QString designation = identiteSalarie(salarie);
    // Said before asking to confirm, and tested again under the lock.
    if (const RefusSuppression motif = refus(); motif != RefusSuppression::Aucun) {
        MAIN_AfficheMessage(Boite::Information, MessageStandard::FicheUtilisee,
                            designation + " : " +
                                LibelleCodeTable(tableRefusSuppression, int(motif)));
        return;
    }
    const HistoriquesDePaie historiques =
        modeAssistance() ? HistoriquesDePaie::Supprimes : HistoriquesDePaie::Conserves;
    const RecordNumber position = salarie.recordNumber();
    const auto supprime = [&] {
        return quitteSesSessions(salarie->SA_Matricule, [&] {
            return SignaleModificationSalarieReseau(files().add<F_MAILRES>(), salarie,
                                                    ChangementSalarie::Suppression) &&
                   SupprimeSalarie(files(), salarie, historiques);
        });
    };
    FSS_S_OuvreFiche(*this, salarie,
                     {.test = [&] { return refus() == RefusSuppression::Aucun; },
                      .after = supprime,
                      .end = [&] { marques.remove(position); },
                      .designation = designation});
    arbres_.perime();
}

// --- The actions of the other features

void ListeSalaries::declareActions()
{
    static const Action actions[] = {
        {HistoriqueBulletins, 17102, true},
        {HistoriqueCumuls, 17202, true},
        {AssistantDePaie, 11760, false, Action::Actif},
        {ImprimerFiche, 11704},
        {ImprimerBulletins},
        {ImprimerBulletin, 13104, false, Action::Present},
        {ImprimerProvisoires, 11759},
        {ImprimerCumuls},
        {ImprimerAcomptes},
        {Duplicatas, 17203},
        {DocumentsAdministratifs, DroitSalarie::Modifier, true},
        {DeclarationEmbauche, 11758},
        {Prudhommes, 11756},
        {SoldeDeToutCompte, 11755},
        {CertificatDeTravail, 11754},
        {AttestationMaladie, 11753},
        {AttestationChomage, 11752},
        {AttestationAccident, 11761},
        {DocumentsDePeriode, 11762},
        {TransmettreAttestation, 11752, false, Action::MarquesOuLigne},
        {TransmettreArrets, 11753, false, Action::MarquesOuLigne},
        {DeclarationAnnuelle},
        {PasseportFormation},
        {Publipostage},
        {OuvrirDeclaratif},
        {SuivreDeclarations},
        {Courriers, 11704},
        {RegistreDuPersonnel, 11704},
        {AssistantDeDepart, 11763, false, Action::Actif},
        {VerifierCumuls},
        {RubriquesDuSalarie, DroitBulletin::Modifier, false, Action::Actif},
        {Prets, 1202, true},
        {TousLesPrets, 1299},
        {ImprimerPrets, 1204},
        {MemePret, 1201, false, Action::Marques},
        {Indicateurs, 21702, true},
        {HistoriqueIndicateurs, 22102, true},
        {Temps, 22302, true},
        {FeuilleDAbsences, 37202, true},
        {GrilleHeures, 22311},
        {GrillePlanning, 22310},
        {PlanningAnnuel, 11757},
        {CalendrierSalarie, 22302, true},
        {HeuresDesMarques, 22311, false, Action::Marques},
        {PlanningDesMarques, 22310, false, Action::Marques},
        {ModeleDesMarques, 11757, false, Action::Marques},
        {EvenementDesMarques, 22302, false, Action::Marques},
        {Entretiens, 40002, true},
        {Alertes, 50600},
        {DefinitionsAlertes, 1000},
        {SaisirAlerte, 1001},
    };
    for (const Action& action : actions) {
        const bool available = isEmployeeActionOffered(action.numero) &&
                               (action.exigence != Action::Marques || profil_.marquage) &&
                               (action.numero != MemePret || genre() == GenreListe::Prets) &&
                               (action.numero != VerifierCumuls ||
                                (isAdministrator() && genre() == GenreListe::HistoriqueBulletins));
        const bool onMarks =
            action.exigence == Action::Marques || action.exigence == Action::MarquesOuLigne;
        const Needs needs = onMarks                               ? Needs::Marks
                            : action.numero == RubriquesDuSalarie ? Needs::Rows
                                                                  : Needs::Row;
        offre(
            action.numero, available, [this, &action] { start(action); }, needs);
        if (available && action.numero == profil_.impression)
            onListCommand(Commande::Imprimer, [this, &action] { start(action); });
    }
    offre(SaisirBulletin, findEmployeeAction(SaisirBulletin) && parametresPaie().PP_Mois_Ouvert,
          [this] { SAL_L_SaisitBulletin(); });
    if (findEmployeeAction(Importer) && genre() == GenreListe::Fiches) {
        onListCommand(Importer, [this] {
            appelle(Importer, Importer, 0, false);
            arbres_.perime();
        });
    }
}

void ListeSalaries::declareTimeViews()
{
    for (const auto& [commande, action] : vuesDuTemps) {
        const bool sheet = action == Temps;
        if (findEmployeeAction(action) &&
            (genre() == GenreListe::Temps || (genre() == GenreListe::GrilleHeures && !sheet)))
            onListCommand(commande, Needs::Nothing,
                          [this, action = action] { ouverture_ = action; });
        else
            retirees_.push_back(commande);
    }
}

void ListeSalaries::start(const Action& action)
{
    const bool consultation = action.consultable && !autorise(action.droit);
    if (!exige(consultation ? action.droit + versConsultation : action.droit))
        return;
    const bool onEmployee = action.exigence == Action::Present || action.exigence == Action::Actif;
    if (onEmployee && !estPresent(salarie))
        refuse(MessageStandard::SalarieAbsent);
    else if (action.exigence == Action::Actif && salarie->SA_MiseEnSommeil)
        refuse(MessageStandard::SalarieEnSommeil);
    else if (action.exigence < Action::Marques)
        appelle(action.numero, action.numero, action.droit, consultation);
    else if (EnsembleMarques choisis = employesChoisis(); choisis.isEmpty())
        bip_erreur();
    else if (confirmeLesMarques())
        appelle(action.numero, action.numero, action.droit, consultation,
                marques.isEmpty() ? &choisis : &marques); // which it may untick
}

void ListeSalaries::appelle(int action, int commande, int droit, bool consultation,
                            EnsembleMarques* choisis)
{
    const int fonction = consultation ? droit + versConsultation : droit;
    const bool saisie = droit == DroitBulletin::Modifier;
    const auto accepte = [niveaux = NiveauxVisibles(fonction), saisie](const F_SAL& voisin) {
        return !isReservedCode(voisin) && (!saisie || bulletinSaisissable(voisin)) &&
               niveaux.contient(voisin.SA_Confidentialite);
    };
    // It takes the selected rows all at once.
    std::vector<RecordNumber> autres;
    const EnsembleMarques* selected =
        action == RubriquesDuSalarie ? GBITMAP_SelectionCourante(*this) : nullptr;
    if (selected) {
        autres.assign(selected->positions().begin(), selected->positions().end());
        std::erase(autres, salarie.recordNumber());
        GBITMAP_VideSelection(*this);
    }
    (*findEmployeeAction(action))({.salarie = salarie,
                                   .commande = commande,
                                   .genre = genre(),
                                   .consultation = consultation || consultation_,
                                   .readOnly = consultation_,
                                   .accepte = accepte,
                                   .marques = choisis            ? choisis
                                              : profil_.marquage ? &marques
                                                                 : nullptr,
                                   .autres = std::move(autres)});
}

void ListeSalaries::SAL_L_SaisitBulletin()
{
    const bool consultation = !autorise(DroitBulletin::Modifier);
    if (consultation && !exige(DroitBulletin::Consulter))
        return;
    if (!estPresent(salarie) || salarie->SA_Etat_Paie == EtatPaie::Cloture) {
        refuse(estPresent(salarie) ? MessageListe::DejaCloture : MessageStandard::SalarieAbsent);
        return;
    }
    if (salarie->SA_MiseEnSommeil && !consultation && !reveille())
        return;

    if (acceptEtat(FiltreEtat::Calcules, salarie) || salarie->SA_MiseEnSommeil)
        return appelle(SaisirBulletin, ecranBulletinCalcule, DroitBulletin::Modifier, consultation);
    if (findEmployeeAction(AssistantDuBulletin) && !consultation) {
        const RecordLock lock(salarie);
        if (!lock) {
            refuse(MessageStandard::SalarieVerrouille, parQuelAutrePoste());
            return;
        }
        const RecordNumber position = salarie.recordNumber();
        appelle(AssistantDuBulletin, AssistantDuBulletin, DroitBulletin::Modifier, false);
        readRecord(salarie, position);
    }
    appelle(SaisirBulletin, parametresPaie().PP_VarPaie_.Mode ? ecranSaisieVariables : ecranSaisie,
            DroitBulletin::Modifier, consultation);
}

bool ListeSalaries::reveille()
{
    if (MAIN_AfficheMessage(Boite::Question, MessageListe::Reveiller) != Reponse::Oui)
        return false;
    const RecordLock lock(salarie);
    FileOwner owner;
    const auto dormant = owner.files().add<F_SAL>();
    SaisieSalarie saisie(owner);
    if (!lock || !found(readRecord(dormant, salarie.recordNumber())) || !saisie.load())
        return refuse(MessageStandard::SalarieVerrouille, parQuelAutrePoste());
    // His histories keep the days on which he slept.
    saisie.fiche.FP_Etab_.MiseEnSommeil = 0;
    if (const std::optional<RefusSalarie> refus = saisie.prepare())
        return refuse(refus->motif);
    if (!saisie.write(salarie.recordNumber()))
        return refuse(MessageStandard::EcritureRefusee);
    return found(readRecord(salarie, salarie.recordNumber()));
}

} // namespace ravo
