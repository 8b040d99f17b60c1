#include "toolkit/screens/standard/standard_context.h"

#include "core/database/engine_errors.h"
#include "core/database/sql/sql_database.h"
#include "core/database/transaction.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "toolkit/screens/standard/processing_screen.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/screen_services.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

constexpr int longestTitle = 255;
constexpr int longestFixedTitle = 80;
constexpr int champVerrouFichier = 302;
constexpr int champVerrou = 303;

bool networkMode = true;

bool serverIsLost(const RecordFile& file)
{
    auto* server = dynamic_cast<SqlDatabase*>(file.database());
    return server && !server->answers();
}

bool runningScreenIsLockedOut()
{
    const auto* contexte =
        EcranCourant() ? dynamic_cast<ContexteStandard*>(&EcranCourant()->Contexte()) : nullptr;
    return contexte && modeReseau() && contexte->lockState() != LockState::Free;
}

Answer showLock(FieldCall& call)
{
    if (call.validating())
        return Answer::NoRedisplay;
    if (!call.entering() || !runningScreenIsLockedOut())
        return Answer::No;
    FIN_STD_AutoriseModification(false);
    return Answer::Yes;
}

} // namespace

bool modeReseau()
{
    return networkMode;
}

void setModeReseau(bool actif)
{
    networkMode = actif;
}

void FIN_STD_Initialise()
{
    HandlerTable::startup().addField(champVerrouFichier, showLock);
    HandlerTable::startup().addField(champVerrou, showLock);
}

ContexteStandard::ContexteStandard(bool consultation)
    : readOnly_(consultation), changing_{Commande::Valider}
{
    onRequest(1, [this](ScreenCall& call) { return FIN_STD_ExecuteCommande(call); });
}

void ContexteStandard::FIN_STD_DeclareCommande(int commande, ScreenHandler action)
{
    commands_[commande].action = std::move(action);
}

void ContexteStandard::FIN_STD_DeclareCommande(int commande, std::function<ScreenAnswer()> action)
{
    commands_[commande].action = [action = std::move(action)](ScreenCall&) { return action(); };
}

void ContexteStandard::FIN_STD_DeclareTestCommande(int commande,
                                                   std::function<Check(CommandCall&)> test)
{
    commands_[commande].test = std::move(test);
}

void ContexteStandard::FIN_STD_DeclareApresCommande(int commande, std::function<bool()> after)
{
    commands_[commande].after = std::move(after);
}

void ContexteStandard::FIN_STD_DeclareFinCommande(int commande,
                                                  std::function<void(CommandCall&)> end)
{
    commands_[commande].end = std::move(end);
}

EntreeCommande* ContexteStandard::FIN_STD_ChercheCommande(int commande)
{
    const auto entry = commands_.find(commande);
    return entry == commands_.end() ? nullptr : &entry->second;
}

void ContexteStandard::needRightOf(int standard, std::initializer_list<int> commandes)
{
    for (const int commande : commandes)
        standardFor_[commande] = standard;
}

int ContexteStandard::standardFor(int commande) const
{
    const auto known = standardFor_.find(commande);
    return known == standardFor_.end() ? commande : known->second;
}

void ContexteStandard::declareChanging(std::initializer_list<int> commandes)
{
    changing_.insert(commandes);
}

void ContexteStandard::showConsultation()
{
    if (!readOnly_)
        return;
    ecran().FixeEnConsultation(true);
    for (const int commande : changing_)
        static_cast<TMyMDIChild&>(ecran()).commands().setWithheld(commande, true);
}

void ContexteStandard::declareSaving(std::function<bool()> changed, std::function<bool()> save)
{
    changed_ = std::move(changed);
    save_ = std::move(save);
    FIN_STD_DeclareCommande(Commande::Valider,
                            [this] { return save_() ? ScreenAnswer::Close : ScreenAnswer::Stay; });
    FIN_STD_DeclareCommande(Commande::Fermer, [this](ScreenCall& call) {
        const int answer = offerToSave();
        if (answer == Reponse::Enregistrer)
            call.request = Commande::Valider; // for who opened the screen
        return answer == Reponse::Annuler ? ScreenAnswer::Stay : ScreenAnswer::Close;
    });
}

// Enregistrer when it is saved, Abandonner when there is nothing to keep.
int ContexteStandard::offerToSave()
{
    if (readOnly_ || !changed_())
        return Reponse::Abandonner;
    const int answer = askToSave();
    return answer == Reponse::Enregistrer && !save_() ? Reponse::Annuler : answer;
}

bool ContexteStandard::mayLeave()
{
    return offerToSave() != Reponse::Annuler;
}

int ContexteStandard::askToSave() const
{
    return MAIN_AfficheBoite(Boite::Enregistrer);
}

// A command with a test and no action, such as closing a screen that saves nothing by itself.
ScreenAnswer ContexteStandard::runTestAlone(const EntreeCommande& entry, ScreenCall& call)
{
    CommandCall command{call.request, CommandeParDefaut(call)};
    const std::function<Check(CommandCall&)> test = entry.test;
    if (test(command) != Check::Confirm || confirmationMessage_ == 0)
        return command.result;
    constexpr int reponseOui = 0;
    const int box = confirmationBox_ != 0 ? confirmationBox_ : Boite::Avertissement;
    return MAIN_AfficheMessage(box, confirmationMessage_) == reponseOui ? command.result
                                                                        : ScreenAnswer::Stay;
}

ScreenAnswer ContexteStandard::FIN_STD_ExecuteCommande(ScreenCall& call)
{
    if (readOnly_ && changing_.contains(call.request)) {
        MAIN_AfficheMessage(Boite::Fiche, MessageStandard::Consultation);
        return ScreenAnswer::Stay;
    }
    if (standardFor_.contains(call.request) && !EXECUTE2_CommandeAutorisee(*this, call.request)) {
        reportMissingRight();
        return ScreenAnswer::Stay;
    }
    const EntreeCommande* entry = FIN_STD_ChercheCommande(call.request);
    if (entry && entry->action && !entry->listCommand) {
        if (call.request != Commande::Fermer)
            setLostServerTold(false);
        const ScreenHandler action = entry->action; // it may declare its command again
        const ScreenAnswer answer = action(call);
        showTitle();
        return answer;
    }
    if (entry && entry->test && !entry->action)
        return runTestAlone(*entry, call);
    if (call.request == requeteRefusee)
        bip_erreur();
    return CommandeParDefaut(call);
}

void ContexteStandard::FIN_STD_FixeProcsEnregistrement(std::function<bool()> before,
                                                       std::function<void()> after)
{
    beforeWrite_ = std::move(before);
    afterWrite_ = std::move(after);
}

void ContexteStandard::reserveForWriting(std::function<Reservation()> reserve)
{
    auto held = std::make_shared<Reservation>();
    FIN_STD_FixeProcsEnregistrement([held, reserve] { return bool(*held = reserve()); },
                                    [held] { held->release(); });
}

bool ContexteStandard::writeAtomically(const RecordFile& file, const std::function<Status()>& write,
                                       const std::function<bool()>& after,
                                       const QString& failureKey)
{
    if (beforeWrite_ && !beforeWrite_()) {
        // Another user who is in the way has been named.
        if (serverIsLost(file))
            MAIN_AfficheBoite(Boite::Fiche, programText(failureKey), programText(u"FSSPER"));
        return false;
    }
    Status status = Status::Failed;
    bool succeeded = false;
    bool storageFailed = false;
    {
        const auto release = qScopeGuard([this] {
            if (afterWrite_)
                afterWrite_();
        });
        Transaction transaction(file);
        status = write();
        succeeded = written(status) && (!after || after());
        storageFailed = transaction.failed();
        // The commit of a failed transaction is what tells the user the cause.
        if (succeeded || storageFailed) {
            succeeded = transaction.commit();
            storageFailed = !succeeded;
        }
    }
    // A write that somebody else was faster than starts again, and the user is told nothing.
    if (succeeded || status == Status::Locked)
        return succeeded;

    const bool disconnected = TIREX_DernierRetour() == EngineError::Disconnected;
    const QString cause = storageFailed || status == Status::Failed
                              ? disconnected ? "FSSPER" : "FSSSTO"
                          : written(status) ? "FSSLIE"
                                            : "FSSREF";
    MAIN_AfficheBoite(Boite::Fiche, programText(failureKey), programText(cause));
    return false;
}

void ContexteStandard::setSubtitle(const QString& text)
{
    subtitle_ = text.simplified();
    if (isOpen())
        ecran().setTitle(static_cast<TMyMDIChild&>(ecran()).description().root.text);
    showTitle();
}

void ContexteStandard::showTitle()
{
    if (!isOpen() || subtitle_.isEmpty())
        return;
    const QString plain = static_cast<TMyMDIChild&>(ecran()).description().root.text;
    if (ecran().title() == plain)
        ecran().setTitle(plain + " - " + subtitle_);
}

void ContexteStandard::FIN_STD_CompleteTitre(const QString& texte, int count)
{
    if (isOpen())
        FIN_STD_ComposeTitre(ecran(), texte, count);
}

void ContexteStandard::FIN_STD_DeclareRaccourci(const QKeySequence& key, Command command)
{
    if (isOpen())
        static_cast<TMyMDIChild&>(ecran()).DeclareTouche(key, command);
    else
        keys_.emplace_back(key, command);
}

void ContexteStandard::FSS_G_EmpileCopie(RecordBytes buffer)
{
    linkedBuffers_.push_back({buffer, {buffer.begin(), buffer.end()}});
}

void ContexteStandard::keepLinkedBuffers()
{
    for (LinkedBuffer& linked : linkedBuffers_)
        std::ranges::copy(linked.shared, linked.own.begin());
}

void ContexteStandard::restoreLinkedBuffers()
{
    for (const LinkedBuffer& linked : linkedBuffers_)
        std::ranges::copy(linked.own, linked.shared.begin());
}

void ContexteStandard::init()
{
    for (const auto& [key, command] : std::exchange(keys_, {}))
        FIN_STD_DeclareRaccourci(key, command);
    restoreLinkedBuffers();
    showTitle();
    showConsultation();
}

void ContexteStandard::done()
{
    keepLinkedBuffers();
}

void ContexteStandard::suspend(bool suspended)
{
    if (suspended)
        keepLinkedBuffers();
    else
        restoreLinkedBuffers();
}

LockState lockStateOf(Status status)
{
    if (status == Status::Done)
        return LockState::Free;
    return status == Status::Locked ? LockState::HeldElsewhere : LockState::Gone;
}

LockState FIN_STD_VerrouilleFiche(const RecordFile& file)
{
    return lockStateOf(SLOCK(file));
}

bool FIN_STD_DeverrouilleFiche(const RecordFile& file)
{
    return SUNLOCK(file) == Status::NotUnlocked;
}

CodeReservation FIN_STD_ReserveNouveauCode(const RecordFile& file, RecordBytes record, int index)
{
    const auto load = [&] {
        std::ranges::copy(record, file.buffer().begin());
        file.setRecordNumber(0);
    };
    SBLOQUER(file, true);
    const auto release = qScopeGuard([&] { SBLOQUER(file, false); });
    load();
    if (found(SCHERCHER(file, index)))
        return CodeReservation::InUse;
    load();
    const Status status = SCREER(file);
    if (written(status))
        return CodeReservation::Reserved;
    // Another workstation may have taken the code since the search.
    load();
    const bool inUse = status == Status::Refused || found(SCHERCHER(file, index));
    return inUse ? CodeReservation::InUse : CodeReservation::NoRoom;
}

void FIN_STD_EnvoieCommande(TMDIChildDeBase& ecran, Command command)
{
    ecran.postCommand(command);
}

void FIN_STD_ComposeTitre(TMDIChildDeBase& ecran, const QString& texte, int count)
{
    if (texte.isEmpty())
        return;
    QString title = ecran.title();
    if (count < 0)
        title.clear();
    else if (count == 0)
        title += ' ';
    else if (count <= title.size())
        title.chop(count);
    ecran.setTitle((title + texte).left(longestTitle));
}

void FIN_STD_FixeTitre(TMDIChildDeBase& ecran, const QString& texte)
{
    ecran.setTitle(texte.left(longestFixedTitle));
}

void FIN_STD_AutoriseModification(bool autorise)
{
    MENU_ActiveCommande(autorise, toutesCommandes);
    SUNT_ActiveBouton(autorise, Commande::Valider);
}

} // namespace ravo
