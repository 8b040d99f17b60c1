// Opening a record screen, its lock, its code and its steps. Writing is in record_writing.cpp.
#include "toolkit/screens/standard/record_context.h"

#include "core/database/read_guard.h"
#include "core/forms/lists/file_position.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "toolkit/screens/standard/several_windows.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/screen_services.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

constexpr int champVerrouFiche = 300;
constexpr std::uint8_t suiviFiche = 128;
constexpr Byte stub = 0x01; // in a record's flags: it only holds a code

bool isBlank(const ValueRef& value)
{
    return value.isText() ? value.text().trimmed().isEmpty() : value.number() == 0;
}

// With `like`, only a screen of its kind counts where the list opens several on one record.
ContexteFiche* findRecordScreen(const ContexteEcran& list, const RecordFile& file,
                                RecordNumber record, const ContexteFiche* like)
{
    if (!list.isOpen() || !file)
        return nullptr;
    const bool anyKind = !like || !dynamic_cast<const PlusieursFenetres*>(&list);
    for (const TMDIChildDeBase* child : list.ecran().EcransFils()) {
        auto* fiche = dynamic_cast<ContexteFiche*>(&child->Contexte());
        if (fiche && fiche->recordFile() && fiche->recordFile().table().name == file.table().name &&
            (record == 0 ? fiche->creating() : fiche->position() == record) &&
            (anyKind || typeid(*fiche) == typeid(*like)))
            return fiche;
    }
    return nullptr;
}

} // namespace

ContexteFiche* openRecordScreen(const ContexteEcran& list, const RecordFile& file,
                                RecordNumber record)
{
    return findRecordScreen(list, file, record, nullptr);
}

void ContexteFiche::FSS_G_InitContexteFiche(const RecordFile& file, RecordBytes edited,
                                            OptionsFiche options)
{
    file_ = file;
    edited_ = edited;
    edit_ = RecordEdit(file ? &file.table() : nullptr, edited);
    options_ = options;
    readOnly_ |= options.consultation;
    changing_.erase(Commande::Valider); // it closes, and says what it did not save
    mode_ = copying() ? ModeFiche::Creation : options.mode;
    FIN_STD_FixeMessageConfirmation(MessageStandard::Abandon);
    FIN_STD_FixeBoiteConfirmation(Boite::Avertissement);

    OFIC_FixeModeAccesFichiers(*this, LoadMode::Complete);
    OFIC_FixeSuiviFichiers(*this, suiviFiche);
    const bool blank = options.mode == ModeFiche::Creation;
    if (options.requete != 0)
        OFIC_ChargeParRequete(*this, file_, options.requete,
                              blank ? JoinedLoad::StructureOnly : JoinedLoad::ByParentRecord);
    if (!creating())
        loadRecord(options.record);
    else if (!blank && readAt(file_, options.record))
        std::ranges::copy(file_.data(), edited_.begin() + sizeof(RecordPosition));

    const auto bound = [this](auto action) {
        return [this, action](ScreenCall& call) { return (this->*action)(call); };
    };
    FIN_STD_DeclareCommande(Commande::Valider, bound(&ContexteFiche::FSS_G_ValideFiche));
    FIN_STD_DeclareCommande(Commande::Fermer, bound(&ContexteFiche::FSS_G_FermeFiche));
    for (const int command : {Commande::Precedente, Commande::Suivante})
        FIN_STD_DeclareCommande(command, bound(&ContexteFiche::step));
    for (const int command : {Commande::EcranPere, Commande::EcranFils})
        FIN_STD_DeclareCommande(command, bound(&ContexteFiche::FSS_G_EnchaineEcran));
    // A command that nobody declared closes the screen, but not over the user's changes.
    onRequest(1, [this](ScreenCall& call) {
        const EntreeCommande* entry = FIN_STD_ChercheCommande(call.request);
        const bool closes =
            !(entry && entry->action) && CommandeParDefaut(call) == ScreenAnswer::Close;
        ScreenCall close{Commande::Fermer, call.famille};
        return FIN_STD_ExecuteCommande(closes && EcranCourant() == &ecran() ? close : call);
    });

    attachField(FieldKind::NetworkWait, champVerrouFiche);
    onField(champVerrouFiche, [this](FieldCall& call) { return waitForLock(call); });
}

// Reads the record, locked when it is to be changed, into the edited record.
void ContexteFiche::loadRecord(RecordNumber number)
{
    lock_.reset();
    position_ = number;
    const bool exists = readAt(file_, number);
    if (mode_ == ModeFiche::Modification && !exists) {
        lockState_ = LockState::Gone;
        return markUnchanged();
    }
    if (mode_ == ModeFiche::Modification && modeReseau() && !readOnly_)
        lockState_ = lockStateOf(lock_.emplace(file_).status());
    edit_.load(file_.buffer());
}

void ContexteFiche::startCreation()
{
    lock_.reset();
    position_ = 0;
    codeReserved_ = false;
    if (!copying())
        std::ranges::fill(edited_, 0);
    std::ranges::fill(edited_.first(sizeof(RecordPosition)), 0);
    newRecord();
    markUnchanged();
    FSS_G_RelitFiche();
}

void ContexteFiche::markUnchanged()
{
    edit_.markUnchanged();
}

bool ContexteFiche::modified()
{
    return edit_.modified() || otherChanges();
}

void ContexteFiche::FSS_G_RelitFiche()
{
    if (file_ && !readAt(file_, position_))
        std::ranges::copy(edit_.before(), file_.buffer().begin());
}

void ContexteFiche::reloadRecord()
{
    FSS_G_RelitFiche();
    edit_.load(file_.buffer());
    showLoaded();
}

// A list that a failed read cut short would be saved so: what it lacks would be lost.
void ContexteFiche::showLoaded()
{
    const ReadGuard reads;
    showRecord();
    recordLoaded();
    if (reads.failed() && !readOnly_)
        static_cast<TMyMDIChild&>(ecran()).FermeEcran(resultatNonModal);
}

void ContexteFiche::init()
{
    ContexteStandard::init();
    if (std::exchange(started_, true))
        return FSS_G_RelitFiche();

    if (creating()) {
        startCreation();
        MENU_ActiveCommande(false, Commande::Precedente);
        MENU_ActiveCommande(false, Commande::Suivante);
    }
    FSS_G_RelitFiche();
    showLoaded();
    showLockState();
}

void ContexteFiche::done()
{
    if (file_)
        SVIDERTAMPONS(file_);
    ContexteStandard::done();
}

void ContexteFiche::suspend(bool suspended)
{
    // A box shown in the middle of a write must not change the buffer being written.
    if (!suspended && !writing_)
        FSS_G_RelitFiche();
    ContexteStandard::suspend(suspended);
}

void ContexteFiche::release()
{
    abandonReservation();
    lock_.reset();
    FSS_G_RelitFiche();
    ContexteStandard::release();
}

void ContexteFiche::showLockState()
{
    ecran().FixeEnConsultation(!FIN_STD_FicheModifiable());
    const bool lockedOut = lockState_ != LockState::Free;
    if (std::exchange(lockedOut_, lockedOut) != lockedOut)
        FIN_STD_AutoriseModification(!lockedOut);
    if (readOnly_)
        SUNT_ActiveBouton(false, Commande::Valider);
    showConsultation();
}

// The invisible field 300: while the record is held elsewhere, the screen tries again and again.
Answer ContexteFiche::waitForLock(FieldCall& call)
{
    if (call.displaying()) {
        MENU_RetireCommande(SUNT_EcranLie(true) == 0, Commande::EcranPere);
        MENU_RetireCommande(SUNT_EcranLie(false) == 0, Commande::EcranFils);
    }
    if (lockState_ == LockState::Free || call.displaying())
        return Answer::No;
    if (call.entering())
        return Answer::Yes;

    loadRecord(position_);
    if (lockState_ == LockState::Gone) {
        MAIN_AfficheBoite(Boite::Fiche, programText(u"FSSDIS"));
        return Answer::CloseScreen;
    }
    if (lockState_ == LockState::Free)
        showLoaded();
    showLockState();
    return Answer::NoRedisplay;
}

Answer ContexteFiche::FSS_G_SaisieDuCodeEnReseau(FieldCall& call)
{
    if (!creating() || codeReserved_)
        return call.validating() ? Answer::Yes : Answer::Disabled;
    if (!call.validating() || isBlank(call.value))
        return Answer::Yes;

    const ValueCopy before(call.field.donnee);
    ValueCopy(call.value).storeInto(call.field.donnee);
    CodeReservation reservation = CodeReservation::InUse;
    if (modeReseau()) {
        makeRoom();
        reservation = FIN_STD_ReserveNouveauCode(file_, edited_, options_.searchIndex);
    } else {
        std::ranges::copy(edited_, file_.buffer().begin());
        if (!found(SCHERCHER(file_, options_.searchIndex))) {
            FSS_G_RelitFiche();
            return Answer::Yes;
        }
    }

    if (reservation != CodeReservation::Reserved) {
        before.storeInto(call.field.donnee);
        FSS_G_RelitFiche();
        MAIN_AfficheMessage(Boite::Information, reservation == CodeReservation::InUse
                                                    ? MessageStandard::CodeUtilise
                                                    : MessageStandard::FichierPlein);
        return Answer::No;
    }
    // The code alone is no change worth a question; what was typed before it is.
    before.storeInto(call.field.donnee);
    const bool typedBefore = edit_.modified();
    codeReserved_ = true;
    position_ = file_.recordNumber();
    lock_.emplace(file_);
    std::ranges::copy(file_.buffer(), edited_.begin());
    edit_.setRead(file_.buffer());
    if (!typedBefore)
        markUnchanged();
    return Answer::YesRedisplay;
}

// A creation holds its stub locked: one that is free is what a killed program left of it.
void ContexteFiche::dropOrphanStub(const FieldCall& call, std::size_t flags)
{
    const ValueCopy before(call.field.donnee);
    ValueCopy(call.value).storeInto(call.field.donnee);
    std::ranges::copy(edited_, file_.buffer().begin());
    before.storeInto(call.field.donnee);
    // Locks do not keep the windows of one workstation apart.
    const auto holds = [this](const TMyMDIChild* window) {
        const auto* fiche = dynamic_cast<const ContexteFiche*>(&window->Contexte());
        return fiche && fiche->codeReserved_ && fiche->position_ == file_.recordNumber() &&
               fiche->file_.table().name == file_.table().name;
    };
    if (found(SCHERCHER(file_, options_.searchIndex)) && file_.buffer()[flags] & stub &&
        std::ranges::none_of(TMyMDIChild::openScreens(), holds)) {
        const RecordLock lock(file_);
        if (lock && file_.buffer()[flags] & stub && !written(SDETRUIRE(file_)))
            bip_erreur();
    }
    FSS_G_RelitFiche();
}

Answer ContexteFiche::FSS_G_SaisieDuCodeEnReseau(FieldCall& call, Byte& indicateurs)
{
    if (!creating() || codeReserved_)
        return FSS_G_SaisieDuCodeEnReseau(call);
    if (call.validating() && !isBlank(call.value) && modeReseau())
        dropOrphanStub(call, std::size_t(&indicateurs - edited_.data()));
    const bool typedBefore = edit_.modified();
    indicateurs |= stub;
    const Answer answer = FSS_G_SaisieDuCodeEnReseau(call);
    indicateurs &= ~stub;
    if (codeReserved_ && !typedBefore)
        markUnchanged();
    return answer;
}

void ContexteFiche::tellList()
{
    FSS_G_RelitFiche();
    if (follower_)
        readAt(follower_, position_);
    if (auto* list = dynamic_cast<ContexteStandard*>(parent()))
        list->followRecord(file_);
}

EntreeCommande ContexteFiche::entryOf(int command)
{
    const EntreeCommande* entry = FIN_STD_ChercheCommande(command);
    return entry ? *entry : EntreeCommande();
}

RecordNumber ContexteFiche::findNeighbour(bool forward)
{
    auto* list = dynamic_cast<ContexteStandard*>(parent());
    for (RecordNumber from = position_;;) {
        if (const auto row = list ? list->neighbour(file_, from, forward) : std::nullopt) {
            from = *row;
            if (from != 0 && !readAt(file_, from))
                continue;
        } else {
            const auto move = forward ? SAVANCER : SRECULER;
            const bool moved =
                readAt(file_, from) && hasRecord(move(file_, options_.navigationIndex));
            from = moved ? file_.recordNumber() : 0;
        }
        const Neighbour verdict = from != 0 ? filter() : Neighbour::Stop;
        if (verdict != Neighbour::Skip)
            return verdict == Neighbour::Take ? from : 0;
    }
}

ScreenAnswer ContexteFiche::step(ScreenCall& call)
{
    ScreenCall close{Commande::Fermer, call.famille};
    if (creating() || FIN_STD_ExecuteCommande(close) != ScreenAnswer::Close)
        return ScreenAnswer::Stay;

    const RecordNumber target = findNeighbour(call.request == Commande::Suivante);
    ContexteFiche* elsewhere =
        target != 0 && parent() ? findRecordScreen(*parent(), file_, target, this) : nullptr;
    const bool moves = target != 0 && !elsewhere;
    if (target == 0)
        bip_erreur();
    if (moves && options_.requete != 0)
        OFIC_ChargeParRequete(*this, file_, options_.requete, JoinedLoad::ByParentRecord);

    // Even in place: the user may just have given up his changes.
    loadRecord(moves ? target : position_);
    showLoaded();
    showLockState();
    CommandCall stepped{call.request, ScreenAnswer::RedisplayFirstField};
    conclude(stepped, entryOf(call.request));
    if (moves)
        tellList();
    if (elsewhere)
        elsewhere->ecran().bringForward();
    return stepped.result;
}

ScreenAnswer ContexteFiche::FSS_G_EnchaineEcran(ScreenCall& call)
{
    const int linked = SUNT_EcranLie(call.request == Commande::EcranPere);
    if (linked == 0) {
        bip_erreur();
        return ScreenAnswer::Stay;
    }
    const EntreeCommande entry = entryOf(call.request);
    CommandCall change{call.request, ScreenAnswer::Stay};
    if (entry.test && entry.test(change) != Check::GoOn)
        return change.result;
    SUNT_ChangeEcranActif(linked);
    change.result = ScreenAnswer::RedisplayFirstField;
    return conclude(change, entry);
}

} // namespace ravo
