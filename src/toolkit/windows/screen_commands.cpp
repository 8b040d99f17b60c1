// How a screen hands the user's commands to its handlers and acts on their answers.
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/screen_window.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

constexpr int firstOwnCommand = 200;  // those of every screen (save, close...) are below
constexpr int fonctionCommandes = 10; // the NoFonction of a list that has commands

// The field that the commands of the menus and of the toolbar are for.
TEditChamps* commandTarget(const TMyMDIChild& ecran, int command)
{
    TEditChamps* focused = ecran.focusedField();
    if (!focused || focused->descripteur().TypeChamp == FieldKind::Button)
        return ecran.body().firstList();
    if (focused->descripteur().TypeChamp == FieldKind::List || command == commandeZoom)
        return focused;

    // A filter that stands over a list would take "Créer" for a mere validation.
    for (TEditChamps* field : ecran.fields()) {
        const DescripteurChamp& champ = field->descripteur();
        if (champ.TypeChamp == FieldKind::List && champ.NoFonction == fonctionCommandes &&
            field->shown())
            return field;
    }
    return focused;
}

} // namespace

void TMyMDIChild::DeclareTouche(const QKeySequence& key, Command command)
{
    keys_[key] = command;
}

void TMyMDIChild::postCommand(Command command)
{
    const auto deliver = [this, command] { TraiteCommande(command); };
    QMetaObject::invokeMethod(this, deliver, Qt::QueuedConnection);
}

void TMyMDIChild::requestClose()
{
    if (batchRunning_)
        stopRequested_ = true;
    else if (Entete().MsgClose >= 0)
        TraiteCommande({Command::Screen, Entete().MsgClose});
}

void TMyMDIChild::TraiteCommande(Command command)
{
    if (batchRunning_) {
        stopRequested_ = stopRequested_ || command.number == Entete().MsgClose;
        return;
    }
    // The menus still show the commands of a minimised window: none may act on rows out of sight.
    const bool minimised = parentWidget() && parentWidget()->isMinimized();
    if (minimised && command.kind != Command::Request && command.number != Entete().MsgClose)
        return;
    run([&] {
        if (command.kind == Command::Field) {
            TEditChamps* target = commandTarget(*this, command.number);
            if (target && (target == focused_ || leaveField()))
                fieldCommand(*target, command.number);
            return;
        }
        for (TEditChamps* field : fields())
            field->AvantCommande();
        // What was typed and refused would be missing from what is saved, printed or calculated:
        // the user is back on its field, and only closing goes on. A field that is to be filled
        // refused his click on a row too: a command of the screen's own would take another row.
        const bool typed = focused_ && focused_->holdsInput();
        const bool lacks = focusedEmptyEdit() && command.number >= firstOwnCommand;
        const bool refused = command.kind == Command::Screen && !leaveField() && (typed || lacks);
        if (closed_)
            return;
        if (refused && command.number != Entete().MsgClose)
            return staysInField();
        const QScopedValueRollback known(valueRefused_, refused && typed);
        TraiteRequeteEcran(command.number);
    });
}

Answer TMyMDIChild::fieldCommand(TEditChamps& field, int command)
{
    Answer answer = Answer::No;
    run([&] {
        answer = field.PeutQuitter(command);
        if (!closed_)
            actOn(field, answer);
    });
    return answer;
}

void TMyMDIChild::actOn(TEditChamps& field, Answer answer)
{
    if (asksRedisplay(answer) || answer == Answer::RedisplayFirstField || body_->lagsBehindValues())
        Reaffiche();
    if (answer == Answer::Refill && body_->isLive(field))
        field.FixeEtat(answer);
    else if (answer == Answer::FirstField || answer == Answer::RedisplayFirstField)
        ActivePremierChamp();
    else if (answer == Answer::CloseScreen)
        postCommand({Command::Screen, Entete().MsgClose});
}

void TMyMDIChild::fieldCommandFromButton(TEditChamps& button)
{
    run([&] {
        const DescripteurChamp& champ = button.descripteur();
        TEditChamps* target = focused_;
        if (TEditChamps* list = champ.NoListe != 0 ? ChampListe(champ.NoListe) : nullptr)
            target = list;
        else if (!target || target->descripteur().TypeChamp == FieldKind::Button ||
                 target->descripteur().Famille != champ.Famille)
            target = PremierChampFamille(champ.Famille);
        if (target && target->descripteur().TypeChamp != FieldKind::Button && moveFocusTo(*target))
            fieldCommand(*target, champ.Message);
    });
}

bool TMyMDIChild::hasOwnScreenHandler(int number) const
{
    const auto declares = [&](const std::shared_ptr<ContexteEcran>& contexte) {
        return contexte && contexte->isOpen() && &contexte->ecran() == this &&
               contexte->ownHandlers().declaresScreen(number);
    };
    return handlers_.declaresScreen(number) || declares(contexte_) || declares(base_);
}

ScreenAnswer TMyMDIChild::askHandler(ScreenCall& call)
{
    // Another screen's handler is used only when the file asks for it by number: the OK of a small
    // dialog must not save the record screen under it.
    const int number = Entete().ExitEcran;
    if (!description_.root.has("ExitEcran") && !hasOwnScreenHandler(number))
        return ScreenAnswer::Close;
    try {
        return handlers_.callScreen(number, call);
    } catch (const EQNBase&) {
        throw;
    } catch (const std::exception& failure) {
        throw EQNFinSaisie(QString::fromUtf8(failure.what()), NumeroEcran(), call.request);
    }
}

ScreenAnswer TMyMDIChild::TraiteRequeteEcran(int request)
{
    ScreenAnswer answer = ScreenAnswer::Nothing;
    run([&] {
        ScreenCall call{request, focused_ ? focused_->descripteur().Famille : 0};
        answer = askHandler(call);
        if (answer != ScreenAnswer::AskAgain)
            return actOn(answer, call.request);
        ScreenCall confirmation{requeteConfirmation, call.famille};
        actOn(askHandler(confirmation), call.request);
    });
    return answer;
}

void TMyMDIChild::actOn(ScreenAnswer answer, int request)
{
    if (closed_)
        return;
    switch (answer) {
    case ScreenAnswer::Stay:
        if (focused_ && active() == this)
            focused_->PrendFocus();
        break;
    case ScreenAnswer::Close:
        if (PeutFermer())
            FermeEcran(request);
        break;
    case ScreenAnswer::Redisplay:
    case ScreenAnswer::RedisplayRefocus:
        Reaffiche();
        if (const QPointer kept = focused_; !kept || answer == ScreenAnswer::RedisplayRefocus) {
            ActivePremierChamp();
            if (kept && focusable(*kept))
                setFocusedField(kept);
        } else if (active() == this) {
            kept->PrendFocus();
        }
        break;
    case ScreenAnswer::RedisplayFirstField:
        Reaffiche();
        [[fallthrough]];
    case ScreenAnswer::FirstField:
        ActivePremierChamp();
        break;
    default:
        break;
    }
}

void TMyMDIChild::AutoriseBouton(int numero, bool enabled)
{
    for (TEditChamps* field : body_->allFields()) {
        DescripteurChamp& champ = field->descripteur();
        if (champ.TypeChamp == FieldKind::Button && champ.Message == numero)
            champ.set(FieldFlag::Enabled, enabled);
    }
    commands_->setEnabled(numero, enabled);
}

void TMyMDIChild::refreshButtons()
{
    for (TEditChamps* field : fields()) {
        const DescripteurChamp& champ = field->descripteur();
        if (champ.TypeChamp != FieldKind::Button)
            continue;
        field->setEnabled(champ.has(FieldFlag::Enabled) && commands_->available(champ.Message));
        field->setHidden(!field->shown() || commands_->removed(champ.Message));
    }
}

void TMyMDIChild::Notification(int fichier)
{
    run([&] {
        for (TEditChamps* field : fields())
            field->Notification(fichier);
    });
}

} // namespace ravo
