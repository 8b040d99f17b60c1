#include "toolkit/fields/lists/tree_field.h"

#include "core/forms/lists/list_walk.h"
#include "core/runtime/texts.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/screen_window.h"

#include <QHeaderView>
#include <QHelpEvent>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QToolTip>
#include <QTreeWidget>

namespace ravo {

namespace {

// A definition may refer to itself. Beyond these, children wait until the user opens their node.
constexpr int deepestAtOnce = 24;
constexpr int mostNodesAtOnce = 50'000;

constexpr int rowPadding = 8;
const QColor paleSelection(211, 227, 247);

} // namespace

class TTreeVChamp::Node : public QTreeWidgetItem {
public:
    explicit Node(DescriptionNoeud described) : description(std::move(described))
    {
        setText(0, description.libelle);
        showIcon();
    }

    static Node* of(QTreeWidgetItem* item) { return static_cast<Node*>(item); }
    Node* parentNode() const { return of(parent()); }

    QString path() const
    {
        return (parent() ? parentNode()->path() : QString()) + '\n' + description.libelle;
    }

    void showIcon()
    {
        QString name = isExpanded() && !description.imageOuverte.isEmpty()
                           ? description.imageOuverte
                           : description.image;
        if (name.isEmpty())
            name = description.cleEnfants == 0 ? "tag" : isExpanded() ? "folder-open" : "folder";
        setIcon(0, ravo::icon(name));
    }

    DescriptionNoeud description;
    bool listedAtOnce = false;
};

TTreeVChamp::TTreeVChamp(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), view_(new QTreeWidget),
      activation_(item.has("Activation") ? Command{Command::Screen, item.number("Activation")}
                                         : Command{Command::Field, commandeOuvrir})
{
    // Paler than a list's selection, which it stands beside, and so that dark icons stay visible.
    QPalette colours = view_->palette();
    colours.setColor(QPalette::Highlight, paleSelection);
    colours.setColor(QPalette::HighlightedText, colours.color(QPalette::Text));
    view_->setPalette(colours);
    view_->setHeaderHidden(true);
    view_->setUniformRowHeights(true);
    view_->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    view_->header()->setStretchLastSection(true);
    view_->installEventFilter(this);
    view_->viewport()->installEventFilter(this);
    setEditor(view_);

    connect(view_, &QTreeWidget::itemSelectionChanged, this, [this] {
        if (const auto selected = view_->selectedItems(); !busy_ && !selected.isEmpty())
            chosen(*Node::of(selected.first()));
    });
    connect(view_, &QTreeWidget::itemExpanded, this,
            [this](QTreeWidgetItem* node) { opened(*Node::of(node), true); });
    connect(view_, &QTreeWidget::itemCollapsed, this,
            [this](QTreeWidgetItem* node) { opened(*Node::of(node), false); });
    // Later, since the command may fill the tree again while the view still holds the node.
    connect(view_, &QTreeWidget::itemDoubleClicked, this, &TTreeVChamp::Active,
            Qt::QueuedConnection);
}

const DescriptionNoeud* TTreeVChamp::NoeudChoisi() const
{
    const auto selected = view_->selectedItems();
    return selected.isEmpty() ? nullptr : &Node::of(selected.first())->description;
}

std::shared_ptr<DescripteurListe> TTreeVChamp::levels() const
{
    return ecran().handlers().list(descripteur().NoListe);
}

void TTreeVChamp::walking(const std::function<void()>& code)
{
    if (busy_ || ecran().closed())
        return;
    const QScopedValueRollback busy(busy_, true);
    ecran().run(code);
}

// A copy, because a level may be walked again under one of its own nodes.
std::optional<DescripteurListe> TTreeVChamp::levelUnder(const Node* parent) const
{
    const auto tree = levels();
    const int key = parent ? parent->description.cleEnfants : 0;
    if (!tree || (parent && key == 0))
        return std::nullopt;
    if (tree->niveaux.empty())
        return parent ? std::nullopt : std::optional(*tree);

    const auto found = std::ranges::find(tree->niveaux, key, &DescripteurListe::cle);
    if (found == tree->niveaux.end())
        return std::nullopt;
    DescripteurListe level = *found;
    if (parent)
        level.nbLignes = parent->description.nbEnfants;
    else if (tree->nbLignes != 0)
        level.nbLignes = tree->nbLignes;
    return level;
}

void TTreeVChamp::FixeEtat(Answer state)
{
    if (!hides(state))
        walking([this] { Remplit(); });
}

void TTreeVChamp::Remplit()
{
    const QScopedValueRollback row(LigneCouranteMemoire);
    const int scroll = view_->verticalScrollBar()->value();
    view_->clear();
    nodesListedAtOnce_ = 0;
    AjouteEnfants(nullptr, 0);
    restoreState(*view_->invisibleRootItem());
    // Otherwise the view would pick a node by itself on getting the focus.
    if (!view_->currentItem())
        view_->setCurrentItem(view_->topLevelItem(0), 0, QItemSelectionModel::NoUpdate);
    view_->doItemsLayout();
    view_->verticalScrollBar()->setValue(scroll);
}

void TTreeVChamp::AjouteEnfants(Node* parent, int depth)
{
    std::optional<DescripteurListe> level = levelUnder(parent);
    if (!level)
        return;
    NodeScope scope(parent ? &parent->description : nullptr, nullptr);
    ListWalk walk(*level);
    LigneCouranteMemoire = 1;
    walk.fill([&](RowPosition position, ListWalk::Side side) {
        std::optional<DescriptionNoeud> description = std::exchange(scope.described, {});
        if (!description)
            return;
        description->cleNiveau = level->cle;
        description->position = position;
        const bool goesDown = description->developpe;
        addNode(parent, std::move(*description), side == ListWalk::Side::Before, depth);
        if (goesDown)
            walk.restore(position);
    });
}

void TTreeVChamp::addNode(Node* parent, DescriptionNoeud description, bool first, int depth)
{
    auto* node = new Node(std::move(description));
    node->setSizeHint(0, {fontMetrics().horizontalAdvance(node->text(0)) + 4 * rowPadding,
                          fontMetrics().height() + rowPadding});
    QTreeWidgetItem& above = parent ? *parent : *view_->invisibleRootItem();
    above.insertChild(first ? 0 : above.childCount(), node);

    const std::optional<DescripteurListe> children = levelUnder(node);
    if (!children)
        return;
    node->listedAtOnce = node->description.developpe && depth < deepestAtOnce &&
                         ++nodesListedAtOnce_ < mostNodesAtOnce;
    if (node->listedAtOnce)
        AjouteEnfants(node, depth + 1);
    else if (children->fichier || children->nbLignes > 0)
        node->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
}

void TTreeVChamp::RafraichitNoeud(Node& node)
{
    if (node.listedAtOnce)
        return;
    RechargeNoeud(node);
    qDeleteAll(node.takeChildren());
    AjouteEnfants(&node, 0);
}

void TTreeVChamp::restoreState(QTreeWidgetItem& parent)
{
    for (int rank = 0; rank < parent.childCount(); ++rank) {
        Node& node = *Node::of(parent.child(rank));
        const QString path = node.path();
        if (chosenByUser_.isEmpty() ? node.description.choisi : path == chosenByUser_)
            view_->setCurrentItem(&node);
        if (openedByUser_.value(path, node.description.ouvert && node.listedAtOnce)) {
            RafraichitNoeud(node);
            node.setExpanded(true);
        }
        restoreState(node);
    }
}

// From the root down, so that every level's values are those of the node's branch.
void TTreeVChamp::RechargeNoeud(Node& node)
{
    Node* parent = node.parentNode();
    if (parent)
        RechargeNoeud(*parent);
    std::optional<DescripteurListe> level = levelUnder(parent);
    if (!level)
        return;
    const NodeScope scope(parent ? &parent->description : nullptr, &node.description);
    if (level->fichier)
        level->nbLignes = 1;
    ListWalk walk(*level);
    if (walk.reload(node.description.position))
        walk.move(ListOperation::NotifyReload);
}

void TTreeVChamp::chosen(Node& node)
{
    chosenByUser_ = node.path();
    walking([&] {
        RechargeNoeud(node);
        const Node* parent = node.parentNode();
        const NodeScope scope(parent ? &parent->description : nullptr, &node.description);
        const std::optional<DescripteurListe> level = levelUnder(parent);
        if (level && level->procLigne &&
            level->procLigne(RowRequest::NodeChosen) == RowAnswer::Handled)
            return;
        if (asksRedisplay(AppelleProcedure(noeudChoisi)))
            ecran().Reaffiche();
    });
}

void TTreeVChamp::opened(Node& node, bool open)
{
    node.showIcon();
    walking([&] {
        openedByUser_.insert(node.path(), open);
        if (!open)
            return;
        const QScopedValueRollback row(LigneCouranteMemoire);
        RafraichitNoeud(node);
        restoreState(node);
    });
}

QString TTreeVChamp::tip(Node& node)
{
    walking([&] {
        const QScopedValueRollback row(LigneCouranteMemoire);
        RechargeNoeud(node);
        const Node* parent = node.parentNode();
        const NodeScope scope(parent ? &parent->description : nullptr, &node.description);
        AppelleProcedure(bulleDemandee);
    });
    const DescriptionNoeud& description = node.description;
    if (description.bulle.isEmpty() && description.titreBulle.isEmpty())
        return {};
    const QString text = description.bulle.toHtmlEscaped().replace('\n', "<br>");
    return description.titreBulle.isEmpty()
               ? "<qt>" + text
               : QString("<b>%1</b><br>%2").arg(description.titreBulle.toHtmlEscaped(), text);
}

void TTreeVChamp::Active()
{
    const DescriptionNoeud* node = NoeudChoisi();
    if (!node || node->developpe || activation_.number == 0)
        return;
    if (!ecran().commands().available(activation_.number))
        return;
    if (activation_.kind == Command::Field)
        commit(activation_.number);
    else
        ecran().TraiteCommande(activation_);
}

// Beside the screen's main list, the tree only narrows it: the list has the focus at the opening,
// and gets the commands.
TList2* TTreeVChamp::mainList() const
{
    for (TEditChamps* field : ecran().fields()) {
        if (auto* list = dynamic_cast<TList2*>(field); list && list->isMain())
            return list;
    }
    return nullptr;
}

bool TTreeVChamp::AccepteFocus() const
{
    return ecran().focusedField() || !mainList();
}

Answer TTreeVChamp::PeutQuitter(int command)
{
    if (TList2* list = mainList(); list && command != 0) {
        list->commit(command);
        return Answer::Yes;
    }
    std::optional<DescriptionNoeud> node;
    if (NoeudChoisi())
        node = *NoeudChoisi();
    const NodeScope scope(nullptr, node ? &*node : nullptr);
    const Answer answer = AppelleProcedure(FieldEvent::Validate, command);
    return answer == Answer::No ? Answer::Refill : answer;
}

bool TTreeVChamp::usesKey(const QKeyEvent& event) const
{
    const bool enter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
    return enter && activation_.number != 0 && NoeudChoisi() && !NoeudChoisi()->developpe;
}

bool TTreeVChamp::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::KeyPress && usesKey(*static_cast<QKeyEvent*>(event))) {
        Active();
        return true;
    }
    if (event->type() != QEvent::ToolTip || watched != view_->viewport())
        return TEditChamps::eventFilter(watched, event);
    const auto& help = *static_cast<QHelpEvent*>(event);
    Node* node = Node::of(view_->itemAt(help.pos()));
    QToolTip::showText(help.globalPos(), node ? tip(*node) : QString(), view_);
    return true;
}

// --- Trees of texts

namespace {

QString textPrefix(TTreeVChampFTxt::Source source, int numero)
{
    using enum TTreeVChampFTxt::Source;
    return source == Onglet ? textKey(u"ON", numero, 3)
                            : textKey(source == Menu ? u"D" : u"S", numero, 4);
}

bool isSeparator(const QString& text)
{
    constexpr QChar rule(0xC4);
    return text.startsWith(rule);
}

} // namespace

TTreeVChampFTxt::TTreeVChampFTxt(TMyMDIChild& ecran, const ScreenItem& item, Source source)
    : TTreeVChamp(ecran, item), source_(source), levels_(std::make_shared<DescripteurListe>())
{
    FixeActivation({});
    view().setRootIsDecorated(false);
    const QString prefix = textPrefix(source, item.champ.NoListe);
    for (const auto& [key, text] : programTextsWithPrefix(prefix)) {
        const QString letter = key.mid(prefix.size()).trimmed();
        if (letter.isEmpty() || isSeparator(text))
            continue;
        entries_.push_back({text.section(';', 0, 0).remove('^'), letter[0].unicode() - 'A',
                            text.section(";M", 1).section(';', 0, 0).toInt()});
    }
    levels_->nbLignes = int(entries_.size());
    levels_->procLigne = [this](RowRequest request) {
        if (request == RowRequest::Load) {
            const Entry& entry = entries_[LigneCouranteMemoire - 1];
            const bool shown = source_ == Source::Scroll && donnee().integer() == entry.rank;
            CTLTREEV_DecritNoeud({.libelle = entry.label, .choisi = shown});
        } else if (request == RowRequest::NodeChosen) {
            ActiveNoeud(entries_[LigneCouranteMemoire - 1]);
        }
        return RowAnswer::Handled;
    };
}

void TTreeVChampFTxt::ActiveNoeud(const Entry& entry)
{
    if (source_ == Source::Scroll) {
        donnee().setNumber(entry.rank);
        ecran().Reaffiche();
    } else if (entry.command > 0) {
        ecran().postCommand({Command::Screen, entry.command});
    }
}

} // namespace ravo
