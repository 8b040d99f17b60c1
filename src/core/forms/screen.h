// An open screen as its handlers see it, without its widgets.
#pragma once

#include "core/forms/handler_tables.h"

#include <QString>

#include <vector>

namespace ravo {

class ContexteEcran;
struct EnteteEcran;

// Something the user asks of a screen, from a menu, a toolbar, a button or a key.
struct Command {
    enum Kind {
        Screen,  // validates the focused field, then goes to the screen handler
        Field,   // Validate event of the focused field, with the number as work word
        Request, // goes straight to the screen handler
    };
    Kind kind = Screen;
    int number = 0;

    bool operator==(const Command&) const = default;
};

class TMDIChildDeBase {
public:
    virtual ~TMDIChildDeBase() = default;

    virtual int NumeroEcran() const = 0;
    virtual const EnteteEcran& Entete() const = 0;
    virtual ContexteEcran& Contexte() const = 0;
    virtual HandlerTable& handlers() = 0;
    virtual bool modal() const = 0;
    virtual bool EnInitialisation() const = 0;
    virtual bool EnConsultation() const = 0;
    virtual void FixeEnConsultation(bool consultation) = 0;

    // The screen this one was opened from, and those opened from this one that are still open.
    virtual TMDIChildDeBase* EcranParent() const = 0;
    virtual std::vector<TMDIChildDeBase*> EcransFils() const = 0;
    virtual void bringForward() = 0;

    virtual QString title() const = 0;
    virtual void setTitle(const QString& title) = 0;

    // Binds the fields again, asks each for its display state and shows its value.
    virtual void Reaffiche() = 0;
    virtual void ActivePremierChamp() = 0;
    // Shows another screen in the same window, with the same context and handlers.
    virtual void ChangeEcran(int numero) = 0;

    virtual void TraiteCommande(Command command) = 0;
    // The same, once the running handler has returned.
    virtual void postCommand(Command command) = 0;
};

// The screen whose handler is running; none between two handlers.
TMDIChildDeBase* FenetreEnTraitement();

// The topmost modal screen, else the active window of the workspace.
TMDIChildDeBase* EcranActif();
void FixeEcranActif(TMDIChildDeBase* ecran);

// The screen that a service called from a handler acts on: the running one, else the active one.
TMDIChildDeBase* EcranCourant();

// Brackets every call into a screen's code. A null screen stands for the program itself.
class RunningScreen {
public:
    explicit RunningScreen(TMDIChildDeBase* ecran);
    ~RunningScreen();
    RunningScreen(const RunningScreen&) = delete;
    RunningScreen& operator=(const RunningScreen&) = delete;

private:
    friend TMDIChildDeBase* FenetreEnTraitement();
    friend TMDIChildDeBase* EcranCourant();

    TMDIChildDeBase* ecran_;
    const RunningScreen* outer_;
    HandlerScope scope_;
};

} // namespace ravo
