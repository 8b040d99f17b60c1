// How a list field walks its rows and takes the snapshot of their cells.
#include "core/database/steady_reads.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/lists/list_walk.h"
#include "core/runtime/interaction.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/list_model.h"
#include "toolkit/fields/lists/list_view.h"
#include "toolkit/windows/screen_window.h"

#include <QScopedValueRollback>
#include <QScrollBar>

#include <unordered_map>
#include <unordered_set>

namespace ravo {

namespace {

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

void TList2::walking(const std::function<void(DescripteurListe&)>& code)
{
    if (busy_ || ecran().closed())
        return;
    const auto liste = declared();
    if (!liste)
        return;
    const QScopedValueRollback busy(busy_, true);
    const SteadyReads steady;
    ecran().run([&] { code(*liste); });
    if (!liste->fichier)
        lastMemoryRow = {this, LigneCouranteMemoire};
}

// --- Filling

void TList2::Actualise()
{
    lastMemoryRow = {}; // the row is the one that another window or page has left
    if (item().has("Parametrage"))
        FixeParametrages(item().attribute("Parametrage").split(';'));
}

void TList2::FixeEtat(Answer state)
{
    if (hides(state))
        return;
    restoreLayout();
    const bool opening = !filled_;
    walking([this](DescripteurListe& liste) { fill(liste); });
    if (opening)
        chooseTypedName();
}

void TList2::fill(DescripteurListe& liste)
{
    ListWalk walk(liste);
    if (filled_)
        walk.refresh();
    chooseStart(liste);
    const bool opening = !std::exchange(filled_, true);

    const bool withCells = !liste.fichier || model_->isArranged() || PiedVisible();
    std::deque<ListRow> rows;
    const auto take = [&](RowPosition position, ListWalk::Side side) {
        ListRow row{position, withCells ? takeCells() : std::vector<ListCell>()};
        if (liste.cleDeTri)
            row.order = liste.cleDeTri();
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
    wanted.current = opening && liste.cleDeTri ? 0 : walk.position();
    if (liste.cleDeTri)
        std::ranges::stable_sort(rows, {}, &ListRow::order);
    const bool isNew = !opening && std::ranges::find(model_->allRows(), wanted.current,
                                                     &ListRow::position) == model_->allRows().end();
    model_->setRows(std::move(rows));
    if (isNew && model_->isFiltered() && model_->rowOf(wanted.current) < 0)
        clearSearch();
    if (model_->allRows().size() <= shortList)
        loadAll(liste);
    show(liste, wanted);
}

// The search must not hide the record that the user has just created.
void TList2::clearSearch()
{
    const QSignalBlocker notTyped(search_);
    search_->clear();
    model_->setFilter({});
}

// A list opens on the file's current record, or on its first row. Later, a command may choose
// another in LigneCouranteMemoire.
void TList2::chooseStart(DescripteurListe& liste)
{
    const int row = currentRow();
    if (!liste.fichier) {
        const bool setByScreen =
            filled_ && lastMemoryRow.list == this && LigneCouranteMemoire != lastMemoryRow.row;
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

std::vector<ListCell> TList2::takeCells()
{
    Lie(); // a binder may work out a text for the row, or choose between two of its fields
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
        row->cells = walk.reload(row->position) ? takeCells()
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
            row->second->cells = takeCells();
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

} // namespace ravo
