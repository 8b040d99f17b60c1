#include "toolkit/fields/grids/grid_field.h"

#include "core/forms/lists/typed_name.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "toolkit/fields/choices/choices.h"
#include "toolkit/fields/edits/edit_fields.h"
#include "toolkit/fields/edits/value_edit.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/windows/screen_window.h"

#include <QActionGroup>
#include <QClipboard>
#include <QGuiApplication>
#include <QHeaderView>
#include <QMenu>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QToolButton>
#include <QVBoxLayout>

#include <algorithm>

namespace ravo {
namespace {

bool isCheck(const DescripteurChamp& champ)
{
    return champ.TypeChamp == FieldKind::Boolean;
}

bool isChoice(const DescripteurChamp& champ)
{
    return champ.TypeChamp == FieldKind::Enumeration;
}

} // namespace

TTableur0::TTableur0(TMyMDIChild& ecran, const ScreenItem& item, int commande)
    : TEditChamps(ecran, item), view_(new GridView), cellEditor_(new ValueEdit(view_->viewport())),
      zoomButton_(zoomButton()), commande_(item.number("Commande", commande))
{
    auto* stack = new QWidget;
    auto* layout = new QVBoxLayout(stack);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(view_);
    layout->addWidget(view_->columnBar());
    stack->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    stack->setFocusProxy(view_);
    setEditor(stack);

    cellEditor_->hide();
    zoomButton_->setParent(view_->viewport());
    zoomButton_->setAutoRaise(false);
    zoomButton_->hide();
    view_->moved = [this] { placeEditor(); };
    view_->freezeColumns(item.number("Figees"));
    view_->setEmptyText(item.attribute("Vide"));
    if (item.has("Lignes"))
        view_->setRowsWanted(item.number("Lignes"));
    if (item.flag("ParLigne"))
        mode_ = ModeGrille::Lignes;

    view_->installEventFilter(this);
    view_->viewport()->installEventFilter(this);
    cellEditor_->installEventFilter(this);
    connect(zoomButton_, &QToolButton::clicked, this, [this] {
        if (this->ecran().moveFocusTo(*this))
            operate([this] { zoom(); });
    });
    connect(view_->horizontalHeader(), &QHeaderView::sectionClicked, this, [this](int section) {
        notify({0, section + 1});
    });
    connect(view_->verticalHeader(), &QHeaderView::sectionClicked, this, [this](int section) {
        notify({section + 1, 0});
    });
}

bool TTableur0::AtteintCellule(Cellule place)
{
    bool reached = false;
    operate([&] { reached = view_->contains(place) && goTo(place); });
    return reached;
}

void TTableur0::FixeModeFonctionnement(ModeGrille mode)
{
    mode_ = mode;
    showCursor();
}

void TTableur0::VerrouilleLigne(int ligne)
{
    for (int colonne = 1; colonne <= NbColonnes(); ++colonne)
        VerrouilleCellule({ligne, colonne});
}

bool TTableur0::readOnly() const
{
    return !editable() || ecran().EnConsultation();
}

bool TTableur0::editing() const
{
    return !cellEditor_->isHidden();
}

bool TTableur0::focused() const
{
    return ecran().focusedField() == this;
}

void TTableur0::operate(const std::function<void()>& action)
{
    if (busy_)
        return;
    ecran().run([&] {
        const QScopedValueRollback running(busy_, true);
        action();
    });
}

// --- Entering and leaving the grid

void TTableur0::PrendFocus()
{
    if (editing())
        return cellEditor_->setFocus();
    view_->setFocus();
    operate([this] {
        if (cursor_.ligne == 0)
            return;
        // The first time, start where something can be typed.
        const bool first = !std::exchange(entered_, true) && !rowSelected();
        std::optional<Cellule> open = first ? search(cursor_, 1, Access::Open) : std::nullopt;
        for (int ligne = cursor_.ligne + 1; first && !readOnly() && !open && ligne <= NbLignes();
             ++ligne)
            open = search({ligne, 1}, 1, Access::Open);
        arriveNear(open.value_or(cursor_));
        wantedColumn_ = cursor_.colonne;
    });
}

Answer TTableur0::PeutQuitter(int command)
{
    if (command == commandeZoom && view_->contains(cursor_) && zoomDe(cursor_)) {
        operate([this] { zoom(); });
        return Answer::Yes;
    }
    if (!finishEditing())
        return Answer::No;
    if (cursor_.ligne > 0)
        PositionneLigne(cursor_.ligne);
    return plainAnswer(AppelleProcedure(FieldEvent::Validate, command));
}

bool TTableur0::finishEditing()
{
    const QScopedValueRollback running(busy_, true);
    const bool left = leaveCell(Unedited::Ignored) && ValideLigne();
    stopEditing();
    editingRow_ = editingRow_ && !left;
    showCursor();
    return left;
}

void TTableur0::resumeAt(int ligne, bool sameRecord)
{
    if (!sameRecord) {
        stopEditing();
        editingRow_ = false;
    }
    cursor_ = {ligne, std::clamp(cursor_.colonne, 1, std::max(NbColonnes(), 1))};
    showCursor();
    if (!sameRecord)
        view_->reveal(cursor_);
    if (ligne == 0)
        access_ = Access::Refused;
    else if (focused() && !editing())
        operate([this] { arriveNear(cursor_); });
    placeEditor();
}

// --- Moves

TTableur0::Access TTableur0::accessOf(Cellule place)
{
    if (!view_->contains(place) || !PositionneLigne(place.ligne))
        return Access::Refused;
    if (readOnly())
        return Access::Locked;
    const Access access = CelluleSaisissable(place);
    return CelluleVerrouillee(place) ? std::min(access, Access::Locked) : access;
}

// In the row of `from`, from that cell on. Leaves the access of what it finds in access_.
std::optional<Cellule> TTableur0::search(Cellule from, int direction, Access least)
{
    for (Cellule place = from; view_->contains(place); place.colonne += direction) {
        if (const Access access = accessOf(place); access >= least) {
            access_ = access;
            return place;
        }
    }
    return std::nullopt;
}

void TTableur0::arrive(Cellule place)
{
    const Cellule before = std::exchange(cursor_, place);
    PositionneLigne(place.ligne);
    if (place.ligne != before.ligne)
        ApresChangementLigne();
    showCursor();
    view_->reveal(place);
    if (place != before)
        ApresDeplacement();
}

// Every row can be reached, to be read or to get a command, even if none of its cells can.
void TTableur0::arriveNear(Cellule place)
{
    std::optional<Cellule> found;
    if (!rowSelected()) {
        found = search(place, 1, Access::Locked);
        if (!found)
            found = search({place.ligne, place.colonne - 1}, -1, Access::Locked);
    }
    if (!found)
        access_ = Access::Refused;
    arrive(found.value_or(place));
}

bool TTableur0::leaveCell(Unedited unedited)
{
    const bool typed = editing() && cellEditor_->typed();
    const bool validated = unedited == Unedited::Validated && access_ == Access::Open;
    if ((!typed && !validated) || !PositionneLigne(cursor_.ligne)) {
        stopEditing();
        return true;
    }
    ValueCopy value(champDe(cursor_).donnee);
    if (typed && !cellEditor_->read(value.ref())) {
        if (cellEditor_->holdsName()) {
            const QScopedValueRollback name(typedName(),
                                            std::optional(TypedName{cellEditor_->text()}));
            stopEditing();
            return ValideCellule(value, false, commandeZoom) && !ecran().closed();
        }
        cellEditor_->refuse(cellEditor_->text());
        cellEditor_->selectAll();
        return false;
    }
    // Text that is erased by hand empties the cell, as the Delete key does.
    const QScopedValueRollback emptied(clearing_, typed && isBlank(cellEditor_->text()));
    stopEditing();
    return ValideCellule(value, typed, 0) && !ecran().closed();
}

bool TTableur0::goTo(Cellule place)
{
    if (place == cursor_)
        return true;
    const bool sameRow = place.ligne == cursor_.ligne;
    if (!leaveCell(sameRow ? Unedited::Validated : Unedited::Ignored) ||
        (!sameRow && !ValideLigne()))
        return false;
    editingRow_ = editingRow_ && sameRow;
    wantedColumn_ = place.colonne;
    if (NbLignes() > 0)
        arriveNear({std::min(place.ligne, NbLignes()), place.colonne});
    return true;
}

// The row is validated even when there is no other that way: that may be what adds one.
void TTableur0::goToRow(int ligne)
{
    if (!leaveCell(Unedited::Ignored) || !ValideLigne())
        return;
    editingRow_ = false;
    if (NbLignes() > 0)
        arriveNear({std::clamp(ligne, 1, NbLignes()), std::min(wantedColumn_, NbColonnes())});
}

void TTableur0::goAlongRow(int from, int direction)
{
    if (!rowSelected() && !leaveCell(Unedited::Validated))
        return;
    const std::optional<Cellule> found =
        rowSelected() ? std::nullopt : search({cursor_.ligne, from}, direction, Access::Locked);
    if (found) {
        arrive(*found);
        wantedColumn_ = found->colonne;
    } else {
        // Columns that can only be read may lie that way.
        view_->columnBar()->setValue(view_->columnBar()->value() + direction);
    }
}

// False when the grid has no further cell to type in, and may be left.
bool TTableur0::goToNextOpenCell(int direction)
{
    if (!leaveCell(Unedited::Validated))
        return true;
    std::optional<Cellule> found =
        search({cursor_.ligne, cursor_.colonne + direction}, direction, Access::Open);
    if (!found && !ValideLigne())
        return true;
    if (!found && mode_ == ModeGrille::Lignes) {
        editingRow_ = false;
        showCursor();
        return true;
    }
    const int firstColumn = direction > 0 ? 1 : NbColonnes();
    for (int ligne = cursor_.ligne + direction; !found && ligne >= 1 && ligne <= NbLignes();
         ligne += direction)
        found = search({ligne, firstColumn}, direction, Access::Open);

    if (NbLignes() > 0)
        arrive(found.value_or(cursor_));
    wantedColumn_ = cursor_.colonne;
    return found.has_value();
}

void TTableur0::showCursor()
{
    view_->showCursor(cursor_, rowSelected());
    placeEditor();
}

// --- Editing

void TTableur0::startEditing(const QString& firstCharacters)
{
    access_ = accessOf(cursor_);
    if (access_ != Access::Open)
        return bip_erreur();
    view_->reveal(cursor_);
    const DescripteurChamp& champ = champDe(cursor_);
    const bool letter = !isBlank(firstCharacters);
    if (isCheck(champ))
        return letter ? bip_erreur() : store(champ.donnee.integer() == 0);
    if (isChoice(champ))
        return letter ? chooseByLetter(firstCharacters) : offerChoices();

    cellEditor_->setFormat(champ);
    cellEditor_->setNamed(zoomDe(cursor_));
    cellEditor_->showValue(champ.donnee);
    cellEditor_->selectAll();
    // A refused sign may still be followed by a number.
    if (!firstCharacters.isEmpty() && !cellEditor_->typeText(firstCharacters) &&
        firstCharacters[0].isLetter())
        return;
    cellEditor_->show();
    placeEditor();
    cellEditor_->setFocus(Qt::OtherFocusReason);
}

void TTableur0::stopEditing()
{
    if (!editing())
        return;
    if (window()->focusWidget() == cellEditor_)
        view_->setFocus();
    cellEditor_->hide();
}

void TTableur0::editRowOrActivate(int colonne)
{
    std::optional<Cellule> open = search({cursor_.ligne, colonne}, 1, Access::Open);
    if (!open)
        open = search({cursor_.ligne, 1}, 1, Access::Open);
    if (!open)
        return activate();
    editingRow_ = true;
    arrive(*open);
    if (!isCheck(champDe(cursor_)) && !isChoice(champDe(cursor_)))
        startEditing();
}

void TTableur0::clearCell()
{
    if (isCheck(champDe(cursor_)) || isChoice(champDe(cursor_)))
        return;
    startEditing();
    if (!editing())
        return;
    cellEditor_->setTypedText({});
    leaveCell(Unedited::Ignored);
}

// Over what the cell holds, as a spreadsheet does, and still to be validated like typed text.
void TTableur0::paste()
{
    const QString text = QGuiApplication::clipboard()->text().trimmed();
    if (text.isEmpty())
        return bip_erreur();
    if (isCheck(champDe(cursor_)) || isChoice(champDe(cursor_)))
        return startEditing(text);
    startEditing();
    if (editing())
        cellEditor_->setTypedText(text);
}

// A check or a choice is validated at once.
void TTableur0::store(int value)
{
    if (!PositionneLigne(cursor_.ligne))
        return;
    ValueCopy chosen(champDe(cursor_).donnee);
    if (chosen.ref().setNumber(value))
        ValideCellule(chosen, true, 0);
}

void TTableur0::offerChoices()
{
    const DescripteurChamp& champ = champDe(cursor_);
    auto* menu = new QMenu(this);
    menu->installEventFilter(this);
    auto* group = new QActionGroup(menu);
    for (const Choice& choice : choicesOf(champ.CodeMulti)) {
        QAction* action = group->addAction(menu->addAction(withoutMnemonic(choice.text)));
        action->setCheckable(true);
        action->setChecked(choice.value == champ.donnee.integer());
        connect(action, &QAction::triggered, this,
                [this, value = choice.value] { operate([&] { store(value); }); });
    }
    connect(menu, &QMenu::aboutToHide, menu, &QObject::deleteLater);
    const QRect area = view_->cellRect(cursor_);
    menu->setMinimumWidth(area.width());
    menu->popup(view_->viewport()->mapToGlobal(area.bottomLeft()));
    menu->setActiveAction(group->checkedAction());
}

// The same letter again goes on to the next choice that begins with it.
void TTableur0::chooseByLetter(const QString& letter)
{
    const DescripteurChamp& champ = champDe(cursor_);
    std::vector<Choice> choices = choicesOf(champ.CodeMulti);
    std::erase_if(choices, [&](const Choice& choice) {
        return !foldText(choice.text).startsWith(foldText(letter));
    });
    if (choices.empty())
        return bip_erreur();
    const auto next = std::ranges::upper_bound(choices, champ.donnee.integer(), {}, &Choice::value);
    store((next == choices.end() ? choices.front() : *next).value);
}

void TTableur0::zoom()
{
    if (!view_->contains(cursor_) || !zoomDe(cursor_) || accessOf(cursor_) != Access::Open)
        return bip_erreur();
    ValueCopy value(champDe(cursor_).donnee);
    const bool typed = editing() && cellEditor_->typed() && cellEditor_->read(value.ref());
    stopEditing();
    ValideCellule(value, typed, commandeZoom);
}

void TTableur0::placeEditor()
{
    QRect area = view_->cellRect(cursor_);
    const bool zooms = access_ == Access::Open && !rowSelected() && focused() &&
                       view_->contains(cursor_) && zoomDe(cursor_) && !area.isEmpty();
    zoomButton_->setVisible(zooms);
    if (zooms) {
        // On the side that the value leaves free.
        const bool onLeft = view_->column(cursor_.colonne).alignment & Qt::AlignRight;
        const int side = area.height();
        const QRect square(onLeft ? area.left() : area.right() - side + 1, area.top(), side, side);
        zoomButton_->setGeometry(square.adjusted(2, 2, -2, -2));
        area.adjust(onLeft ? side : 0, 0, onLeft ? 0 : -side, 0);
    }
    cellEditor_->setGeometry(area);
}

// Posted: the command may open a screen or fill the grid, which no move should be waiting for.
void TTableur0::activate()
{
    if (commande_ > 0)
        ecran().postCommand(commandOfOption(commande_));
}

void TTableur0::notify(Cellule title)
{
    operate([&] {
        const QScopedValueRollback during(notified_, title);
        AppelleProcedure(FieldEvent::GridNotified);
    });
}

} // namespace ravo
