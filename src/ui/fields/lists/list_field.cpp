#include "ui/fields/lists/list_field.h"

#include "forms/lists/file_position.h"
#include "forms/lists/list_walk.h"
#include "forms/marks/shared_selection.h"
#include "runtime/interaction.h"
#include "ui/fields/lists/list_model.h"
#include "ui/fields/lists/list_view.h"
#include "ui/windows/command_states.h"
#include "ui/windows/screen_window.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QVBoxLayout>

#include <unordered_map>
#include <unordered_set>

namespace ravo {

namespace {

constexpr int optionOuvrir = 370;
constexpr int firstFieldOption = 256;
constexpr int boiteMemoire = 224;
constexpr int messageListePleine = 183;

// A list up to this length is loaded whole; a longer one by blocks around the rows in sight.
constexpr int shortList = 500;
constexpr int rowsAhead = 50;

// Memory lists share their current row. This tells a row that a screen set from one that some
// other list left behind.
struct {
    const TList2* list = nullptr;
    int row = 1;
} lastMemoryRow;

bool exists(const RecordFile& file, RowPosition position)
{
    const FileBookmark bookmark(file);
    return readAt(file, position);
}

} // namespace

Command commandOfOption(int option)
{
    return option < firstFieldOption ? Command{Command::Screen, option}
                                     : Command{Command::Field, option - firstFieldOption};
}

TList2::TList2(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), model_(new ListModel(this)), view_(new ListView(*model_)),
      settingsName_(QString("ECRAN_%1LISTE%2").arg(ecran.NumeroEcran()).arg(item.champ.NoListe)),
      activation_(commandOfOption(item.number("Activation", optionOuvrir)))
{
    auto* frame = new QWidget;
    auto* stack = new QVBoxLayout(frame);
    stack->setContentsMargins({});
    stack->addWidget(view_);
    frame->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    frame->setFocusProxy(view_);
    setEditor(frame);

    if (item.has("Lignes"))
        view_->setWantedRows(item.number("Lignes"));
    FixeSelectionMultiple(item.flag("Multiple") || item.champ.has(FieldFlag::StaticText));
    setColumns({item.children.begin(), item.children.end()});
    if (item.flag("Totaux"))
        MontrePied();
    if (item.flag("Recherche"))
        CreeVoletRecherche();

    view_->onRowsInSight = [this] { walking([this](auto& liste) { loadInSight(liste); }); };
    view_->onTyped = [this](const QString& typed) { searchTyped(typed); };
    view_->onArranged = [this] { saveLayout(); };
    view_->installEventFilter(this);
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

void TList2::walking(const std::function<void(DescripteurListe&)>& code)
{
    if (busy_ || ecran().closed())
        return;
    const auto liste = declared();
    if (!liste)
        return;
    const QScopedValueRollback busy(busy_, true);
    ecran().run([&] { code(*liste); });
    if (!liste->fichier)
        lastMemoryRow = {this, LigneCouranteMemoire};
}

// --- Filling

void TList2::FixeEtat(Answer state)
{
    if (hides(state))
        return;
    restoreLayout();
    walking([this](DescripteurListe& liste) { fill(liste); });
}

void TList2::fill(DescripteurListe& liste)
{
    ListWalk walk(liste);
    if (filled_)
        walk.refresh();
    chooseStart(liste);
    filled_ = true;

    const bool withCells = !liste.fichier || model_->isArranged() || PiedVisible();
    std::deque<ListRow> rows;
    const auto take = [&](RowPosition position, ListWalk::Side side) {
        ListRow row{position, withCells ? takeCells(!liste.fichier) : std::vector<ListCell>()};
        if (side == ListWalk::Side::After)
            rows.push_back(std::move(row));
        else
            rows.push_front(std::move(row));
    };
    try {
        walk.fill(take, withCells ? ListWalk::Values::Loaded : ListWalk::Values::Skipped);
    } catch (const std::bad_alloc&) {
        MAIN_AfficheMessage(boiteMemoire, messageListePleine);
    }

    Place wanted = place();
    wanted.current = walk.position();
    model_->setRows(std::move(rows));
    if (model_->allRows().size() <= shortList)
        loadAll(liste);
    show(liste, wanted);
}

// A list opens on the file's current record, or on LigneCouranteMemoire.
void TList2::chooseStart(DescripteurListe& liste)
{
    const int row = currentRow();
    if (!liste.fichier) {
        const bool setByScreen =
            LigneCouranteMemoire != lastMemoryRow.row && (!filled_ || lastMemoryRow.list == this);
        if (!setByScreen)
            LigneCouranteMemoire = row < 0 ? 1 : int(model_->row(row).position);
        return;
    }
    const RecordFile& file = liste.fichier;
    if (row < 0 || exists(file, file.recordNumber()) || exists(file, model_->row(row).position))
        return;
    // The selected record is gone: stay near it rather than jump to the top.
    for (int distance = 1; distance <= rowsAhead; ++distance) {
        for (const int near : {row + distance, row - distance}) {
            if (near >= 0 && near < rowCount() && readAt(file, model_->row(near).position))
                return;
        }
    }
}

TList2::Place TList2::place() const
{
    return {currentRow() < 0 ? 0 : model_->row(currentRow()).position, selectedPositions(),
            view_->verticalScrollBar()->value()};
}

// After the model changed. Several rows stay selected if the current one is still among them.
void TList2::show(DescripteurListe& liste, const Place& wanted)
{
    if (liste.fichier)
        liste.nbLignes = rowCount();
    if (rowCount() > 0) {
        const QModelIndex current = model_->index(std::max(model_->rowOf(wanted.current), 0), 0);
        QItemSelection selection(current, current);
        const std::unordered_set kept(wanted.selected.begin(), wanted.selected.end());
        if (kept.size() > 1 && kept.contains(model_->row(current.row()).position)) {
            selection.clear();
            for (int first = 0, row = 0; row <= rowCount(); ++row) {
                if (row < rowCount() && kept.contains(model_->row(row).position))
                    continue;
                if (first < row)
                    selection.select(model_->index(first, 0), model_->index(row - 1, 0));
                first = row + 1;
            }
        }
        view_->doItemsLayout();
        view_->verticalScrollBar()->setValue(wanted.scroll);
        if (!view_->viewport()->rect().contains(0, view_->visualRect(current).center().y()))
            view_->scrollTo(current, QTableView::PositionAtCenter);
        QItemSelectionModel& selected = *view_->selectionModel();
        selected.setCurrentIndex(current, QItemSelectionModel::NoUpdate);
        selected.select(selection, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        loadInSight(liste);
    }
    if (PiedVisible())
        view_->totals()->recompute();
    view_->fitColumns();
    updateSearchPane();
    announce(liste);
}

// --- Cells

std::vector<ListCell> TList2::takeCells(bool rebind)
{
    if (rebind)
        Lie();
    rowLook_.reset();
    std::vector<ListCell> cells;
    cells.reserve(model_->columns().size());
    for (ListColumn& column : model_->columns()) {
        cellLook_.reset();
        FieldCall call{FieldEvent::Display, column.champ, column.champ.donnee};
        const Answer state = column.champ.NoFonction == 0
                                 ? Answer::Yes
                                 : ecran().handlers().callField(column.champ.NoFonction, call);
        cells.push_back(column.cell(state));
        if (cellLook_)
            cells.back().look = cellLook_;
    }
    for (ListCell& cell : cells) {
        if (!cell.look)
            cell.look = rowLook_;
    }
    return cells;
}

void TList2::FixeAspect(const DescripteurChamp& colonne, CellLook look, bool wholeRow)
{
    if (auto* list = dynamic_cast<TList2*>(colonne.controle))
        (wholeRow ? list->rowLook_ : list->cellLook_) = std::make_shared<CellLook>(std::move(look));
}

// The record buffer and the screen's values are left as they were.
void TList2::load(DescripteurListe& liste, const std::vector<ListRow*>& rows)
{
    if (rows.empty())
        return;
    const FileBookmark bookmark(liste.fichier);
    ListWalk walk(liste);
    const RowPosition before = walk.position();
    for (ListRow* row : rows) {
        row->cells = walk.reload(row->position) ? takeCells(!liste.fichier)
                                                : std::vector<ListCell>(model_->columns().size());
    }
    walk.reload(before);
    view_->viewport()->update();
}

void TList2::loadAll(DescripteurListe& liste)
{
    std::vector<ListRow*> missing;
    for (ListRow& row : model_->allRows()) {
        if (row.cells.empty())
            missing.push_back(&row);
    }
    std::optional<Sablier> waiting;
    if (missing.size() > shortList && liste.fichier) {
        waiting.emplace();
        loadByWalking(liste, missing);
        std::erase_if(missing, [](const ListRow* row) { return !row->cells.empty(); });
    }
    load(liste, missing);
}

// A file is walked far quicker than it is read record by record.
void TList2::loadByWalking(DescripteurListe& liste, const std::vector<ListRow*>& rows)
{
    std::unordered_map<RowPosition, ListRow*> wanted;
    for (ListRow* row : rows)
        wanted.emplace(row->position, row);
    const FileBookmark bookmark(liste.fichier);
    const QScopedValueRollback count(liste.nbLignes);
    ListWalk(liste).fill([&](RowPosition position, ListWalk::Side) {
        if (const auto row = wanted.find(position); row != wanted.end())
            row->second->cells = takeCells(false);
    });
}

void TList2::loadAround(DescripteurListe& liste, int first, int last)
{
    const auto missingIn = [this](int from, int to) {
        std::vector<ListRow*> missing;
        for (int row = std::max(from, 0); row <= std::min(to, rowCount() - 1); ++row) {
            if (model_->row(row).cells.empty())
                missing.push_back(&model_->row(row));
        }
        return missing;
    };
    if (!missingIn(first, last).empty())
        load(liste, missingIn(first - rowsAhead, last + rowsAhead));
}

void TList2::loadInSight(DescripteurListe& liste)
{
    const auto [first, last] = view_->rowsInSight();
    loadAround(liste, first, last);
}

void TList2::refreshCells(Rows which)
{
    walking([&](DescripteurListe& liste) {
        const std::vector<RowPosition> positions = selectedPositions();
        const std::unordered_set selected(positions.begin(), positions.end());
        for (ListRow& row : model_->allRows()) {
            if (which == Rows::All || selected.contains(row.position))
                row.cells.clear();
        }
        if (model_->isArranged() || PiedVisible() || model_->allRows().size() <= shortList)
            loadAll(liste);
        loadInSight(liste);
        if (PiedVisible())
            view_->totals()->recompute();
        view_->fitColumns();
    });
}

QString TList2::text(int row, int column)
{
    if (row < 0 || row >= rowCount())
        return {};
    walking([&](DescripteurListe& liste) { loadAround(liste, row, row); });
    const std::vector<ListCell>& cells = model_->row(row).cells;
    return column >= 0 && column < std::ssize(cells) ? cells[column].text : QString();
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
    GBITMAP_DeclareSelection(contexte,
                             {liste->fichier, int(selected.size()), afterEach, commandes_});
    if (selected.size() < 2)
        return;
    for (const RowPosition position : selected)
        GBITMAP_SelectionCourante()->add(position);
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
    if (!RechargeCourante() && rowCount() > 0 && command != 0) {
        // Another workstation deleted the row: the command must not fall on some other record.
        bip_erreur();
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
    if (rowCount() == 0)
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
    switch (static_cast<QKeyEvent*>(event)->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        Active();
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
