// Commands 1 and 2 of a record screen: deciding whether to write, and writing.
#include "core/database/database.h"
#include "core/database/own-format/own_files.h"
#include "core/forms/lists/file_position.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "toolkit/screens/standard/clashes.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

constexpr int reponseOui = 0; // of the confirmation box

} // namespace

void ContexteFiche::beforeSaving(const std::function<Check(CommandCall&)>& test)
{
    FIN_STD_DeclareTestCommande(Commande::Valider, test);
    // Whoever closes the screen is told what is wrong, and may still give his changes up.
    FIN_STD_DeclareTestCommande(Commande::Fermer, [test](CommandCall& call) {
        const Check check = test(call);
        const bool refused = check == Check::Skip && call.result == ScreenAnswer::Stay;
        if (!refused)
            return check;
        call.result = ScreenAnswer::Close;
        return Check::Confirm;
    });
}

void ContexteFiche::whileSaving(const std::function<bool()>& after)
{
    FIN_STD_DeclareApresCommande(Commande::Valider, after);
    FIN_STD_DeclareApresCommande(Commande::Fermer, after);
}

void ContexteFiche::afterClosing(const std::function<void(CommandCall&)>& end)
{
    FIN_STD_DeclareFinCommande(Commande::Valider, end);
    FIN_STD_DeclareFinCommande(Commande::Fermer, end);
}

bool ContexteFiche::roomForAnother()
{
    const FileCounts counts = SFINFO(file_);
    return growth_ > 0 || counts.freePlaces > 0 || counts.failed;
}

void ContexteFiche::makeRoom()
{
    if (growth_ <= 0)
        return;
    if (const FileCounts counts = SFINFO(file_); counts.freePlaces == 0)
        SAGRANDIR(file_, counts.used + growth_);
}

// When it answers false, `call` says how the command ends.
bool ContexteFiche::mayWrite(CommandCall& call, const EntreeCommande& entry, bool decided)
{
    FSS_G_RelitFiche();
    if (readOnly_) {
        if (modified())
            MAIN_AfficheMessage(Boite::Fiche, MessageStandard::Consultation);
        call.outcome = Outcome::NotWritten;
        return false;
    }
    const bool wantsItsCode = codeReserved_ && call.command != Commande::Fermer;
    if (lockState_ != LockState::Free || !(modified() || wantsItsCode)) {
        // Sub-records may already hang on a code that is being given up.
        call.outcome = codeReserved_ ? Outcome::NotWritten : Outcome::NothingToWrite;
        return false;
    }
    // Whoever closes the screen may yet give his changes up.
    if (decided)
        takeOthersChanges();
    return passes(call, entry);
}

// Puts the user's changes over the record as it is now. False when nobody else changed it.
bool ContexteFiche::takeOthersChanges()
{
    if (isAsRead())
        return false;
    Clashes clashes = edit_.merge(file_.buffer());
    if (!creating()) {
        for (EditedPart* part : parts_)
            std::ranges::move(part->merge(), std::back_inserter(clashes));
    }
    std::erase_if(clashes, [this](const Clash& clash) {
        return std::ranges::any_of(workedOut_, [at = clash.own.bytes().data()](RecordBytes field) {
            return at >= field.data() && at < field.data() + field.size();
        });
    });
    chooseBetween(clashes, ecran());
    othersMerged();
    showRecord();
    return merged_ = true;
}

bool ContexteFiche::isAsRead()
{
    // A record that has gone is refused by the write.
    return position_ == 0 || !readAt(file_, position_) ||
           (edit_.isAsRead(file_.buffer()) &&
            (creating() || std::ranges::all_of(parts_, &EditedPart::isAsRead)));
}

// The checks and the questions of the screen.
bool ContexteFiche::passes(CommandCall& call, const EntreeCommande& entry)
{
    const Check check = entry.test ? entry.test(call) : Check::GoOn;
    if (check == Check::GoOn)
        return true;
    call.outcome = Outcome(check);
    const int question = FIN_STD_DonneMessageConfirmation();
    if (check == Check::Confirm && question != 0 &&
        MAIN_AfficheMessage(FIN_STD_DonneBoiteConfirmation(), question) != reponseOui) {
        call.result = ScreenAnswer::Stay;
        call.outcome = Outcome::Cancelled;
    }
    return false;
}

Status ContexteFiche::writeRecord()
{
    if (mode_ == ModeFiche::WithoutWrite)
        return Status::Done;
    if (overtaken_ = !isAsRead(); overtaken_)
        return Status::Locked;
    beforeWrite();
    if (position_ == 0)
        makeRoom();
    else if (!readAt(file_, position_))
        return Status::RewriteRefused;

    std::ranges::copy(edited_, file_.buffer().begin());
    file_.setRecordNumber(position_);
    if (Database* base = file_.database()) {
        if (const auto lost = lostCode(*base, {file_.table(), edited_, edit_.before()}, ecran())) {
            base->afterTransaction([text = *lost] { tellLostCode(text); });
            return Status::Locked; // somebody else was faster, and the user is told that only
        }
    }
    const Status status = position_ == 0 ? SCREER(file_) : SMODIFIER(file_);
    // The after procedure needs the number and the counters of a new record.
    if (written(status)) {
        position_ = file_.recordNumber();
        std::ranges::copy(file_.buffer(), edited_.begin());
    }
    return status;
}

void ContexteFiche::save(CommandCall& call, const EntreeCommande& entry)
{
    bool saved = false;
    do {
        const bool merged = takeOthersChanges();
        if (merged && !modified()) {
            call.outcome = Outcome::NothingToWrite; // they made the very same change
            return;
        }
        if (merged && !passes(call, entry))
            return;
        saved = write(entry);
    } while (std::exchange(overtaken_, false));
    if (!saved) {
        call.result = ScreenAnswer::Stay;
        call.outcome = Outcome::Cancelled;
        return;
    }
    call.outcome = Outcome::Done;
    codeReserved_ = false;
    hasWritten_ = true;
    markUnchanged();
    tellList();
    edit_.load(file_.buffer());
}

bool ContexteFiche::write(const EntreeCommande& entry)
{
    const std::vector typed(edited_.begin(), edited_.end());
    const RecordNumber before = position_;
    bool saved = false;
    const auto undo = qScopeGuard([&] {
        if (saved)
            return;
        // A program file has no rollback: a record created there stays ours, like a stub.
        if (before == 0 && !file_.database() && readAt(file_, position_))
            codeReserved_ = true;
        else
            position_ = before;
        std::ranges::copy(typed, edited_.begin());
        FSS_G_RelitFiche();
    });
    const QScopedValueRollback writing(writing_, true);
    return saved = writeAtomically(
               file_, [this] { return writeRecord(); }, entry.after, "FSSECR");
}

ScreenAnswer ContexteFiche::conclude(CommandCall& call, const EntreeCommande& entry)
{
    if (entry.end)
        entry.end(call);
    if (std::exchange(merged_, false) && call.result == ScreenAnswer::Stay)
        call.result = ScreenAnswer::Redisplay;
    return call.result;
}

ScreenAnswer ContexteFiche::FSS_G_ValideFiche(ScreenCall& request)
{
    const EntreeCommande entry = entryOf(request.request);
    // Only the close command or a full file ends a series.
    const bool serie = creating() && options_.serie && FIN_STD_FicheModifiable();
    CommandCall call{request.request,
                     serie ? ScreenAnswer::RedisplayFirstField : ScreenAnswer::Close};
    if (mayWrite(call, entry, true))
        save(call, entry);

    const bool created = creating() && call.outcome == Outcome::Done;
    const bool givenUp = call.outcome == Outcome::NotWritten;
    if (created && serie && !roomForAnother()) {
        call.result = ScreenAnswer::Close;
        MAIN_AfficheMessage(Boite::Information, MessageStandard::FichierPlein);
    }

    // The end procedure still sees the record that was written.
    const ScreenAnswer result = conclude(call, entry);
    if (serie && (created || givenUp) && result != ScreenAnswer::Close) {
        abandonReservation();
        startCreation();
        showLoaded();
    } else if (created && result != ScreenAnswer::Close) {
        mode_ = ModeFiche::Modification;
        MENU_ActiveCommande(true, Commande::Precedente);
        MENU_ActiveCommande(true, Commande::Suivante);
        if (!lock_)
            loadRecord(position_);
    }
    return result;
}

ScreenAnswer ContexteFiche::FSS_G_FermeFiche(ScreenCall& request)
{
    const EntreeCommande entry = entryOf(request.request);
    CommandCall call{request.request};
    const std::optional<int> preset = std::exchange(presetAnswer_, std::nullopt);
    if (!mayWrite(call, entry, preset == Reponse::Enregistrer))
        return conclude(call, entry);

    const int answer = preset ? *preset : askToSave();
    if (answer == Reponse::Enregistrer) {
        save(call, entry);
    } else if (answer == 0 || answer == Reponse::Abandonner) {
        call.outcome = Outcome::NotWritten;
    } else {
        call.result = ScreenAnswer::Stay;
        call.outcome = Outcome::Cancelled;
    }
    return conclude(call, entry);
}

void ContexteFiche::abandonReservation()
{
    if (!std::exchange(codeReserved_, false) || !file_)
        return;
    if (readAt(file_, position_) && !written(SDETRUIRE(file_)))
        MAIN_AfficheBoite(Boite::Fiche, programText(u"FSSCOD"));
    position_ = 0;
}

} // namespace ravo
