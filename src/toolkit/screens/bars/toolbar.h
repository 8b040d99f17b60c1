// A toolbar. Its buttons are the actions of menu rows, so a command that is greyed or removed is so
// everywhere at once.
#pragma once

#include "toolkit/screens/bars/bar_definitions.h"
#include "toolkit/screens/bars/menu_builder.h"

#include <QToolBar>

namespace ravo {

class TToolbar : public QToolBar {
public:
    // A code-table combo sends its command plus 256 times the rank of the choice; an edit sends its
    // field command at each keystroke.
    using Send = std::function<void(Command)>;

    TToolbar(const BarDefinition& definition, ActionSource actionOf, Send send = {},
             QWidget* parent = nullptr);

    // A menu at the end of the bar, for a screen that has no menu bar.
    void addMenuButton(QMenu& menu);

    // What is typed in the edit that sends this command.
    QString TexteSaisi(int command) const;
    void MontreCombo(bool shown, EntreeOutil::Kind kind, int table);

protected:
    void actionEvent(QActionEvent* event) override;

private:
    void addTool(const EntreeOutil& tool);
    void addButton(const EntreeOutil& tool);
    QWidget* menuCombo(int menu);
    QWidget* codeCombo(int table);
    QWidget* edit(int command);
    void hideIdleSeparators();

    std::vector<LigneMenu> rows_;
    ActionSource actionOf_;
    Send send_;
    std::map<std::pair<EntreeOutil::Kind, int>, QAction*> controls_;
};

} // namespace ravo
