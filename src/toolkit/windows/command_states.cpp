#include "toolkit/windows/command_states.h"

#include "toolkit/windows/screen_window.h"

#include <QAction>

namespace ravo {

CommandStates::State& CommandStates::state(int number)
{
    const auto [entry, isNew] = states_.try_emplace(number);
    if (isNew)
        entry->second.enabled = enabledByDefault_ || number == ecran_.Entete().MsgClose;
    return entry->second;
}

void CommandStates::apply(const State& state)
{
    for (const auto& [kind, action] : state.actions) {
        action->setVisible(!state.removed);
        action->setEnabled((state.enabled && !state.withheld) || state.fixed);
        action->setCheckable(state.checkable && !state.fixed);
        action->setChecked(state.checked);
        if (state.text.isEmpty())
            continue;
        action->setText(state.text);
        action->setIconText(state.text); // on the toolbars
    }
}

QAction* CommandStates::action(Command command)
{
    State& known = state(command.number);
    QAction*& action = known.actions[command.kind];
    if (action)
        return action;
    action = new QAction(&ecran_);
    QObject::connect(action, &QAction::triggered, &ecran_, [this, command] {
        apply(state(command.number)); // only the screen checks a command
        ecran_.TraiteCommande(command);
    });
    apply(known);
    return action;
}

void CommandStates::setFixed(int number)
{
    state(number).fixed = true;
    apply(state(number));
}

void CommandStates::setEnabled(int number, bool enabled)
{
    if (number == toutesCommandes) {
        enabledByDefault_ = enabled;
        // Whatever else is greyed, the user can still leave.
        for (auto& [each, known] : states_) {
            known.enabled = enabled || each == ecran_.Entete().MsgClose;
            apply(known);
        }
    } else {
        state(number).enabled = enabled;
        apply(state(number));
    }
    ecran_.refreshButtons();
}

void CommandStates::setChecked(int number, bool checked)
{
    State& known = state(number);
    known.checkable = true;
    known.checked = checked;
    apply(known);
}

void CommandStates::setRemoved(int number, bool removed)
{
    state(number).removed = removed;
    apply(state(number));
    ecran_.refreshButtons();
}

void CommandStates::setWithheld(int number, bool withheld)
{
    state(number).withheld = withheld;
    apply(state(number));
    ecran_.refreshButtons();
}

void CommandStates::setText(int number, const QString& text)
{
    if (text.isEmpty())
        return;
    state(number).text = text;
    apply(state(number));
}

void CommandStates::reset()
{
    enabledByDefault_ = true;
    for (auto& [number, known] : states_) {
        known.enabled = true;
        known.checked = known.removed = known.withheld = false;
        apply(known);
    }
}

bool CommandStates::available(int number) const
{
    const auto known = states_.find(number);
    if (known == states_.end())
        return enabledByDefault_ || number == ecran_.Entete().MsgClose;
    const State& state = known->second;
    return ((state.enabled && !state.withheld) || state.fixed) && !state.removed;
}

bool CommandStates::removed(int number) const
{
    return states_.contains(number) && states_.at(number).removed;
}

void MENU_ActiveCommande(bool active, int commande)
{
    if (TMyMDIChild* ecran = TMyMDIChild::current())
        ecran->commands().setEnabled(commande, active);
}

void MENU_CocheCommande(bool cochee, int commande)
{
    if (TMyMDIChild* ecran = TMyMDIChild::current())
        ecran->commands().setChecked(commande, cochee);
}

void MENU_RetireCommande(bool retiree, int commande)
{
    if (TMyMDIChild* ecran = TMyMDIChild::current())
        ecran->commands().setRemoved(commande, retiree);
}

void MENU_RenommeCommande(const QString& texte, int commande)
{
    if (TMyMDIChild* ecran = TMyMDIChild::current())
        ecran->commands().setText(commande, texte);
}

} // namespace ravo
