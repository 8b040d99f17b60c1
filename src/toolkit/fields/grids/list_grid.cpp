#include "toolkit/fields/grids/list_grid.h"

#include "core/forms/field_text.h"
#include "core/forms/lists/list_walk.h"
#include "core/runtime/interaction.h"
#include "toolkit/fields/choices/choices.h"
#include "toolkit/fields/edits/edit_fields.h"
#include "toolkit/fields/lists/column_families.h"
#include "toolkit/windows/look/colours.h"
#include "toolkit/windows/screen_window.h"

#include <QHeaderView>
#include <QScopedValueRollback>

#include <algorithm>
#include <deque>

namespace ravo {
namespace {

constexpr int commandeActivation = 370;
constexpr int genreRemplieAChaqueReponse = 6; // TypeDeListe
constexpr int styleImage = 5;
constexpr int longestFixedText = 14; // characters; a longer column takes the room that is left
constexpr int narrowestLongText = 18;
constexpr int buttonWidth = 20;

bool isShortText(const DescripteurChamp& champ)
{
    return champ.LG > 0 && champ.LG <= longestFixedText;
}

bool isTypedText(FieldKind kind)
{
    return kind == FieldKind::FixedText || kind == FieldKind::Text ||
           kind == FieldKind::FixedMask || kind == FieldKind::Mask;
}

bool canBeEdited(const DescripteurChamp& champ)
{
    using enum FieldKind;
    constexpr std::array others{Boolean, Enumeration, Date, Time, Constant};
    const FieldKind kind = champ.TypeChamp;
    return champ.has(FieldFlag::Input) &&
           (isTypedText(kind) || isIntegerType(kind) || isRealType(kind) ||
            std::ranges::count(others, kind) > 0);
}

int contentWidth(const DescripteurChamp& champ, const QFontMetrics& metrics)
{
    const int digit = metrics.horizontalAdvance(u'0');
    if (champ.TypeChamp == FieldKind::Boolean || champ.GereEcran == styleImage)
        return buttonWidth;
    if (champ.TypeChamp == FieldKind::Enumeration) {
        int widest = 0;
        for (const Choice& choice : choicesOf(champ.CodeMulti))
            widest = std::max(widest, metrics.horizontalAdvance(choice.text));
        return widest + buttonWidth;
    }
    if (!isTypedText(champ.TypeChamp))
        return digit * std::clamp(champ.LG, 3, 11);
    return isShortText(champ) ? champ.LG * metrics.horizontalAdvance(u'D')
                              : narrowestLongText * digit;
}

GridColumn columnOf(const ScreenItem& item, QFont font)
{
    const DescripteurChamp& champ = item.champ;
    const int content = contentWidth(champ, QFontMetrics(font)) + (hasZoom(item) ? buttonWidth : 0);
    font.setBold(true);
    const int title = QFontMetrics(font).size(0, item.text).width(); // it may have two lines
    const int fitted = std::max(content, title + 4) + 2 * GridView::cellPadding;
    const bool centred = champ.TypeChamp == FieldKind::Boolean || champ.GereEcran == styleImage;
    return {.title = item.text,
            .alignment = centred ? Qt::AlignHCenter : alignmentOf(champ),
            .width = champ.colonne > 0 ? 2 * champ.colonne + 1 : fitted,
            .stretches = item.flag("Etire", isTypedText(champ.TypeChamp) && !isShortText(champ)),
            .readOnly = !canBeEdited(champ),
            .offersChoices = champ.TypeChamp == FieldKind::Enumeration};
}

void showValue(GridCell& cell, const DescripteurChamp& champ, const ScreenItem& column)
{
    if (champ.TypeChamp == FieldKind::Boolean) {
        cell.checked = champ.donnee.integer() != 0;
        return;
    }
    const Operand* operand = champ.donnee.operand();
    const bool isZero = !(operand && operand->isCode()) && champ.donnee.number() == 0;
    cell.text = isZero && column.has("Vide") ? QString() : displayText(champ, champ.donnee);
    if (champ.TypeChamp == FieldKind::Enumeration && champ.GereEcran == styleImage) {
        cell.icon = choiceIcon(column, int(champ.donnee.integer()));
        if (cell.icon.isNull())
            cell.text.clear();
    }
}

bool isBlank(const GridCell& cell)
{
    return !cell.checked.value_or(false) && cell.icon.isNull() &&
           std::ranges::all_of(cell.text, [](QChar c) { return c == u'0' || c == u','; });
}

} // namespace

TTableurL::TTableurL(TMyMDIChild& ecran, const ScreenItem& item)
    : TTableur0(ecran, item, commandeActivation), requeteLigne_(item.number("RequeteLigne")),
      refillsOnRedisplay_(item.number("TypeDeListe") == genreRemplieAChaqueReponse)
{
    for (const ScreenItem& column : item.children) {
        if (offersColumn(ecran, item, column))
            columns_.push_back(std::make_unique<ScreenItem>(column));
    }
    showColumns();
}

// --- Columns

void TTableurL::AjouteColonne(const DescripteurChamp& champ, const QString& title, bool zoom)
{
    ScreenItem column{.kind = ScreenItem::Champ, .text = title, .champ = champ};
    if (zoom)
        column.attributes.insert("Zoom", "1");
    columns_.push_back(std::make_unique<ScreenItem>(std::move(column)));
    showColumns();
}

void TTableurL::DeplaceColonne(int colonne, int cible)
{
    if (std::min(colonne, cible) < 1 || std::max(colonne, cible) > NbColonnes())
        return;
    std::unique_ptr<ScreenItem> moved = std::move(columns_[colonne - 1]);
    columns_.erase(columns_.begin() + colonne - 1);
    columns_.insert(columns_.begin() + cible - 1, std::move(moved));
    showColumns();
}

void TTableurL::SurchargeCellule(Cellule place, const DescripteurChamp& champ)
{
    (overrides_[place] = champ).controle = this;
}

void TTableurL::showColumns()
{
    std::vector<GridColumn> shown;
    for (const auto& column : columns_) {
        column->champ.controle = this;
        column->champ.NoListe = descripteur().NoListe;
        shown.push_back(columnOf(*column, font()));
    }
    for (Row& row : rows_)
        row.states.resize(columns_.size(), Answer::No);
    const auto titled = [](const GridColumn& column) { return !column.title.isEmpty(); };
    view().horizontalHeader()->setVisible(std::ranges::any_of(shown, titled));
    view().setColumns(std::move(shown));
}

DescripteurChamp& TTableurL::champDe(Cellule place)
{
    const auto special = overrides_.find(place);
    return special != overrides_.end() ? special->second : colonneDe(place.colonne).champ;
}

bool TTableurL::zoomDe(Cellule place) const
{
    return hasZoom(colonneDe(place.colonne));
}

// --- Display

std::shared_ptr<DescripteurListe> TTableurL::liste() const
{
    return ecran().handlers().list(descripteur().NoListe);
}

// For each row, since a binder may answer the row's own storage rather than a buffer.
void TTableurL::bindRow(int ligne)
{
    for (int colonne = 1; colonne <= NbColonnes(); ++colonne) {
        if (DescripteurChamp& champ = champDe({ligne, colonne}); !ecran().bind(champ))
            champ.donnee = unboundValue_;
    }
}

GridCell TTableurL::format(Cellule place, Answer& state)
{
    GridCell cell;
    DescripteurChamp& champ = champDe(place);
    unboundValue_.clear();
    {
        const QScopedValueRollback colouring(formatted_, &cell);
        state = ask({FieldEvent::Display, champ, champ.donnee});
    }
    if (const std::optional<QString> text = stateText(champ, state)) {
        cell.text = *text;
        if (!cell.foreground.isValid())
            cell.foreground = Colour::quietText;
    } else if (plainAnswer(state) == Answer::Disabled) {
        cell.shaded = true;
    } else if (state != Answer::No) {
        if (cell.tip.isEmpty())
            showValue(cell, champ, colonneDe(place.colonne));
        cell.bold = state == Answer::Highlighted;
    }
    return cell;
}

GridRow TTableurL::formatRow(int ligne, Row& row)
{
    GridRow cells;
    row.states.resize(columns_.size());
    bool hasText = false;
    for (int colonne = 1; colonne <= NbColonnes(); ++colonne) {
        cells.push_back(format({ligne, colonne}, row.states[colonne - 1]));
        hasText = hasText || isTypedText(champDe({ligne, colonne}).TypeChamp);
    }
    // A row that waits for its first text keeps its zeros to itself.
    if (hasText && std::ranges::all_of(cells, isBlank))
        std::ranges::for_each(cells, [](GridCell& cell) { cell.text.clear(); });
    return cells;
}

void TTableurL::formatCell(Cellule place)
{
    Answer state = Answer::No;
    view().setCell(place, format(place, state));
    rows_[place.ligne - 1].states[place.colonne - 1] = state;
}

void TTableurL::AfficheLigne()
{
    for (int colonne = 1; loadedRow_ > 0 && colonne <= NbColonnes(); ++colonne)
        formatCell({loadedRow_, colonne});
}

void TTableurL::ColoreCellule(const QColor& background, const QColor& text)
{
    if (!formatted_)
        return;
    formatted_->background = background;
    formatted_->foreground = text;
}

void TTableurL::showInPlaceOf(const QString& value, const QString& text)
{
    if (!formatted_)
        return;
    formatted_->text = text;
    formatted_->tip = value;
    formatted_->foreground = Colour::quietText; // unlike what was typed
}

// --- Filling

void TTableurL::Lie()
{
    TTableur0::Lie();
    // Now, before another list of the screen is walked.
    noteListPosition();
}

// A command, such as an insertion, may choose the row to show.
void TTableurL::noteListPosition()
{
    const auto list = liste();
    if (std::exchange(commandGiven_, false) && list && focused())
        nextStart_ = ListWalk(*list).position();
}

void TTableurL::FixeEtat(Answer state)
{
    TTableur0::FixeEtat(state);
    if (spared_ || !shown())
        return;
    fillAsked_ = true;
    fillIfAsked();
}

// A cell's handler may redisplay the screen: the rows must not change under it.
void TTableurL::fillIfAsked()
{
    if (inHandler_ || ecran().closed() || !std::exchange(fillAsked_, false))
        return;
    // The walk is about to load other rows over the changes.
    if (rowModified_)
        saveRow();
    fill();
}

void TTableurL::fill()
{
    const auto list = liste();
    const int before = CelluleActive().ligne;
    const std::optional<RowPosition> current =
        before > 0 ? std::optional(rows_[before - 1].position) : std::nullopt;
    noteListPosition();
    const std::optional<RowPosition> start = nextStart_ ? nextStart_ : current;
    nextStart_.reset();
    unlockAll();
    loadedRow_ = 0;

    std::vector<Row> rows;
    std::vector<GridRow> cells;
    int startRow = 0;
    if (list) {
        const QScopedValueRollback walking(inHandler_, true);
        ListWalk walk(*list);
        if (std::exchange(filled_, true))
            walk.refresh();
        // All memory lists share their row number; a file keeps its own place.
        if (!list->fichier)
            LigneCouranteMemoire = int(start.value_or(1));

        // Positions first: a row's number, which overrides go by, is only known after the walk.
        std::deque<RowPosition> positions;
        int rowsBefore = 0;
        const auto visit = [&](RowPosition position, ListWalk::Side side) {
            const bool after = side == ListWalk::Side::After;
            after ? positions.push_back(position) : positions.push_front(position);
            rowsBefore += !after;
        };
        walk.fill(visit, ListWalk::Values::Skipped);

        for (const RowPosition position : positions) {
            if (!walk.reload(position))
                continue;
            rows.push_back({position, {}});
            bindRow(int(rows.size()));
            cells.push_back(formatRow(int(rows.size()), rows.back()));
        }
        startRow = std::min(rowsBefore + 1, int(rows.size()));
    }
    fillAsked_ = false;
    rows_ = std::move(rows);
    view().setRows(std::move(cells));
    if (startRow > 0 && PositionneLigne(startRow))
        ListWalk(*list).announceSelection();
    resumeAt(startRow, startRow > 0 && rows_[startRow - 1].position == current);
}

// --- Editing

bool TTableurL::PositionneLigne(int ligne)
{
    const auto list = liste();
    if (!list || ligne < 1 || ligne > int(rows_.size()))
        return false;
    ListWalk walk(*list);
    const RowPosition position = rows_[ligne - 1].position;
    const bool stillCurrent = ligne == loadedRow_ && walk.position() == position;
    if (!stillCurrent) {
        const bool keepsChanges = ligne == loadedRow_ && rowModified_;
        if (!(keepsChanges ? walk.restore(position) : walk.reload(position))) {
            loadedRow_ = 0;
            return false;
        }
        loadedRow_ = ligne;
    }
    bindRow(ligne);
    return true;
}

Answer TTableurL::ask(FieldCall call)
{
    const QScopedValueRollback calling(inHandler_, true);
    return AppelleProcedure(call);
}

TTableur0::Access TTableurL::CelluleSaisissable(Cellule place)
{
    DescripteurChamp& champ = champDe(place);
    const Answer state = plainAnswer(rows_[place.ligne - 1].states[place.colonne - 1]);
    if (!canBeEdited(champ) || hides(state) || state == Answer::Disabled)
        return Access::Refused;

    liste()->colonne = place.colonne;
    const Answer answer = plainAnswer(ask({FieldEvent::Enter, champ, champ.donnee}));
    // Without a refill, which would ask again.
    if (asksRedisplay(answer)) {
        AfficheLigne();
        const QScopedValueRollback keepRows(spared_, true);
        ecran().Reaffiche();
    }
    if (answer == Answer::LockCell)
        return Access::Locked;
    return SAISVARS_ReponsesRefus(answer) ? Access::Refused : Access::Open;
}

bool TTableurL::ValideCellule(ValueCopy value, bool typed, int command)
{
    const Cellule place = CelluleActive();
    DescripteurChamp& champ = champDe(place);
    liste()->colonne = place.colonne;
    commandGiven_ = false;

    ValueCopy before(champ.donnee);
    if (champ.TypeChamp != FieldKind::Boolean && champ.TypeChamp != FieldKind::Enumeration) {
        ask({FieldEvent::GridConverting, champ, champ.donnee});
        value.storeInto(champ.donnee);
    }
    // From here on, a handler that walks another list must not cost this row its changes.
    const bool wasModified = std::exchange(rowModified_, true);
    Answer answer = plainAnswer(ask({.event = FieldEvent::Validate,
                                     .field = champ,
                                     .value = value.ref(),
                                     .command = command,
                                     .key = clearing() ? Qt::Key_Delete : 0,
                                     .before = before.ref()}));
    const bool accepted = accepts(answer);
    if (ecran().closed() || !PositionneLigne(place.ligne)) { // its handler deleted the row
        rowModified_ = false;
        fillAsked_ = true;
        fillIfAsked();
        return false;
    }
    (accepted ? value : before).storeInto(champ.donnee);
    rowModified_ = wasModified || (accepted && (typed || value != before));

    if (accepted && command != 0) {
        const Answer afterZoom =
            plainAnswer(ask({FieldEvent::GridZoomAccepted, champ, champ.donnee}));
        answer = asksRedisplay(afterZoom) ? afterZoom : answer;
    } else if (!accepted && command == 0) {
        bip_erreur();
    }
    formatCell(place);
    ApresReponse(place.ligne, answer);
    fillIfAsked();
    return accepted;
}

void TTableurL::ApresReponse(int ligne, Answer answer)
{
    if (!asksRedisplay(answer))
        return;
    AfficheLigne();
    const QScopedValueRollback keepRows(spared_, !refillsOnRedisplay_);
    ecran().Reaffiche();
    PositionneLigne(ligne);
}

bool TTableurL::ValideLigne()
{
    commandGiven_ = false;
    if (!rowModified_ || !PositionneLigne(CelluleActive().ligne)) {
        rowModified_ = false;
        return true;
    }
    const Answer answer = plainAnswer(ask({FieldEvent::GridLeaveRow, descripteur(), donnee()}));
    if (SAISVARS_ReponseAcceptee(answer))
        saveRow();
    else
        bip_erreur();
    ApresReponse(CelluleActive().ligne, answer);
    fillIfAsked();
    return SAISVARS_ReponseAcceptee(answer) && !ecran().closed();
}

void TTableurL::saveRow()
{
    const bool exists = PositionneLigne(CelluleActive().ligne);
    rowModified_ = false;
    if (!exists || requeteLigne_ == 0)
        return;
    ecran().TraiteRequeteEcran(requeteLigne_);
    // Shows what the screen has really kept.
    loadedRow_ = 0;
    if (!ecran().closed() && PositionneLigne(CelluleActive().ligne)) {
        AfficheLigne();
        ApresChangementLigne();
    }
}

void TTableurL::ApresChangementLigne()
{
    commandGiven_ = false;
    if (const auto list = liste())
        ListWalk(*list).announceSelection();
}

// --- Commands

Answer TTableurL::PeutQuitter(int command)
{
    if (command != commandeZoom && !finishEditing())
        return Answer::No;
    const Answer answer = TTableur0::PeutQuitter(command);
    commandGiven_ = true;
    return answer == Answer::No ? Answer::Refill : answer;
}

void TTableurL::AvantCommande()
{
    if (!focused() || inHandler_)
        return;
    PositionneLigne(CelluleActive().ligne);
    commandGiven_ = true;
}

void ColoreCellule(const DescripteurChamp& champ, const QColor& background, const QColor& text)
{
    if (auto* grid = dynamic_cast<TTableurL*>(champ.controle))
        grid->ColoreCellule(background, text);
}

} // namespace ravo
