// The window of one screen: a modal dialog or a window of the workspace. It builds the controls
// that the screen's file describes, runs the context's life cycle, moves the focus and turns the
// user's commands into handler calls.
//
// screen_window.cpp has the life cycle, screen_display.cpp the redisplay and the batches,
// screen_focus.cpp the keyboard and the mouse, screen_commands.cpp the commands and
// screen_modules.cpp the windows of modules.
#pragma once

#include "core/forms/screen_context.h"
#include "core/forms/screen_description.h"
#include "toolkit/windows/field_control.h"
#include "toolkit/windows/open_screen.h"

#include <QKeySequence>
#include <QPointer>
#include <QWidget>

#include <map>
#include <utility>

class QBoxLayout;
class QLineEdit;

namespace ravo {

class CommandStates;
class ScreenBody;
class TCustomOngletFP;

// What holds a screen: its dialog or its workspace window.
class ScreenHost {
public:
    virtual ~ScreenHost() = default;
    virtual void present() = 0;
    virtual void bringForward() = 0;
    // The screen changed, and may need more room.
    virtual void refit() = 0;
    // Closing goes in two steps: the context ends between them, before another screen wakes up.
    virtual void withdraw() = 0;
    virtual void dismiss() = 0;
};

class TMyMDIChild : public QWidget, public TMDIChildDeBase {
public:
    TMyMDIChild(ScreenDescription description, std::shared_ptr<ContexteEcran> contexte,
                ScreenOptions options, TMyMDIChild* parentScreen, bool modal);
    ~TMyMDIChild() override;

    // The screen that holds a widget, or none.
    static TMyMDIChild* containing(QWidget* widget);
    // Oldest first.
    static std::vector<TMyMDIChild*> openScreens();
    // EcranCourant() and EcranActif(), as windows.
    static TMyMDIChild* current();
    static TMyMDIChild* active();

    int NumeroEcran() const override { return description_.numero; }
    const EnteteEcran& Entete() const override { return description_.entete; }
    const ScreenDescription& description() const { return description_; }
    ContexteEcran& Contexte() const override { return *contexte_; }
    HandlerTable& handlers() override { return handlers_; }
    bool modal() const override { return modal_; }
    bool EnInitialisation() const override { return initialising_; }
    bool EnConsultation() const override { return consultation_; }
    void FixeEnConsultation(bool consultation) override { consultation_ = consultation; }
    TMDIChildDeBase* EcranParent() const override { return parentScreen_; }
    std::vector<TMDIChildDeBase*> EcransFils() const override;
    void bringForward() override;
    QString title() const override { return windowTitle(); }
    void setTitle(const QString& title) override;
    int ContexteAide() const { return contexteAide_; }
    void FixeContexteAide(int contexte) { contexteAide_ = contexte; }

    // --- Fields

    // Those of the shown pages, in the order of the screen.
    std::vector<TEditChamps*> fields() const;
    TEditChamps* focusedField() const { return focused_; }
    TEditChamps* ChampListe(int noListe) const;
    TEditChamps* PremierChampFamille(int famille) const;
    // The first tab control, or the one that has this Numero.
    TCustomOngletFP* onglets(int numero = 0) const;
    // The first field of a class, such as a grid.
    template <class Control>
    Control* find() const
    {
        for (TEditChamps* field : fields()) {
            if (auto* control = dynamic_cast<Control*>(field))
                return control;
        }
        return nullptr;
    }
    // Sets `champ.donnee`; false, and no change, when no binder knows the field.
    bool bind(DescripteurChamp& champ);
    // The context's invisible fields; a screen that only borrows the context has none.
    std::vector<DescripteurChamp> attachedFields() const;
    ScreenBody& body() const { return *body_; }

    // --- Display

    void Reaffiche() override;
    void ActivePremierChamp() override;
    void ChangeEcran(int numero) override;
    // Makes this a window of modules. The screen that it was opened with stays on the left, usually
    // an explorer bar, and its context becomes the parent of the modules; that context declares its
    // handlers in its constructor. The current module is first sent its close command: false when
    // it stays. Then `create` makes the context of the next one, which shows screen `numero`.
    bool ChangeModule(int numero, const std::function<std::shared_ptr<ContexteEcran>()>& create);
    const JeuModes& modes() const { return modes_; }
    // Shows these families too, from now on.
    void AppliqueModes(const JeuModes& modes);
    // Redisplays only these families, once.
    void ReappliqueModes(const JeuModes& modes);
    // Another tab has just been selected.
    void pageShown();

    // --- Focus

    // Validates the focused field; false when it refuses to be left.
    bool leaveField();
    // Whether the command that is running came with a typed value that its field refused.
    bool valueRefused() const { return valueRefused_; }
    // Leaves the focused field and enters this one, as a click does.
    bool moveFocusTo(TEditChamps& field);
    // To the field that shows this value.
    void moveFocusTo(const ValueRef& value);
    // Tab and Shift+Tab.
    void focusNextField(bool forward = true);
    // Return, where nothing else takes it; false without such a button.
    bool pressDefaultButton();
    // The application offers these before the widget sees them. True: the screen took the event.
    bool interceptKey(QWidget& receiver, const QKeyEvent& event);
    bool interceptPress(QWidget& receiver);

    // --- Commands

    void TraiteCommande(Command command) override;
    void postCommand(Command command) override;
    ScreenAnswer TraiteRequeteEcran(int request);
    // What Esc and the close box do.
    void requestClose();
    // Sends a field its Validate event with this command, and acts on the answer.
    Answer fieldCommand(TEditChamps& field, int command);
    // A button that acts on the field of its own family.
    void fieldCommandFromButton(TEditChamps& button);
    void DeclareTouche(const QKeySequence& key, Command command);
    CommandStates& commands() const { return *commands_; }
    void AutoriseBouton(int numero, bool enabled);
    // Makes the buttons follow the states of their commands.
    void refreshButtons();
    // Tells the fields that a record of this file changed on another workstation.
    void Notification(int fichier);

    // --- Bars around the body, made by the screen decorator

    enum class Band { Menu, Top, Left, Bottom };
    void setBand(Band band, QWidget* widget);
    QWidget* band(Band band) const;

    // --- Life cycle, driven by OuvreEcran and the frame

    void InitFenetre(ScreenHost& host);
    void activate();
    void deactivate();
    void suspend(bool suspended);
    // Closes the screens opened from this one; false when one stays.
    bool PeutFermer();
    // Closes without asking the screen handler or the screens opened from this one.
    void FermeEcran(int result);
    // Keeps something, such as a reservation, until the window closes.
    void hold(std::shared_ptr<void> held) { held_.push_back(std::move(held)); }
    bool closed() const { return closed_; }
    int result() const { return result_; }
    // No handler of this screen is under way.
    bool idle() const { return depth_ == 0; }
    bool batchRunning() const { return batchRunning_; }
    // Whether the user asked the batch to stop since the last call.
    bool takeStopRequest() { return std::exchange(stopRequested_, false); }

    // Runs screen code: this screen is the running one, and no exception leaves.
    void run(const std::function<void()>& code);

protected:
    bool focusNextPrevChild(bool) override { return false; }

private:
    void buildBody();
    void prepare(const std::vector<TEditChamps*>& newFields);
    void runInit();
    void inheritHandlers();
    void showNewBody();
    void measure();
    void endModule();
    bool hasOwnScreenHandler(int number) const;
    void settle();
    void finish();
    static void updateActiveScreen();

    void redisplay(const JeuModes& modes, TEditChamps* spared = nullptr);
    void makeRoom();
    void display(TEditChamps& field);
    void runInvisibleField(TEditChamps& field);
    void runBatch(TEditChamps& field);
    void waitForRecord(TEditChamps& field);

    bool focusable(const TEditChamps& field) const;
    bool mayEnter(TEditChamps& field);
    const QLineEdit* focusedEmptyEdit() const;
    // Tells the user that the focused field refused to be left.
    void staysInField();
    bool enterNext(TEditChamps* from, bool forward);
    void setFocusedField(TEditChamps* field);
    TEditChamps* mainButton() const;
    TEditChamps* defaultButton() const; // the one that has the focus, else the main one
    void actOn(TEditChamps& field, Answer answer);
    void actOn(ScreenAnswer answer, int request);
    ScreenAnswer askHandler(ScreenCall& call);
    bool runKey(const QWidget& receiver, const QKeyEvent& event);

    ScreenDescription description_;
    std::shared_ptr<ContexteEcran> contexte_;
    std::shared_ptr<ContexteEcran> base_;                      // while a module is the context
    std::vector<std::shared_ptr<ContexteEcran>> endedModules_; // a handler of theirs may be running
    std::vector<std::shared_ptr<void>> held_;
    ScreenOptions options_;
    const HandlerTable* beneath_ = nullptr;
    HandlerTable handlers_;
    JeuModes modes_;
    QPointer<TMyMDIChild> parentScreen_;
    ScreenHost* host_ = nullptr;
    ScreenBody* body_ = nullptr;
    ScreenBody* side_ = nullptr;
    QBoxLayout* centre_ = nullptr;
    std::map<Band, QPointer<QWidget>> bands_;
    std::unique_ptr<CommandStates> commands_;
    std::map<QKeySequence, Command> keys_;
    QPointer<TEditChamps> focused_;
    QSize fitted_; // the most that its content has needed
    int contexteAide_ = 0;
    int result_ = resultatNonModal;
    int depth_ = 0; // calls to run() under way
    bool modal_;
    bool consultation_ = false;
    bool initialising_ = false;
    bool initialised_ = false; // between init and done
    bool batchRunning_ = false;
    bool stopRequested_ = false;
    bool focusLost_ = false; // a redisplay took the focused field away
    bool valueRefused_ = false;
    bool closed_ = false;
    bool released_ = false;
};

// Gives a screen its menus and bars, after its controls are built and after each ChangeEcran.
void setScreenDecorator(std::function<void(TMyMDIChild&)> decorator);

// Lets a long job repaint and notice Esc, a few times a second at most.
void keepWindowsAlive();

// Told of each screen that has just been displayed or has changed page; for tools and tests.
void setScreenObserver(std::function<void(TMyMDIChild&)> observer);
void notifyScreenObserver(TMyMDIChild& ecran);

} // namespace ravo
