#include "toolkit/screens/bars/explorer_bar.h"

#include "core/runtime/texts.h"
#include "toolkit/screens/bars/menu_catalogue.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/look/colours.h"
#include "toolkit/windows/screen_window.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QScrollBar>
#include <QShortcut>
#include <QTimer>
#include <QTreeWidget>

#include <algorithm>

namespace ravo {
namespace {

constexpr int widthInCharacters = 26;

QString optionOf(const QString& text, char letter)
{
    return text.section(QString(';') + letter, 1).section(';', 0, 0);
}

// The bar decides what is selected: the tree only reports clicks.
class LinkTree : public QTreeWidget {
public:
    std::function<void(QTreeWidgetItem*)> onClick;

    LinkTree()
    {
        setHeaderHidden(true);
        setRootIsDecorated(false);
        setIndentation(10);
        setFocusPolicy(Qt::NoFocus);
        setFrameShape(QFrame::NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        // A pale selection, on which the dark strokes of the icons still show.
        setStyleSheet(QString("QTreeView { selection-background-color: %1; }"
                              "QTreeView::item { padding: 3px 0; }"
                              "QTreeView::item:selected { background: %1; color: %2; }")
                          .arg(Colour::accentWash.name(), Colour::heading.name()));
    }

protected:
    void mousePressEvent(QMouseEvent*) override {}
    void mouseMoveEvent(QMouseEvent*) override {}
    void mouseDoubleClickEvent(QMouseEvent*) override {}
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        if (QTreeWidgetItem* item = itemAt(event->pos()); item && event->button() == Qt::LeftButton)
            onClick(item);
    }
};

} // namespace

TQNExplorerBar::TQNExplorerBar(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), numero(std::max(item.champ.Numero, 1)), header_(new QLabel)
{
    auto* tree = new LinkTree;
    tree->onClick = [this](QTreeWidgetItem* link) { clicked(link); };
    tree_ = tree;

    auto* pane = new QFrame;
    pane->setFrameShape(QFrame::StyledPanel);
    // A scroll bar takes no room from the texts, nor moves the page beside them as it comes.
    pane->setFixedWidth(fontMetrics().averageCharWidth() * widthInCharacters +
                        tree_->verticalScrollBar()->sizeHint().width());
    pane->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    auto* layout = new QVBoxLayout(pane);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    header_->setStyleSheet("font-weight: bold; padding: 8px;");
    layout->addWidget(header_);
    layout->addWidget(tree_);
    setEditor(pane);

    for (const bool forward : {true, false}) {
        for (const bool byGroup : {true, false}) {
            const auto modifiers = byGroup ? Qt::CTRL | Qt::SHIFT : Qt::Modifiers(Qt::CTRL);
            auto* key =
                new QShortcut(modifiers | (forward ? Qt::Key_PageDown : Qt::Key_PageUp), &ecran);
            key->setContext(Qt::WidgetWithChildrenShortcut);
            connect(key, &QShortcut::activated, this, [=, this] { Navigue(forward, byGroup); });
            connect(this, &QObject::destroyed, key, &QObject::deleteLater);
        }
    }
}

void TQNExplorerBar::Actualise()
{
    if (std::exchange(loaded_, true))
        return;
    Charge();
    SelectionInitiale();
}

void TQNExplorerBar::FixeEtat(Answer)
{
    if (loaded_)
        MetAJourEtats();
}

void TQNExplorerBar::Vide()
{
    links_.clear();
    tree_->clear();
    selected_ = -1;
    loaded_ = false;
}

void TQNExplorerBar::Charge()
{
    const QString record = programText(textKey(u"GEB", numero, 3));
    header_->setText(optionOf(record, 'L'));
    header_->setHidden(header_->text().isEmpty());
    for (const int group : numberList(record))
        ChargeGroupe(group);
    MetAJourEtats();
}

void TQNExplorerBar::ChargeGroupe(int group)
{
    const QString key = textKey(u"GE", group, 3);
    if (!hasProgramText(key))
        return;
    auto* heading = new QTreeWidgetItem(tree_, {programText(key).section(';', 0, 0)});
    QFont bold = font();
    bold.setBold(true);
    heading->setFont(0, bold);
    heading->setBackground(0, palette().window());
    for (const auto& [linkKey, text] : programTextsWithPrefix(key)) {
        const LienExplorateur link{text.section(';', 0, 0),     optionOf(text, 'B'),
                                   optionOf(text, 'M').toInt(), optionOf(text, 'E').toInt(),
                                   optionOf(text, 'O').toInt(), text.contains(";A;")};
        if (!linkKey.endsWith(' ') && (!FiltreOption || FiltreOption(link.option)))
            links_.push_back({link, new QTreeWidgetItem(heading)});
    }
    heading->setHidden(heading->childCount() == 0);
    heading->setExpanded(!unSeulGroupeOuvert);
}

void TQNExplorerBar::MetAJourEtats()
{
    for (const Link& link : links_) {
        LienExplorateur shown = link.definition;
        if (MetAJourLien)
            MetAJourLien(shown);
        link.item->setText(0, shown.title);
        link.item->setIcon(0, icon(shown.icon));
        link.item->setDisabled(LienDisponible && !LienDisponible(shown.command));
    }
    showSelection();
}

void TQNExplorerBar::SelectionInitiale()
{
    for (int link = 0; link < std::ssize(links_); ++link) {
        if (links_[link].definition.command == commandeInitiale && activate(link))
            return;
    }
    for (int link = 0; link < std::ssize(links_); ++link) {
        if (!links_[link].definition.always && activate(link))
            return;
    }
}

bool TQNExplorerBar::activate(int link)
{
    const LienExplorateur definition = links_[link].definition;
    bool accepted = !links_[link].item->isDisabled();
    if (accepted && ActiveLien)
        ecran().run([&] { accepted = ActiveLien(definition); });
    if (!accepted || definition.always)
        return accepted;
    selected_ = link;
    if (definition.page != 0)
        donnee().setNumber(definition.page);
    QTreeWidgetItem* group = links_[link].item->parent();
    if (unSeulGroupeOuvert)
        tree_->collapseAll();
    group->setExpanded(true);
    showSelection();
    return true;
}

void TQNExplorerBar::showSelection()
{
    for (int group = 0; group < tree_->topLevelItemCount(); ++group) {
        QTreeWidgetItem* heading = tree_->topLevelItem(group);
        heading->setIcon(0, icon(heading->isExpanded() ? "arrow-down" : "arrow-right"));
    }
    tree_->clearSelection();
    if (selected_ >= 0)
        links_[selected_].item->setSelected(true);
}

void TQNExplorerBar::clicked(QTreeWidgetItem* item)
{
    const auto link = std::ranges::find(links_, item, &Link::item);
    if (link != links_.end()) {
        select(link->definition.command);
        return;
    }
    const bool opening = unSeulGroupeOuvert || !item->isExpanded();
    if (unSeulGroupeOuvert)
        tree_->collapseAll();
    item->setExpanded(opening);
    showSelection();
}

bool TQNExplorerBar::select(int command)
{
    const auto link = std::ranges::find(links_, command,
                                        [](const Link& each) { return each.definition.command; });
    const int rank = int(link - links_.begin());
    if (link == links_.end() || rank == selected_)
        return rank == selected_;
    const QPointer<TMyMDIChild> screen = &ecran();
    if (!screen->leaveField() || !activate(rank))
        return false;
    if (screen && !screen->closed()) {
        screen->Reaffiche();
        screen->ActivePremierChamp();
    }
    return true;
}

int TQNExplorerBar::selectedCommand() const
{
    return selected_ < 0 ? 0 : links_[selected_].definition.command;
}

void TQNExplorerBar::Navigue(bool forward, bool byGroup)
{
    const int count = int(links_.size());
    for (int step = 1; selected_ >= 0 && step < count; ++step) {
        const auto& [definition, item] =
            links_[(selected_ + (forward ? step : count - step)) % count];
        const bool opensAGroup = item->parent() != links_[selected_].item->parent() &&
                                 (forward || item->parent()->indexOfChild(item) == 0);
        if (!item->isDisabled() && !definition.always && (!byGroup || opensAGroup)) {
            select(definition.command);
            return;
        }
    }
}

} // namespace ravo
