// The behaviour of a screen that edits one record: it locks it, reserves the code of a new one,
// asks before losing changes, writes in one transaction and steps to the neighbours. Derive from
// Fiche<R> (docs/screens.md).
//
// The fields are bound to a copy, the edited record; the file's own buffer keeps the stored one.
#pragma once

#include "core/database/lines_edit.h"
#include "toolkit/screens/standard/record_options.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

// What the record filter says of a neighbour.
enum class Neighbour { Skip = 0, Take = 1, Stop = 3 };

class ContexteFiche : public ContexteStandard {
public:
    bool creating() const { return mode_ == ModeFiche::Creation; }
    bool copying() const { return options_.mode == ModeFiche::Copy; }
    const RecordFile& recordFile() const { return file_; }
    // Of the record shown; 0 in a creation whose code is not reserved yet.
    RecordNumber position() const { return position_; }
    bool codeReserved() const { return codeReserved_; }
    // Whether this screen has written a record.
    bool hasWritten() const { return hasWritten_; }
    bool modified();

    // The handler of the code field, for every event: entered only in a creation, until a free
    // code is typed, which it reserves.
    Answer FSS_G_SaisieDuCodeEnReseau(FieldCall& call);
    // The same; the stub that holds the code has bit 0 of this byte set, so that lists skip it.
    Answer FSS_G_SaisieDuCodeEnReseau(FieldCall& call, Byte& indicateurs);

    // Another variable of the same file, which then follows the record shown.
    void FSS_G_RepointeFiche(const RecordFile& follower) { follower_ = follower; }
    // A program file that is full grows by this many records.
    void FSS_G_FixeAgrandissement(int count) { growth_ = count; }
    // The next close does not ask: Reponse::Enregistrer, Abandonner or Annuler is its answer.
    void presetCloseAnswer(int answer) { presetAnswer_ = answer; }

    // The standard actions, for a screen that declares its own around them.
    ScreenAnswer FSS_G_ValideFiche(ScreenCall& call);
    ScreenAnswer FSS_G_FermeFiche(ScreenCall& call);
    ScreenAnswer FSS_G_EnchaineEcran(ScreenCall& call);

    // An override calls these.
    void init() override;
    void done() override;
    void suspend(bool suspended) override;
    void release() override;

protected:
    void FSS_G_InitContexteFiche(const RecordFile& file, RecordBytes edited, OptionsFiche options);

    // The same procedure for commands 1 and 2, as nearly every screen wants.
    void beforeSaving(const std::function<Check(CommandCall&)>& test);
    void whileSaving(const std::function<bool()>& after);
    void afterClosing(const std::function<void(CommandCall&)>& end);

    // Takes the edited record as it is now for unchanged, after the screen adjusted it itself.
    void markUnchanged();
    // Puts the stored record back in the file's buffer, after a handler walked the file.
    void FSS_G_RelitFiche();
    // Shows the record as it is stored, and forgets what was typed.
    void reloadRecord();
    // The save also takes over what was changed elsewhere in this, a member of the screen.
    void editBeside(EditedPart& part) { parts_.push_back(&part); }
    // The same for a value that the screen keeps as it is edited and as it was read.
    template <typename T>
    void editBeside(const QString& title, T& edited, T& before, std::function<T()> read)
    {
        ownParts_.push_back(std::make_unique<WholeEdit<T>>(title, edited, before, std::move(read)));
        editBeside(*ownParts_.back());
    }
    // A field of the edited record that is worked out from others: nobody is asked about it, and
    // othersMerged() works it out again.
    template <typename Field>
    void followsFromOthers(Field& field)
    {
        workedOut_.push_back({reinterpret_cast<std::uint8_t*>(&field), sizeof field});
    }

    // Gives a new record its defaults. The edited record is blank, or the copy with no number.
    virtual void newRecord() {}
    // The edited record is another one: at the opening, after a step, for each creation of a series
    // and when a lock is finally obtained. The place to load what goes with it and set the title.
    virtual void recordLoaded() {}
    // Brings up to date what the screen shows of the record in another form, such as the boxes of a
    // set. Comes before recordLoaded(), and when a save has taken over what others changed.
    virtual void showRecord() {}
    // A save has put the user's changes over those of others, and goes on to the checks.
    virtual void othersMerged() {}
    // True when something else than the record's bytes was changed, such as a grid.
    virtual bool otherChanges() { return false; }
    // The last changes to the edited record, inside the transaction.
    virtual void beforeWrite() {}
    // Asked with a neighbour in the file's buffer.
    virtual Neighbour filter() { return Neighbour::Take; }
    virtual bool roomForAnother();

private:
    void loadRecord(RecordNumber number);
    void startCreation();
    void showLoaded();
    void showLockState();
    Answer waitForLock(FieldCall& call);
    void abandonReservation();
    void dropOrphanStub(const FieldCall& call, std::size_t flags);
    void tellList();

    bool mayWrite(CommandCall& call, const EntreeCommande& entry, bool decided);
    bool passes(CommandCall& call, const EntreeCommande& entry);
    bool takeOthersChanges();
    bool isAsRead();
    void save(CommandCall& call, const EntreeCommande& entry);
    bool write(const EntreeCommande& entry);
    Status writeRecord();
    void makeRoom();
    ScreenAnswer conclude(CommandCall& call, const EntreeCommande& entry);

    ScreenAnswer step(ScreenCall& call);
    RecordNumber findNeighbour(bool forward);
    EntreeCommande entryOf(int command);

    RecordFile file_;
    RecordBytes edited_;
    OptionsFiche options_;
    ModeFiche mode_ = ModeFiche::Modification;
    RecordEdit edit_;
    std::vector<EditedPart*> parts_;
    std::vector<std::unique_ptr<EditedPart>> ownParts_;
    std::vector<RecordBytes> workedOut_;
    RecordNumber position_ = 0;
    std::optional<RecordLock> lock_;
    RecordFile follower_;
    std::optional<int> presetAnswer_;
    int growth_ = 0;
    bool codeReserved_ = false;
    bool hasWritten_ = false;
    bool started_ = false;
    bool writing_ = false;
    bool overtaken_ = false; // others changed the record between the checks and the write
    bool merged_ = false;    // and what they changed is to be shown
    bool lockedOut_ = false; // as the window shows it
};

template <DictionaryRecord R>
class Fiche : public ContexteFiche {
public:
    explicit Fiche(const OptionsFiche& options)
        : fichier(files().template add<R>()), fiche(temporaries().template add<R>())
    {
        FSS_G_InitContexteFiche(fichier, {reinterpret_cast<std::uint8_t*>(&fiche), sizeof(R)},
                                options);
    }

    const File<R> fichier; // the stored record: group N of the standard binder
    R& fiche;              // the edited record: group N + 50
};

// The record screen opened from `list` that shows this record of the file, or with 0 a creation.
ContexteFiche* openRecordScreen(const ContexteEcran& list, const RecordFile& file,
                                RecordNumber record);

} // namespace ravo
