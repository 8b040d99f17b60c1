#include "toolkit/screens/lists/list_context.h"

#include "core/database/engine_errors.h"
#include "core/database/notifications.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/marks/shared_selection.h"
#include "core/forms/user_settings.h"
#include "core/platform/switches.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_import.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/screen_window.h"

#include <QAction>
#include <QTimer>

namespace ravo {

using namespace Commande;

namespace {

constexpr int procMenu = 200;
constexpr std::uint8_t suiviListe = 4;

std::function<void()> listPoll = pollEngineChanges;

bool addsRecord(int commande)
{
    return commande == Creer || commande == Importer || commande == Dupliquer;
}

// In a chooser, Return is no longer the key that the menus give for this command.
void forgetKey(QAction& action)
{
    action.setText(action.text().section('\t', 0, 0));
    action.setToolTip(action.iconText());
}

bool holdsStoredRecord(const RecordFile& file)
{
    const FileBookmark bookmark(file);
    const std::vector<std::uint8_t> held(file.buffer().begin(), file.buffer().end());
    return readAt(file, file.recordNumber()) && std::ranges::equal(held, file.buffer());
}

// Otherwise the user has been told why.
bool hasRoom(const RecordFile& file)
{
    const FileCounts counts = SFINFO(file);
    if (counts.freePlaces == 0 && !counts.failed)
        MAIN_AfficheMessage(Boite::Information, MessageStandard::FichierPlein);
    return counts.freePlaces != 0;
}

RecordNumber lastNumber(const RecordFile& file)
{
    const FileBookmark bookmark(file);
    return hasRecord(SDERNIERE(file, 0)) ? file.recordNumber() : 0;
}

} // namespace

void setListPoll(std::function<void()> poll)
{
    listPoll = std::move(poll);
}

ContexteListe::ContexteListe() : liste_(std::make_shared<DescripteurListe>()) {}

ContexteListe::~ContexteListe() = default;

void ContexteListe::FSS_L_InitContexteListe(ParametresListe parametres)
{
    parametres_ = std::move(parametres);
    liste_->numero = parametres_.numero;
    liste_->procLigne = [this](RowRequest requete) { return FSS_L_TraiteRequete(requete); };
    handlers().addList(liste_->numero, liste_);
    // Back on the last row that was ticked: to choose it again changes nothing.
    if (parametres_.marques && parametres_.choixCoche && !parametres_.marques->isEmpty())
        readAt(parametres_.fichier, parametres_.marques->positions().back());
    changeSource(parametres_.fichier, parametres_.index);

    OFIC_FixeModeAccesFichiers(*this, LoadMode::Complete);
    OFIC_FixeSuiviFichiers(*this, suiviListe);
    if (parametres_.requete != 0)
        OFIC_ChargeParRequete(*this, fichierListe(), parametres_.requete, 0);

    onField(champCommandes, [this](FieldCall& call) { return FSS_L_ProcListe(call); });
    onField(procMenu, [this](FieldCall& call) {
        if (call.displaying() && lockState() == LockState::Free)
            composeMenu();
        return Answer::Yes;
    });
    attachField(FieldKind::None, procMenu);

    // Until the user ticks or unticks here, the choice is what is selected.
    const auto cochees = [this] {
        return parametres_.marques ? parametres_.marques->positions()
                                   : std::deque<PositionMarque>();
    };
    FIN_STD_DeclareCommande(Choisir, [this, cochees, avant = cochees()] {
        const ScreenAnswer answer = choose();
        if (answer == ScreenAnswer::Close && parametres_.choixCoche && !parametres_.inverse &&
            cochees() == avant)
            markSelection(true);
        return answer;
    });
    FIN_STD_DeclareCommande(Serie, [this] {
        serie_ = !serie_;
        MENU_CocheCommande(serie_, Serie);
        return ScreenAnswer::Stay;
    });
    declareMarques();
    declareImport();
}

ImportDesListes& importDesListes()
{
    static ImportDesListes import;
    return import;
}

void ContexteListe::declareImport()
{
    const int number = fichierListe() ? fichierListe().table().number() : 0;
    const ImportDesListes& import = importDesListes();
    if (number != 0 && modeListe() == ModeListe::Gestion && import.remplit &&
        import.remplit(number))
        onListCommand(Importer, [this] { importDesListes().ouvre(fichierListe()); });
}

void ContexteListe::changeSource(RecordFile fichier, int index)
{
    if (!fichier)
        throw Error("Le fichier de la liste n'est pas ouvert.");
    liste_->fichier = fichier;
    liste_->ligneCourante = index;
    if (fichier.database())
        SFIXENUMERONOTIF(fichier, fichier.table().number());

    // A key that was put in the buffer prevails over the number of the record read before it.
    if (!holdsStoredRecord(fichier))
        fichier.setRecordNumber(0);
    FSS_L_GardePosition();
}

ContexteListe::Needs ContexteListe::needsOf(int commande)
{
    if (commande == Creer || commande == Importer)
        return Needs::Nothing;
    return commande == Supprimer ? Needs::Rows : Needs::Row;
}

void ContexteListe::onListCommand(int commande, std::function<void()> action)
{
    onListCommand(commande, needsOf(commande), std::move(action));
}

void ContexteListe::onListCommand(int commande, Needs needs, std::function<void()> action)
{
    if (needs == Needs::Marks)
        needMarks(commande);
    commandes_[commande] = {needs, [action = std::move(action)](const OptionsFiche&) { action(); }};
}

void ContexteListe::onListCommand(int commande, OuvreFiche ouvre)
{
    commandes_[commande] = {needsOf(commande), std::move(ouvre)};
}

void ContexteListe::onListCommand(std::initializer_list<int> commandes, const OuvreFiche& ouvre)
{
    for (const int commande : commandes)
        onListCommand(commande, ouvre);
}

TList2* ContexteListe::checkListe() const
{
    auto* window = isOpen() ? dynamic_cast<TMyMDIChild*>(&ecran()) : nullptr;
    return window ? dynamic_cast<TList2*>(window->ChampListe(liste_->numero)) : nullptr;
}

void ContexteListe::FSS_L_FixeDroitListe(ValueRef niveau)
{
    droit = [niveau] { return int(niveau.integer()); };
}

// --- Life cycle

void ContexteListe::init()
{
    ContexteStandard::init();
    FSS_L_PositionneListe();
    if (TList2* controle = checkListe())
        prepareControle(*controle);
    startPolling();
}

void ContexteListe::prepareControle(TList2& controle)
{
    if (controle.descripteur().NoFonction == 0)
        controle.descripteur().NoFonction = champCommandes;
    controle.setMain();
    controle.FixeSelectionMultiple(controle.item().flag("Multiple", true));
    controle.AjouteCommandes({Supprimer, Marquer, Demarquer, ToutMarquer, ToutDemarquer});
    if (parametres_.marques || offers(Marquer))
        controle.AjouteCommandes({MarquerLignes, DemarquerLignes});
    for (const auto& [commande, declared] : commandes_) {
        if (declared.needs == Needs::Rows)
            controle.AjouteCommandes({commande});
    }
    controle.FixeCommandesSurMarques(surMarques_);
    TMyMDIChild& window = controle.ecran();
    if (modeListe() != ModeListe::Gestion) {
        controle.FixeActivation({Command::Screen, Choisir});
        forgetKey(*window.commands().action({Command::Field, Modifier}));
    }

    if (ecranRecherche_ != 0) {
        controle.CreeVoletRecherche();
        window.DeclareTouche(Qt::CTRL | Qt::Key_F, {Command::Screen, Rechercher});
    }
    if (parametres_.marques) {
        controle.MontreMarques();
        window.DeclareTouche(Qt::Key_Plus, {Command::Field, Marquer});
        window.DeclareTouche(Qt::Key_Minus, {Command::Field, Demarquer});
    }
}

void ContexteListe::startPolling()
{
    const int interval = interfaceSettings().DelayReaffichageListe;
    if (!modeReseau() || interval <= 0 || ParametrePresent(u"/OPTIWIN"))
        return;
    minuterie_ = std::make_unique<QTimer>();
    QObject::connect(minuterie_.get(), &QTimer::timeout, [this] {
        // A change that came while the list is busy or covered would be lost on it.
        if (const TMyMDIChild* front = TMyMDIChild::active(); front == &ecran() && front->idle())
            listPoll();
    });
    minuterie_->start(interval);
}

void ContexteListe::done()
{
    if (minuterie_)
        minuterie_->stop();
    if (fichierListe().recordNumber() != 0)
        FSS_L_GardePosition();
    ContexteStandard::done();
}

void ContexteListe::suspend(bool suspended)
{
    const RecordFile& fichier = fichierListe();
    if (suspended) {
        suspendue_ = fichier.recordNumber();
    } else if (fichier.recordNumber() != 0) {
        // A deleted record leaves the buffer as it is: its key is still of use.
        FileBookmark asLeft(fichier);
        if (suspendue_ != 0 && readAt(fichier, suspendue_))
            asLeft.dismiss();
    }
    ContexteStandard::suspend(suspended);
}

// --- Position

void ContexteListe::FSS_L_GardePosition()
{
    cle_.assign(fichierListe().buffer().begin(), fichierListe().buffer().end());
}

void ContexteListe::FSS_L_PositionneListe()
{
    const RecordFile& fichier = fichierListe();
    std::ranges::copy(cle_, fichier.buffer().begin());
    // By its number first: several records may share a key.
    if (readAt(fichier, fichier.recordNumber()))
        return;
    std::ranges::copy(cle_, fichier.buffer().begin());
    if (!hasRecord(SCHERCHER(fichier, liste_->ligneCourante)))
        SDERNIERE(fichier, liste_->ligneCourante);
}

bool ContexteListe::lists(const RecordFile& file) const
{
    const RecordFile& own = fichierListe();
    return file && own && file.database() == own.database() &&
           file.table().name == own.table().name && file.buffer().size() == cle_.size();
}

void ContexteListe::followRecord(const RecordFile& file)
{
    if (!lists(file))
        return;
    std::ranges::copy(file.buffer(), cle_.begin());
    suspendue_ = file.recordNumber();
}

std::optional<RecordNumber> ContexteListe::neighbour(const RecordFile& file, RecordNumber from,
                                                     bool forward)
{
    const TList2* controle = checkListe();
    if (!controle || !lists(file))
        return std::nullopt;
    return controle->neighbour(from, forward ? +1 : -1);
}

// --- Rows

RowAnswer ContexteListe::filtre()
{
    const RowAnswer answer = acceptLigne();
    const bool filteredOut = answer == RowAnswer::Accept && genre_ == GenreRecherche::Filtre &&
                             !FSS_L_CritereRecherche();
    return filteredOut ? RowAnswer::Reject : answer;
}

// The search must not hide the record that the user has just created. What else hides it, he is
// told.
void ContexteListe::showCreated()
{
    if (!derniere_ || fichierListe().recordNumber() <= *derniere_)
        return;
    derniere_.reset();
    const TList2* controle = checkListe();
    if (acceptLigne() != RowAnswer::Accept && controle)
        showHint(*controle, "Un onglet, un volet ou un filtre de la liste cache la fiche créée.");
    else if (genre_ == GenreRecherche::Filtre && !FSS_L_CritereRecherche())
        genre_ = GenreRecherche::Aucune;
}

bool ContexteListe::isLigne()
{
    return filtre() == RowAnswer::Accept;
}

RowAnswer ContexteListe::FSS_L_TraiteRequete(RowRequest requete)
{
    switch (requete) {
    case RowRequest::Filter:
        return filtre();
    case RowRequest::Current:
    case RowRequest::First:
    case RowRequest::Last:
        if (requete == RowRequest::Current)
            showCreated();
        if (isLigne())
            return RowAnswer::Accept;
        return prepareCle(requete == RowRequest::Last ? Bord::Fin : Bord::Debut)
                   ? RowAnswer::Seek
                   : RowAnswer::Reject;
    case RowRequest::Load:
        loadLigne();
        return RowAnswer::Accept;
    case RowRequest::Selected:
        FSS_L_MajMenuListe();
        if (parametres_.marques)
            FSS_L_AfficheCompteurs();
        ligneChoisie();
        return RowAnswer::Accept;
    case RowRequest::Refresh:
        if (parametres_.requete != 0)
            OFIC_ChargeParRequete(*this, fichierListe(), parametres_.requete, 0);
        return RowAnswer::Accept;
    default:
        return RowAnswer::Reject;
    }
}

// --- Commands

void ContexteListe::composeMenu()
{
    const bool choix = modeListe() != ModeListe::Gestion;
    const bool edition = !choix || !parametres_.sansCreation;
    const auto show = [](int commande, bool shown) { MENU_RetireCommande(!shown, commande); };

    show(Choisir, choix);
    for (const int commande : {Creer, Modifier, Dupliquer, Importer})
        show(commande, offers(commande) && edition);
    show(Serie, offers(Creer) && edition);
    show(Supprimer, offers(Supprimer) && modeListe() != ModeListe::Choix);
    show(Imprimer, offers(Imprimer) && !choix);
    // A processing screen turns a consultation into a modification that is read-only.
    show(Consulter, choix && offers(numeroTraitement != 0 ? Modifier : Consulter));
    for (const int commande : {Marquer, Demarquer, ToutMarquer, ToutDemarquer})
        show(commande, parametres_.marques != nullptr || offers(commande));
    for (const int commande :
         {Rechercher, RechercherSuivant, Filtrer, FiltrerANouveau, ToutAfficher})
        show(commande, ecranRecherche_ != 0);
    MENU_CocheCommande(serie_, Serie);
    MENU_CocheCommande(genre_ == GenreRecherche::Filtre, Filtrer);
}

void ContexteListe::FSS_L_MajMenuListe()
{
    if (!FIN_STD_FicheModifiable() || ecran().EnConsultation())
        return;
    const TList2* controle = checkListe();
    const bool several = controle && controle->selectedCount() > 1;
    const bool hasRows = nbLignes() > 0;

    MENU_ActiveCommande(!several, toutesCommandes);
    if (several) {
        for (const int commande : controle->Commandes())
            MENU_ActiveCommande(true, commande);
        for (const int commande : surMarques_)
            MENU_ActiveCommande(true, commande);
    } else {
        for (const int commande : {Modifier, Supprimer, Imprimer, Consulter, Dupliquer})
            MENU_ActiveCommande(hasRows, commande);
        for (const auto& [commande, declared] : commandes_)
            MENU_ActiveCommande(hasRows || declared.needs == Needs::Nothing, commande);
        MENU_ActiveCommande(genre_ != GenreRecherche::Aucune, ToutAfficher);
    }
    MENU_ActiveCommande(hasRows, Choisir);
}

Answer ContexteListe::FSS_L_ProcListe(FieldCall& call)
{
    if (!call.validating() || call.command == 0)
        return Answer::Yes;
    if (call.command == Choisir && !offers(Choisir)) {
        ecran().TraiteCommande({Command::Screen, Choisir});
        return Answer::Yes;
    }
    if ((call.command == Marquer || call.command == Demarquer) && !offers(call.command)) {
        markSelection(call.command == Marquer);
        return Answer::Yes;
    }
    return FSS_L_ExecuteCommandeListe(call.command);
}

Answer ContexteListe::FSS_L_ExecuteCommandeListe(int demandee)
{
    // A consultation is a modification whose screen is read-only.
    const bool consultation = demandee == Consulter;
    const int commande = consultation ? Modifier : demandee;
    if (!offers(commande))
        return Answer::Yes;
    const ListCommand declared = commandes_.at(commande);
    if (declared.needs != Needs::Nothing && nbLignes() == 0) {
        bip_erreur();
        return Answer::Yes;
    }
    setLostServerTold(false);
    if (addsRecord(commande) && !hasRoom(fichierListe()))
        return Answer::Yes;

    derniere_.reset();
    if (addsRecord(commande))
        derniere_ = lastNumber(fichierListe());

    const ModeFiche mode = commande == Creer       ? ModeFiche::Creation
                           : commande == Dupliquer ? ModeFiche::Copy
                                                   : ModeFiche::Modification;
    const std::function<void()> action = [&] {
        FSS_L_GardePosition();
        declared.action({.mode = mode,
                         .record = mode == ModeFiche::Creation ? 0 : fichierListe().recordNumber(),
                         .serie = serie_,
                         .consultation = consultation});
    };
    forEachSelected(commande, [&] { commande == Supprimer ? guardDeletion(action) : action(); });
    // Behind a window that the command opened, the list waits until it comes back to the front.
    if (EcranActif() != &ecran())
        return Answer::Unchanged;
    FSS_L_PositionneListe();
    return Answer::YesRedisplay;
}

// A processing screen takes the selected rows itself, to check the user's rights on each. In any
// other screen the selection is still whole when the command gets here.
void ContexteListe::forEachSelected(int commande, const std::function<void()>& action)
{
    const int selected = GBITMAP_ValeurCourante(*this);
    const bool whole = selected > 1 && SELECT_Compte(GBITMAP_SelectionCourante(*this)) == selected;
    if (!whole || !GBITMAP_AccepteCommande(commande, *this))
        return action();
    if (commande == Supprimer) {
        return deleteSelectedRows(*this, [&] {
            action();
            return true;
        });
    }
    while (GBITMAP_TraiteSuivant(*this))
        action();
}

ScreenAnswer ContexteListe::choose()
{
    if (TList2* controle = checkListe(); controle && !controle->RechargeCourante()) {
        bip_erreur();
        return ScreenAnswer::Redisplay;
    }
    return ScreenAnswer::Close;
}

} // namespace ravo
