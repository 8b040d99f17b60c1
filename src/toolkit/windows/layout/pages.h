// The controls that show one page at a time: tabs, and pages chosen by a value.
#pragma once

#include "core/forms/screen_description.h"

#include <QWidget>

#include <vector>

class QStackedWidget;
class QTabBar;

namespace ravo {

class TMyMDIChild;

class ScreenPage : public QWidget {
public:
    ScreenPage(const ScreenItem& item, const ScreenPage* outer) : item_(item), outer_(outer) {}

    const ScreenItem& item() const { return item_; }
    // Shown, and so are the pages around it. Only then do its fields get events.
    bool live() const { return current_ && (!outer_ || outer_->live()); }
    void setCurrent(bool current) { current_ = current; }

private:
    const ScreenItem& item_;
    const ScreenPage* outer_;
    bool current_ = false;
};

class TPageEcran : public QWidget {
public:
    TPageEcran(TMyMDIChild& ecran, const ScreenItem& item);

    virtual void addPage(ScreenPage* page);
    const ScreenItem& item() const { return item_; }

protected:
    void AffichePageIndex(int index);

    TMyMDIChild& ecran_;
    const ScreenItem& item_;
    QStackedWidget* stack_;
    std::vector<ScreenPage*> pages_;
    int shown_ = -1;
};

class TListEcran : public TPageEcran {
public:
    TListEcran(TMyMDIChild& ecran, const ScreenItem& item);

    // A value that has no page leaves the previous page there.
    void follow();
    bool lags() const;

private:
    int wantedPage() const;
    void alignWithFormAround();
};

// Tabs are counted from 0 in the order of the file, hidden ones included.
class TCustomOngletFP : public TPageEcran {
public:
    TCustomOngletFP(TMyMDIChild& ecran, const ScreenItem& item);

    void addPage(ScreenPage* page) override;
    int numero() const { return item_.champ.Numero; }
    QTabBar& bar() const { return *bar_; }

    int NombreOnglets() const { return int(pages_.size()); }
    int OngletCourant() const { return selected_; }
    // Selects a tab and shows its page, without asking the focused field or sending its command.
    void SelectionneOnglet(int index);
    void MasqueOnglet(int index);
    QString TexteOnglet(int index) const;
    void FixeTexteOnglet(int index, const QString& text);
    // The user's name for it, which prevails; an empty one gives the tab its own back.
    void RenommeOnglet(int index, const QString& name);

    // What a click does, and Ctrl+Tab.
    void choose(int index);
    void step(bool forward);
    // Asks the context once, after its first init.
    void askWhichTabsShow();

private:
    void select(int index);
    void leaveHiddenTab();

    struct Noms {
        QString propre;
        QString choisi;
    };

    QTabBar* bar_;
    std::vector<Noms> noms_;
    int selected_ = -1;
    bool asked_ = false;
};

} // namespace ravo
