// The tree field: each level is a list whose row procedure describes its rows as nodes (see
// forms/lists/tree_nodes.h).
#pragma once

#include "core/forms/lists/tree_nodes.h"
#include "core/forms/screen.h"
#include "toolkit/windows/field_control.h"

#include <QHash>

class QTreeWidget;
class QTreeWidgetItem;

namespace ravo {

class TList2;

// Events of a tree's handler; CTLTREEV_NoeudCourant() is the node.
constexpr FieldEvent noeudChoisi = FieldEvent::Print3;
constexpr FieldEvent bulleDemandee = FieldEvent::Print4; // the handler may fill in the node's tip

class TTreeVChamp : public TEditChamps {
public:
    TTreeVChamp(TMyMDIChild& ecran, const ScreenItem& item);

    void FixeActivation(Command command) { activation_ = command; }
    // Null when no node is selected.
    const DescriptionNoeud* NoeudChoisi() const;
    QTreeWidget& view() const { return *view_; }

    void FixeEtat(Answer state) override;
    Answer PeutQuitter(int command = 0) override;
    bool AccepteFocus() const override;
    bool usesKey(const QKeyEvent& event) const override;

protected:
    // The levels of the tree; by default the screen's list of the field's number.
    virtual std::shared_ptr<DescripteurListe> levels() const;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    class Node;

    // Runs screen code; nothing while some is already running for the tree.
    void walking(const std::function<void()>& code);
    std::optional<DescripteurListe> levelUnder(const Node* parent) const;

    void Remplit();
    void AjouteEnfants(Node* parent, int depth);
    void addNode(Node* parent, DescriptionNoeud description, bool first, int depth);
    void RafraichitNoeud(Node& node);
    void restoreState(QTreeWidgetItem& parent);
    void RechargeNoeud(Node& node);

    void chosen(Node& node);
    void opened(Node& node, bool open);
    QString tip(Node& node);
    void Active();
    TList2* mainList() const;

    QTreeWidget* view_;
    Command activation_;
    // Nodes are made anew at each fill, so the user's choices are kept by path.
    QHash<QString, bool> openedByUser_;
    QString chosenByUser_;
    int nodesListedAtOnce_ = 0;
    bool busy_ = false;
};

// A tree of the message records "<prefix>A", "<prefix>B"..., each "label;M<command>".
class TTreeVChampFTxt : public TTreeVChamp {
public:
    enum class Source {
        Menu,   // "D<nnnn>": a node sends its command
        Onglet, // "ON<nnn>": likewise
        Scroll, // "S<nnnn>": a node stores its rank, which chooses a page
    };
    TTreeVChampFTxt(TMyMDIChild& ecran, const ScreenItem& item, Source source);

protected:
    std::shared_ptr<DescripteurListe> levels() const override { return levels_; }

private:
    struct Entry {
        QString label;
        int rank;
        int command;
    };
    void ActiveNoeud(const Entry& entry);

    Source source_;
    std::vector<Entry> entries_;
    std::shared_ptr<DescripteurListe> levels_;
};

} // namespace ravo
