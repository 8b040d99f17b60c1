// The explorer bar: groups of links beside a screen's pages, read from records "GEB" and "GE" (see
// data/menus/README.md). Its owner finds it with `find<TQNExplorerBar>()` in its init, and sets the
// members below.
//
// The field's value is the page of the selected link, so a <Pages> bound to the same value follows.
#pragma once

#include "toolkit/windows/field_control.h"

#include <functional>

class QTreeWidget;
class QTreeWidgetItem;

namespace ravo {

struct LienExplorateur {
    QString title;
    QString icon;
    int command = 0;
    int page = 0; // 0: the link only tells its owner
    int option = 0;
    bool always = false; // acts at each click, and is never shown as selected
};

class TQNExplorerBar : public TEditChamps {
public:
    TQNExplorerBar(TMyMDIChild& ecran, const ScreenItem& item);

    int numero; // of the "GEB" record; the field's Numero at first
    int commandeInitiale = 0;
    bool unSeulGroupeOuvert = true;

    // Asked before a link is selected; false refuses it.
    std::function<bool(const LienExplorateur&)> ActiveLien;
    // False leaves out the links of an option.
    std::function<bool(int option)> FiltreOption;
    // False greys a link.
    std::function<bool(int command)> LienDisponible;
    // May change a link's title and icon.
    std::function<void(LienExplorateur&)> MetAJourLien;

    // Asks LienDisponible and MetAJourLien again; each redisplay of the screen does too.
    void MetAJourEtats();
    // The next redisplay reads the links again.
    void Vide();
    // As a click on the link of that command.
    bool select(int command);
    int selectedCommand() const;
    // Ctrl+Page Down and Up; with Shift, by group.
    void Navigue(bool forward, bool byGroup);

    void Actualise() override;
    void FixeEtat(Answer state) override;
    bool AccepteFocus() const override { return false; }
    bool focusOnClick() const override { return false; }
    bool showsOwnCaption() const override { return true; }

private:
    struct Link {
        LienExplorateur definition;
        QTreeWidgetItem* item;
    };

    void Charge();
    void ChargeGroupe(int group);
    void SelectionInitiale();
    void clicked(QTreeWidgetItem* item);
    bool activate(int link);
    void showSelection();

    QTreeWidget* tree_;
    QLabel* header_;
    std::vector<Link> links_;
    int selected_ = -1;
    bool loaded_ = false;
};

} // namespace ravo
