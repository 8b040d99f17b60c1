#include "toolkit/fields/lists/list_field.h"

#include "core/database/engine_errors.h"
#include "core/forms/lists/list_walk.h"
#include "core/forms/marks/shared_selection.h"
#include "core/runtime/interaction.h"
#include "toolkit/fields/lists/column_families.h"
#include "toolkit/fields/lists/list_model.h"
#include "toolkit/fields/lists/list_view.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/screen_window.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QVBoxLayout>

namespace ravo {

namespace {

constexpr int firstFieldOption = 256;

} // namespace

Command commandOfOption(int option)
{
    return option < firstFieldOption ? Command{Command::Screen, option}
                                     : Command{Command::Field, option - firstFieldOption};
}

TList2::TList2(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), model_(new ListModel(this)), view_(new ListView(*model_)),
      settingsName_(QString("ECRAN_%1LISTE%2").arg(ecran.NumeroEcran()).arg(item.champ.NoListe)),
      activation_(item.has("Activation")
                      ? Command{Command::Screen, item.number("Activation")}
                      : Command{Command::Field, item.number("ActivationListe", commandeOuvrir)})
{
    auto* frame = new QWidget;
    auto* stack = new QVBoxLayout(frame);
    stack->setContentsMargins({});
    stack->addWidget(view_);
    frame->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    frame->setFocusProxy(view_);
    setEditor(frame);

    model_->setSearchedTogether(item.attribute("Ensemble").split(';', Qt::SkipEmptyParts));
    if (item.has("Lignes"))
        view_->setWantedRows(item.number("Lignes"));
    FixeSelectionMultiple(item.flag("Multiple") || item.champ.has(FieldFlag::StaticText));
    std::deque<ListColumn> columns;
    for (const ScreenItem& column : item.children) {
        if (offersColumn(ecran, item, column))
            columns.emplace_back(column);
    }
    setColumns(std::move(columns));
    if (item.flag("Totaux"))
        MontrePied();
    if (item.flag("Recherche"))
        CreeVoletRecherche();

    view_->onRowsInSight = [this] { walking([this](auto& liste) { loadInSight(liste); }); };
    view_->onTyped = [this](const QString& typed) { searchTyped(typed); };
    view_->onArranged = [this] { saveLayout(); };
    view_->installEventFilter(this);
    connect(view_, &QTableView::pressed, this, [this] { unknown_.clear(); });
    connect(view_, &QTableView::clicked, this, &TList2::toggleMark);
    connect(view_, &QTableView::doubleClicked, this, [this](const QModelIndex& cell) {
        if (!toggleMark(cell))
            Active();
    });
    connect(view_->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &TList2::selectionChanged);

    QHeaderView* header = view_->horizontalHeader();
    header->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(header, &QHeaderView::sectionClicked, this, &TList2::TriColonne);
    connect(header, &QWidget::customContextMenuRequested, this, &TList2::ChoisitParametrage);
}

TList2::~TList2()
{
    busy_ = true;
    view_->onRowsInSight = {};
    view_->selectionModel()->disconnect(this);
    view_->onArranged = {};
}

TList2* TList2::find(int numero)
{
    TMyMDIChild* ecran = TMyMDIChild::current();
    return ecran ? dynamic_cast<TList2*>(ecran->ChampListe(numero)) : nullptr;
}

std::shared_ptr<DescripteurListe> TList2::declared() const
{
    return ecran().handlers().list(descripteur().NoListe);
}

// --- Selection

int TList2::rowCount() const
{
    return model_->rowCount();
}

// What the user sees selected prevails over the cursor, which Ctrl moves on its own.
int TList2::currentRow() const
{
    const QModelIndex cursor = view_->currentIndex();
    const QItemSelection selection = view_->selectionModel()->selection();
    if (selection.isEmpty() && noneAsked_)
        return -1;
    return selection.isEmpty() || selection.contains(cursor) ? cursor.row()
                                                             : selection.first().top();
}

int TList2::selectedCount() const
{
    return int(selectedPositions().size());
}

std::vector<RowPosition> TList2::selectedPositions() const
{
    std::vector<int> rows;
    for (const QItemSelectionRange& range : view_->selectionModel()->selection()) {
        for (int row = range.top(); row <= range.bottom(); ++row)
            rows.push_back(row);
    }
    std::ranges::sort(rows);
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    std::vector<RowPosition> positions;
    for (const int row : rows)
        positions.push_back(model_->row(row).position);
    return positions;
}

bool TList2::selectRow(int row)
{
    if (row < 0 || row >= rowCount())
        return false;
    view_->selectionModel()->setCurrentIndex(
        model_->index(row, 0), QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    view_->scrollTo(view_->currentIndex());
    RechargeCourante();
    return true;
}

void TList2::selectNone(int near)
{
    walking([=, this](DescripteurListe& liste) {
        view_->selectionModel()->clear();
        noneAsked_ = true;
        const QModelIndex cursor = model_->index(near, 0);
        view_->selectionModel()->setCurrentIndex(cursor, QItemSelectionModel::NoUpdate);
        view_->scrollTo(cursor);
        if (liste.fichier)
            std::ranges::fill(liste.fichier.buffer(), 0);
    });
}

bool TList2::selectPosition(RowPosition position)
{
    return selectRow(model_->rowOf(position));
}

RowPosition TList2::neighbour(RowPosition position, int offset) const
{
    const int row = model_->rowOf(position);
    const bool exists = row >= 0 && row + offset >= 0 && row + offset < rowCount();
    return exists ? model_->row(row + offset).position : 0;
}

void TList2::selectionChanged()
{
    noneAsked_ = noneAsked_ && !view_->selectionModel()->hasSelection();
    walking([this](DescripteurListe& liste) { announce(liste); });
}

void TList2::announce(DescripteurListe& liste)
{
    if (rowCount() == 0 || reloadCurrent(liste))
        ListWalk(liste).announceSelection();
}

bool TList2::RechargeCourante()
{
    bool reloaded = busy_ && rowCount() > 0;
    walking([&](DescripteurListe& liste) { reloaded = reloadCurrent(liste); });
    return reloaded;
}

// When the current row is gone, another selected one stands for it.
bool TList2::reloadCurrent(DescripteurListe& liste)
{
    if (currentRow() < 0) {
        if (!liste.fichier)
            LigneCouranteMemoire = 1;
        return false;
    }
    ListWalk walk(liste);
    if (walk.reload(model_->row(currentRow()).position))
        return true;
    if (std::ranges::any_of(selectedPositions(), [&](auto other) { return walk.reload(other); }))
        return true;
    // Some files answer a deleted number with the next record, which nobody must take for it.
    if (liste.fichier)
        std::ranges::fill(liste.fichier.buffer(), 0);
    return false;
}

void TList2::FixeSelectionMultiple(bool multiple)
{
    view_->setSelectionMode(multiple ? QTableView::ExtendedSelection : QTableView::SingleSelection);
}

void TList2::AjouteCommandes(const std::vector<int>& commandes)
{
    for (const int commande : commandes) {
        if (std::ranges::count(commandes_, commande) == 0)
            commandes_.push_back(commande);
    }
}

void TList2::FixeProcedureSelection(std::function<void()> procedure)
{
    procedureSelection_ = std::move(procedure);
}

void TList2::publishSelection()
{
    const auto liste = declared();
    if (!liste || !liste->fichier || view_->selectionMode() != QTableView::ExtendedSelection)
        return;
    const std::vector<RowPosition> selected = selectedPositions();
    const auto afterEach = [liste, procedure = procedureSelection_] {
        ListWalk(*liste).move(ListOperation::Load);
        if (procedure)
            procedure();
    };
    ContexteEcran& contexte = ecran().Contexte();
    if (!std::exchange(published_, true))
        contexte.atRelease([&contexte] { GBITMAP_LibereContexte(contexte); });
    GBITMAP_DeclareSelection(contexte, {liste->fichier, int(selected.size()), afterEach, commandes_,
                                        commandesSurMarques_});
    if (selected.size() < 2)
        return;
    for (const RowPosition position : selected)
        GBITMAP_SelectionCourante(contexte)->add(position);
}

bool TList2::TraiteSelection()
{
    constexpr int beforeRows = 1;
    constexpr int onRow = 2;
    const auto liste = declared();
    const std::vector<RowPosition> selected = selectedPositions();
    if (!liste || selected.empty())
        return false;
    ecran().run([&] {
        AppelleProcedure(FieldEvent::MultipleSelection, beforeRows);
        for (const RowPosition position : selected) {
            if (ListWalk(*liste).reload(position))
                AppelleProcedure(FieldEvent::MultipleSelection, onRow);
        }
    });
    return true;
}

// --- Commands

Answer TList2::PeutQuitter(int command)
{
    publishSelection();
    if (command != 0)
        setLostServerTold(false);
    if (!RechargeCourante() && rowCount() > 0 && command != 0) {
        // Another workstation deleted the row: the command must not fall on some other record.
        reportLigneDisparue ? reportLigneDisparue() : bip_erreur();
        return Answer::Refill;
    }
    const Answer answer = AppelleProcedure(FieldEvent::Validate, command);
    return answer == Answer::No ? Answer::Refill : answer;
}

void TList2::AvantCommande()
{
    if (!dynamic_cast<TList2*>(ecran().focusedField()))
        publishSelection();
    RechargeCourante();
}

void TList2::Active()
{
    if (currentRow() < 0)
        return;
    RechargeCourante();
    if (ecran().EnConsultation() || activation_.number == 0 ||
        !ecran().commands().available(activation_.number))
        return;
    if (activation_.kind == Command::Field)
        commit(activation_.number);
    else
        ecran().TraiteCommande(activation_);
}

bool TList2::toggleMark(const QModelIndex& cell)
{
    const QVariant ticked = cell.data(ListModel::MarkRole);
    if (!ticked.isValid())
        return false;
    const int command = ticked.toBool() ? commandeDemarquer : commandeMarquer;
    if (!ecran().EnConsultation() && ecran().commands().available(command))
        commit(command);
    return true;
}

void TList2::Notification(int fichier)
{
    const auto liste = declared();
    if (!liste || !liste->fichier || SNUMERONOTIF(liste->fichier) != fichier)
        return;
    // A screen in the background fills its lists again when it comes back to the front.
    if (&ecran() != TMyMDIChild::active())
        return;
    RechargeCourante();
    FixeEtat(Answer::Refill);
}

void TList2::PrendFocus()
{
    if (!search_ || !search_->hasFocus())
        view_->setFocus();
}

bool TList2::usesKey(const QKeyEvent& event) const
{
    const int key = event.key();
    if (key == Qt::Key_Return || key == Qt::Key_Enter)
        return activation_.number != 0;
    if (key == Qt::Key_Escape)
        return search_ && !search_->text().isEmpty();
    // What is typed in the search box is text, even a key that stands for a command.
    const bool typing = key == Qt::Key_Delete || key == Qt::Key_Plus || key == Qt::Key_Minus;
    return typing && search_ && search_->hasFocus();
}

bool TList2::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::KeyPress)
        return TEditChamps::eventFilter(watched, event);
    const QString unknown = std::exchange(unknown_, {});
    switch (static_cast<QKeyEvent*>(event)->key()) {
    case Qt::Key_Backspace:
        view_->forgetTyped();
        return false;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        view_->forgetTyped();
        // The row that is still selected isn't the one that was asked for.
        if (unknown.isEmpty())
            Active();
        else
            tellUnknown(unknown);
        return true;
    case Qt::Key_Escape:
        if (search_)
            search_->clear();
        return true;
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        if (watched != search_)
            return false;
        view_->setFocus();
        return QCoreApplication::sendEvent(view_, event);
    default:
        return false;
    }
}

} // namespace ravo
