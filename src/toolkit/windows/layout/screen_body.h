// The controls of one screen, laid out as its file says.
#pragma once

#include "core/forms/screen_description.h"

#include <QWidget>

#include <map>
#include <set>
#include <vector>

class QLabel;
class QScrollArea;

namespace ravo {

class ScreenPage;
class TCustomOngletFP;
class TEditChamps;
class TListEcran;
class TMyMDIChild;
class TStatic2;

class ScreenBody : public QWidget {
public:
    explicit ScreenBody(TMyMDIChild& ecran);
    void build();

    const std::vector<TEditChamps*>& allFields() const { return fields_; }
    // Those that stand in no page, or in a shown one.
    std::vector<TEditChamps*> liveFields() const;
    bool isLive(const TEditChamps& field) const;
    // Those that have come into view since the last call.
    std::vector<TEditChamps*> takeNewFields();
    TEditChamps* firstList() const;

    const std::vector<TStatic2*>& sentences() const { return texts_; }
    const std::vector<TCustomOngletFP*>& allTabs() const { return tabs_; }
    TCustomOngletFP* tabs(int numero) const;
    // The innermost tabs around a field, else the screen's first ones.
    TCustomOngletFP* tabsAround(const TEditChamps* field) const;

    // Shows the pages that values choose, and answers the fields that this brings into view.
    std::vector<TEditChamps*> followValues();
    bool lagsBehindValues() const;
    // Updates the bound texts, and hides the blocks that have nothing left to show. Answers whether
    // a text needs more room than before.
    bool refresh();
    // The page or the part of the screen within which a control may be moved.
    QWidget* areaOf(const QWidget& control) const;
    void scrollTo(TEditChamps& field);
    // A strip above the fields, for a state that the user must notice; empty removes it.
    void showNotice(const QString& text);
    QString notice() const;

    // Items that could not be given a control.
    const std::vector<const ScreenItem*>& unbuilt() const { return unbuilt_; }

    QSize sizeHint() const override;

private:
    friend class LayoutBuilder;

    // A widget that shows as long as one of these fields does.
    struct Follower {
        QWidget* widget;
        std::vector<TEditChamps*> fields;
    };

    TMyMDIChild& ecran_;
    ScreenItem root_;
    QScrollArea* scroller_ = nullptr;
    QLabel* notice_ = nullptr;
    std::vector<TEditChamps*> fields_;
    std::map<const TEditChamps*, ScreenPage*> pageOf_;
    std::set<const TEditChamps*> seen_;
    std::vector<TCustomOngletFP*> tabs_;
    std::vector<TListEcran*> pageLists_;
    std::vector<TStatic2*> texts_;
    std::vector<Follower> followers_;
    std::vector<const ScreenItem*> unbuilt_;
};

} // namespace ravo
