#include "toolkit/screens/bars/toolbar.h"

#include "core/forms/user_settings.h"
#include "core/platform/switches.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"

#include <QActionEvent>
#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QToolButton>

#include <algorithm>

namespace ravo {

TToolbar::TToolbar(const BarDefinition& definition, ActionSource actionOf, Send send,
                   QWidget* parent)
    : QToolBar(parent), actionOf_(std::move(actionOf)), send_(std::move(send))
{
    setMovable(false);
    setIconSize(interfaceSettings().LargeBitmap ? QSize(32, 32) : QSize(22, 22));
    setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    for (const int menu : definition.menus)
        std::ranges::copy(commandRows(menu), std::back_inserter(rows_));
    for (const EntreeOutil& tool : definition.tools)
        addTool(tool);
}

void TToolbar::addTool(const EntreeOutil& tool)
{
    QWidget* control = nullptr;
    switch (tool.kind) {
    case EntreeOutil::Button:
    case EntreeOutil::IconButton:
        return addButton(tool);
    case EntreeOutil::Separator:
        addSeparator();
        return;
    case EntreeOutil::Stretch:
        control = new QWidget;
        control->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        break;
    case EntreeOutil::MenuCombo:
        control = menuCombo(tool.number);
        break;
    case EntreeOutil::CodeCombo:
        control = codeCombo(tool.number);
        break;
    case EntreeOutil::Edit:
        control = edit(tool.number);
        break;
    }
    controls_[{tool.kind, tool.number}] = addWidget(control);
}

void TToolbar::addButton(const EntreeOutil& tool)
{
    const auto row = std::ranges::find(rows_, tool.number,
                                       [](const LigneMenu& each) { return each.command.number; });
    QAction* action = row == rows_.end() ? nullptr : actionOf_(*row);
    if (!action)
        return;
    if (ParametrePresent(u"/TOOLS"))
        action->setToolTip(QString("Identifiant = %1 %2").arg(tool.number).arg(row->plainLabel()));
    addAction(action);

    auto* button = qobject_cast<QToolButton*>(widgetForAction(action));
    if (tool.kind == EntreeOutil::IconButton)
        button->setToolButtonStyle(Qt::ToolButtonIconOnly);
    if (tool.dropDown == 0)
        return;
    auto* dropDown = new QMenu(button);
    for (const int menu : numberList(programText(textKey(u"TBD", tool.dropDown, 3))))
        fillMenu(*dropDown, menu, actionOf_);
    button->setMenu(dropDown);
    button->setPopupMode(QToolButton::MenuButtonPopup);
}

QWidget* TToolbar::menuCombo(int menu)
{
    auto* combo = new QComboBox;
    combo->setFocusPolicy(Qt::NoFocus);
    combo->setToolTip(menuDefinition(menu).title.remove('&'));
    std::vector<QAction*> actions;
    for (const LigneMenu& row : commandRows(menu)) {
        if (QAction* action = actionOf_(row))
            actions.push_back(action);
    }
    const auto refill = [combo, actions] {
        QVariant chosen = combo->currentData();
        combo->clear();
        for (QAction* action : actions) {
            if (action->isChecked())
                chosen = QVariant::fromValue(action);
            if (action->isVisible())
                combo->addItem(action->text().section('\t', 0, 0).remove('&'),
                               QVariant::fromValue(action));
        }
        combo->setCurrentIndex(std::max(0, combo->findData(chosen)));
    };
    for (QAction* action : actions)
        connect(action, &QAction::changed, combo, refill);
    refill();
    connect(combo, &QComboBox::activated, this,
            [combo] { combo->currentData().value<QAction*>()->trigger(); });
    return combo;
}

QWidget* TToolbar::codeCombo(int table)
{
    auto* combo = new QComboBox;
    combo->setFocusPolicy(Qt::NoFocus);
    const CodeTable choices = codeTable(table);
    combo->setToolTip(choices.title.section(';', 0, 0));
    for (const CodeTable::Entry& entry : choices.entries)
        combo->addItem(LibelleCodeTable(table, entry.code));
    const int command = choices.title.section(";M", 1).remove(';').toInt();
    connect(combo, &QComboBox::activated, this, [this, command](int rank) {
        send_({Command::Screen, command + 256 * rank});
    });
    return combo;
}

QWidget* TToolbar::edit(int command)
{
    auto* field = new QLineEdit;
    field->setClearButtonEnabled(true);
    field->setMaximumWidth(fontMetrics().averageCharWidth() * 32);
    for (const LigneMenu& row : rows_) {
        if (row.command.number == command)
            field->setPlaceholderText(row.plainLabel());
    }
    connect(field, &QLineEdit::textEdited, this, [this, command] {
        send_({Command::Field, command});
    });
    return field;
}

void TToolbar::addMenuButton(QMenu& menu)
{
    if (!controls_.contains({EntreeOutil::Stretch, 0}))
        addTool({EntreeOutil::Stretch});
    insertAction(controls_.at({EntreeOutil::Stretch, 0}), menu.menuAction());
    auto* button = qobject_cast<QToolButton*>(widgetForAction(menu.menuAction()));
    button->setPopupMode(QToolButton::InstantPopup);
}

QString TToolbar::TexteSaisi(int command) const
{
    const auto found = controls_.find({EntreeOutil::Edit, command});
    if (found == controls_.end())
        return {};
    return static_cast<QLineEdit*>(widgetForAction(found->second))->text();
}

void TToolbar::MontreCombo(bool shown, EntreeOutil::Kind kind, int table)
{
    if (const auto found = controls_.find({kind, table}); found != controls_.end())
        found->second->setVisible(shown);
}

void TToolbar::actionEvent(QActionEvent* event)
{
    QToolBar::actionEvent(event);
    if (event->type() != QEvent::ActionRemoved && !event->action()->isSeparator())
        hideIdleSeparators();
}

// A separator shows only between two tools that do.
void TToolbar::hideIdleSeparators()
{
    const auto stretch = controls_.find({EntreeOutil::Stretch, 0});
    QAction* pending = nullptr;
    bool afterTool = false;
    QList<QAction*> wanted;
    for (QAction* action : actions()) {
        if (action->isSeparator()) {
            pending = afterTool ? action : nullptr;
        } else if (action->isVisible()) {
            afterTool = stretch == controls_.end() || action != stretch->second;
            wanted << (afterTool ? pending : nullptr);
            pending = nullptr;
        }
    }
    for (QAction* action : actions()) {
        if (action->isSeparator())
            action->setVisible(wanted.contains(action));
    }
}

} // namespace ravo
