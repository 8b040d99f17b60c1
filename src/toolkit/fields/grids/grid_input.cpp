// The keys and clicks of a grid. They are taken before Qt's view sees them, since any move may be
// refused by a handler.
#include "toolkit/fields/edits/edit_fields.h"
#include "toolkit/fields/edits/value_edit.h"
#include "toolkit/fields/grids/grid_field.h"
#include "toolkit/windows/screen_window.h"

#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>

namespace ravo {
namespace {

bool isTab(const QKeyEvent& event)
{
    return event.key() == Qt::Key_Tab || event.key() == Qt::Key_Backtab;
}

bool isReturn(const QKeyEvent& event)
{
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

bool withControl(const QKeyEvent& event)
{
    return event.modifiers() & Qt::ControlModifier;
}

bool isCharacter(const QKeyEvent& event)
{
    return !event.text().isEmpty() && event.text().at(0).isPrint() &&
           !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier));
}

} // namespace

bool TTableur0::usesKey(const QKeyEvent& event) const
{
    if (!view_->contains(cursor_))
        return false;
    // Ctrl+Tab and Ctrl+Return are the way out of a grid.
    if (isTab(event))
        return !withControl(event) && !rowSelected() && !readOnly();
    if (isReturn(event))
        return !withControl(event);
    if (event.key() == Qt::Key_Escape)
        return editing() || editingRow_;
    if (isZoomKey(event))
        return zoomDe(cursor_) && !rowSelected();
    return !rowSelected() &&
           (event.key() == Qt::Key_F2 || event.matches(QKeySequence::Paste) || isCharacter(event));
}

bool TTableur0::eventFilter(QObject* watched, QEvent* event)
{
    const bool onCells = watched == view_->viewport();
    switch (event->type()) {
    case QEvent::ShortcutOverride: {
        // The keys of the screen's menus must not act on a row that is being typed in.
        const auto& key = static_cast<QKeyEvent&>(*event);
        if (!usesKey(key) && !(editing() && key.key() == Qt::Key_Insert))
            return false;
        event->accept();
        return true;
    }
    case QEvent::KeyPress: {
        // What the editor ignores comes on to the view, which must not act on it.
        const auto& key = static_cast<QKeyEvent&>(*event);
        if (auto* choices = qobject_cast<QMenu*>(watched)) {
            // A letter chooses as it does in the closed cell.
            if (!isCharacter(key) || key.key() == Qt::Key_Space)
                return false;
            choices->close();
            operate([&] { chooseByLetter(key.text()); });
            return true;
        }
        return watched == cellEditor_ ? pressKey(key) : editing() || pressKey(key);
    }
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        if (onCells) {
            const auto& press = static_cast<QMouseEvent&>(*event);
            const Cellule place = view_->cellAt(press.pos());
            if (event->type() == QEvent::MouseButtonDblClick && view_->contains(place) &&
                place.ligne == cursor_.ligne)
                operate([&] { doubleClick(place); });
            else
                operate([&] { click(place, press.button()); });
        }
        return onCells;
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
        return onCells;
    case QEvent::FocusOut:
        if (watched == view_)
            placeEditor();
        return false;
    default:
        return TEditChamps::eventFilter(watched, event);
    }
}

bool TTableur0::pressKey(const QKeyEvent& event)
{
    if (!view_->contains(cursor_))
        return false;
    if (isTab(event) && withControl(event)) {
        ecran().focusNextField(event.key() == Qt::Key_Tab);
        return true;
    }
    if (isTab(event) || isReturn(event)) {
        pressTabOrReturn(event);
        return true;
    }
    bool taken = false;
    operate([&] { taken = pressMoveKey(event) || pressEditKey(event); });
    return taken;
}

void TTableur0::pressTabOrReturn(const QKeyEvent& event)
{
    const bool forward = event.key() != Qt::Key_Backtab && !(event.modifiers() & Qt::ShiftModifier);
    const bool typed = editing();
    bool staysInside = true;
    operate([&] {
        if (rowSelected())
            editRowOrActivate(1);
        else if (isReturn(event) && access_ != Access::Open &&
                 !search({cursor_.ligne, 1}, 1, Access::Open))
            activate(); // a row that cannot be typed in acts as in a list
        else
            staysInside = goToNextOpenCell(forward ? 1 : -1);
        if (editingRow_ && !editing() && !cellule(cursor_).checked &&
            champDe(cursor_).TypeChamp != FieldKind::Enumeration)
            startEditing();
    });
    if (!staysInside && isTab(event))
        ecran().focusNextField(forward);
    // The Return that ends a typing only keeps it: the next one is done with the grid.
    else if (!staysInside && forward && !typed)
        ecran().pressDefaultButton();
}

bool TTableur0::pressMoveKey(const QKeyEvent& event)
{
    const bool toEnds = withControl(event) || rowSelected();
    const int page = withControl(event) ? NbLignes() : std::max(view_->rowsInView() - 1, 1);
    const int step = withControl(event) ? NbLignes() : 1;
    if (event.modifiers() & Qt::AltModifier)
        return false;

    switch (event.key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
        goToRow(cursor_.ligne + (event.key() == Qt::Key_Up ? -step : step));
        return true;
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        goToRow(cursor_.ligne + (event.key() == Qt::Key_PageUp ? -page : page));
        return true;
    }
    if (editing())
        return false; // the others move the caret

    switch (event.key()) {
    case Qt::Key_Left:
    case Qt::Key_Right: {
        const int direction = event.key() == Qt::Key_Left ? -1 : 1;
        goAlongRow(cursor_.colonne + direction, direction);
        return true;
    }
    case Qt::Key_Home:
        toEnds ? goToRow(1) : goAlongRow(1, 1);
        return true;
    case Qt::Key_End:
        toEnds ? goToRow(NbLignes()) : goAlongRow(NbColonnes(), -1);
        return true;
    default:
        return false;
    }
}

bool TTableur0::pressEditKey(const QKeyEvent& event)
{
    const int key = event.key();
    if (isZoomKey(event)) {
        zoom();
    } else if (key == Qt::Key_Escape) {
        if (editing())
            stopEditing();
        else
            finishEditing();
    } else if (editing()) {
        return false;
    } else if (rowSelected()) {
        if (key == Qt::Key_F2)
            editRowOrActivate(1);
        return key == Qt::Key_F2 || isCharacter(event);
    } else if (key == Qt::Key_F2 || key == Qt::Key_Space || key == Qt::Key_Down) {
        startEditing();
    } else if (key == Qt::Key_Delete || key == Qt::Key_Backspace) {
        clearCell();
    } else if (event.matches(QKeySequence::Paste)) {
        paste();
    } else if (isCharacter(event)) {
        startEditing(event.text());
    } else {
        return false;
    }
    return true;
}

void TTableur0::click(Cellule place, Qt::MouseButton button)
{
    const bool wasCurrent = place == cursor_;
    if (!view_->contains(place) || !goTo(place)) {
        // Qt has already given the view the keyboard.
        if (editing())
            cellEditor_->setFocus();
        return;
    }
    if (button != Qt::LeftButton || cursor_ != place || access_ != Access::Open || rowSelected())
        return;
    const FieldKind kind = champDe(place).TypeChamp;
    if (kind == FieldKind::Boolean || (kind == FieldKind::Enumeration && wasCurrent))
        startEditing();
}

void TTableur0::doubleClick(Cellule place)
{
    if (rowSelected())
        editRowOrActivate(place.colonne);
    else if (access_ != Access::Open || place != cursor_)
        activate();
    else if (!editing() && champDe(place).TypeChamp != FieldKind::Boolean)
        startEditing();
}

} // namespace ravo
