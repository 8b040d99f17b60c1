// What list, record, deletion and processing screens share: a table of commands, the state of the
// record's lock, and the procedures that run around a write (docs/screens.md).
#pragma once

#include "core/forms/screen_context.h"
#include "core/session/processings.h"

#include <QKeySequence>

#include <map>
#include <optional>
#include <set>

namespace ravo {

namespace Commande {
constexpr int Valider = 1;
constexpr int Fermer = 2;
constexpr int Precedente = 6;
constexpr int Suivante = 7;
constexpr int EcranPere = 17;
constexpr int EcranFils = 18;

// Field commands of a list.
constexpr int Choisir = 110;
constexpr int Imprimer = 111;
constexpr int Importer = 112;
constexpr int Creer = 113;
constexpr int Modifier = 114;
constexpr int Supprimer = 115;
constexpr int Consulter = 116;
constexpr int Dupliquer = 130;
} // namespace Commande

// The NoFonction of a list's own field, which receives those commands.
constexpr int champCommandes = 10;

// What a command's test procedure decides.
enum class Check {
    GoOn = 0,
    Confirm = 1, // ask whether to leave without writing
    Skip = 2,    // write nothing, ask nothing; the screen closes unless `result` is changed
    Nothing = 3,
};

// How a command ended, for its end procedure.
enum class Outcome { Done = 0, NotWritten = 1, Cancelled = 2, NothingToWrite = 3 };

struct CommandCall {
    int command;
    ScreenAnswer result = ScreenAnswer::Close; // what the screen does next
    Outcome outcome = Outcome::Done;

    // For a test that refuses and keeps the screen open: `return call.stay();`
    Check stay()
    {
        result = ScreenAnswer::Stay;
        return Check::Skip;
    }
    // The user was asked, and goes back to what he typed: closing asks him nothing more.
    Check goBack()
    {
        result = ScreenAnswer::Stay;
        return Check::Nothing;
    }
};

struct EntreeCommande {
    bool listCommand = false; // run by the list on its current row, not by the screen handler
    ScreenHandler action;
    std::function<Check(CommandCall&)> test;
    // Inside the write's transaction, so it asks nothing; false undoes the whole write.
    std::function<bool()> after;
    std::function<void(CommandCall&)> end;
};

enum class LockState { Free = 0, HeldElsewhere = 1, Gone = 2 };

class ContexteStandard : public ContexteEcran {
public:
    // The command table is the screen's handler 1. For consultation, the screen changes nothing.
    explicit ContexteStandard(bool consultation = false);

    void FIN_STD_DeclareCommande(int commande, ScreenHandler action);
    void FIN_STD_DeclareCommande(int commande, std::function<ScreenAnswer()> action);
    void FIN_STD_DeclareTestCommande(int commande, std::function<Check(CommandCall&)> test);
    void FIN_STD_DeclareApresCommande(int commande, std::function<bool()> after);
    void FIN_STD_DeclareFinCommande(int commande, std::function<void(CommandCall&)> end);
    EntreeCommande* FIN_STD_ChercheCommande(int commande);
    ScreenAnswer FIN_STD_ExecuteCommande(ScreenCall& call);

    // For a screen that saves by itself: command 1 saves, and closing asks about what has changed.
    // A modal screen that was saved on the way out answers command 1 too.
    void declareSaving(std::function<bool()> changed, std::function<bool()> save);
    // The same question, for any other way out of what is shown; false keeps the screen as it is.
    bool mayLeave();
    // That question alone: Reponse::Enregistrer, Abandonner or Annuler. A value that was refused
    // on the way out cannot be saved: the user is told so, and stays on its field.
    int askToSave() const;
    // Commands that change what is shown: in consultation they are greyed, and refused. Command 1
    // is one by itself.
    void declareChanging(std::initializer_list<int> commandes);

    // The question of Check::Confirm; message 0 asks none.
    void FIN_STD_FixeMessageConfirmation(int message) { confirmationMessage_ = message; }
    void FIN_STD_FixeBoiteConfirmation(int boite) { confirmationBox_ = boite; }
    int FIN_STD_DonneMessageConfirmation() const { return confirmationMessage_; }
    int FIN_STD_DonneBoiteConfirmation() const { return confirmationBox_; }

    // `before` may refuse the write; once it has agreed, `after` runs whatever happens.
    void FIN_STD_FixeProcsEnregistrement(std::function<bool()> before,
                                         std::function<void()> after = {});
    // The usual pair: a reservation held for the time of the write.
    void reserveForWriting(std::function<Reservation()> reserve);

    LockState lockState() const { return lockState_; }
    bool readOnly() const { return readOnly_; }
    bool FIN_STD_FicheModifiable() const { return lockState_ == LockState::Free && !readOnly_; }

    // The title of the screen's file, then " - " and this text; it survives a change of screen.
    void setSubtitle(const QString& text);
    // Drops `count` characters of the title (all when negative; 0 adds a blank), then adds the
    // text.
    void FIN_STD_CompleteTitre(const QString& texte, int count = 0);
    void FIN_STD_DeclareRaccourci(const QKeySequence& key, Command command);

    // A buffer shared with other screens, of which this one keeps its own version.
    void FSS_G_EmpileCopie(RecordBytes buffer);

    // The processing whose rights guard the list's commands; 0 for none.
    int numeroTraitement = 0;
    // The right (0 to 15) that those commands need on the current row; none: any right.
    std::function<int()> droit;
    // A command that writes needs the right of the standard one that does the same: purging, that
    // of Supprimer. Any other command is free.
    void needRightOf(int standard, std::initializer_list<int> commandes);
    int standardFor(int commande) const;

    // --- What a list answers to the record screens opened from it

    // The record in this buffer was written, or stepped to.
    virtual void followRecord(const RecordFile& /*file*/) {}
    // The row next to a record as the user sees the list: 0 at either end, none when this is not a
    // list of that file.
    virtual std::optional<RecordNumber> neighbour(const RecordFile& /*file*/, RecordNumber /*from*/,
                                                  bool /*forward*/)
    {
        return std::nullopt;
    }

    // An override calls these.
    void init() override;
    void done() override;
    void suspend(bool suspended) override;

protected:
    // Runs `write` and `after` in one transaction, between the two write procedures. When it
    // fails the user is told, unless he gave up himself.
    bool writeAtomically(const RecordFile& file, const std::function<Status()>& write,
                         const std::function<bool()>& after, const QString& failureKey);
    void showTitle();
    // Locks the fields and greys the changing commands of a screen that is open for consultation.
    void showConsultation();

    LockState lockState_ = LockState::Free;
    bool readOnly_ = false;
    std::set<int> changing_;

private:
    struct LinkedBuffer {
        RecordBytes shared;
        std::vector<std::uint8_t> own;
    };

    void keepLinkedBuffers();
    void restoreLinkedBuffers();
    int offerToSave();
    ScreenAnswer runTestAlone(const EntreeCommande& entry, ScreenCall& call);

    std::map<int, EntreeCommande> commands_;
    std::map<int, int> standardFor_;
    std::function<bool()> changed_;
    std::function<bool()> save_;
    int confirmationMessage_ = 0;
    int confirmationBox_ = 0;
    std::function<bool()> beforeWrite_;
    std::function<void()> afterWrite_;
    QString subtitle_;
    std::vector<std::pair<QKeySequence, Command>> keys_; // declared before the screen opened
    std::vector<LinkedBuffer> linkedBuffers_;
};

// Records are locked only in network mode, which is on unless the shell turns it off.
bool modeReseau();
void setModeReseau(bool actif);

// Both act on the record in the buffer, which a lock reads again. Unlocking answers true on
// failure.
LockState FIN_STD_VerrouilleFiche(const RecordFile& file);
bool FIN_STD_DeverrouilleFiche(const RecordFile& file);
LockState lockStateOf(Status status);

enum class CodeReservation { Reserved = 0, InUse = 1, NoRoom = 2 };

// Creates `record` as a stub, so that nobody else can take its key. The caller locks it.
CodeReservation FIN_STD_ReserveNouveauCode(const RecordFile& file, RecordBytes record, int index);

// Posts a command: it runs once the current handler has returned.
void FIN_STD_EnvoieCommande(TMDIChildDeBase& ecran, Command command);
void FIN_STD_ComposeTitre(TMDIChildDeBase& ecran, const QString& texte, int count);
void FIN_STD_FixeTitre(TMDIChildDeBase& ecran, const QString& texte);

// Greys every command of the running screen but the one that closes it, or enables them again.
void FIN_STD_AutoriseModification(bool autorise);

// Start-up handlers 302 and 303.
void FIN_STD_Initialise();

} // namespace ravo
