// The focus of a screen: a field is left only when it accepts its value, and entered only when its
// handler allows it.
#include "core/runtime/interaction.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/screen_window.h"

#include <QKeyEvent>
#include <QLineEdit>

namespace ravo {

namespace {

bool isButton(const TEditChamps& field)
{
    return field.descripteur().TypeChamp == FieldKind::Button;
}

bool takesText(const QWidget& widget)
{
    return widget.inherits("QLineEdit") || widget.inherits("QTextEdit") ||
           widget.inherits("QPlainTextEdit") || widget.inherits("QAbstractSpinBox") ||
           widget.inherits("QComboBox");
}

// Whether a key pressed with neither Ctrl nor Alt is the widget's rather than the screen's.
bool keepsPlainKey(const QWidget& widget, int key)
{
    const bool functionKey = key >= Qt::Key_F1 && key <= Qt::Key_F35;
    return takesText(widget) && !functionKey &&
           !(key == Qt::Key_Insert && widget.inherits("QComboBox"));
}

// The key that a button names serves on the button's page only: two pages may give it to two
// commands, and neither must act on rows that the user cannot see.
TEditChamps* buttonNaming(const QKeySequence& key, const std::vector<TEditChamps*>& onPage)
{
    const auto found = std::ranges::find_if(onPage, [&](const TEditChamps* field) {
        return isButton(*field) && field->shown() && field->item().has("Touche") &&
               QKeySequence(field->item().attribute("Touche")) == key;
    });
    return found == onPage.end() ? nullptr : *found;
}

// The last field of a page leads to "Suivant", though "Précédent" stands before it.
void putFirstOfItsRow(const TEditChamps* button, std::vector<TEditChamps*>& order)
{
    const auto place = std::ranges::find(order, button);
    if (place == order.end())
        return;
    auto first = place;
    while (first != order.begin() && isButton(**std::prev(first)) &&
           (*std::prev(first))->parentWidget() == button->parentWidget())
        --first;
    std::rotate(first, place, std::next(place));
}

void showDefault(const auto& fields, const TEditChamps* byDefault)
{
    for (TEditChamps* field : fields) {
        if (isButton(*field))
            field->setDefaultLook(field == byDefault);
    }
}

} // namespace

bool TMyMDIChild::focusable(const TEditChamps& field) const
{
    return field.shown() && field.isEnabled() && field.editable() && field.AccepteFocus() &&
           !isInvisible(field.descripteur().TypeChamp) && body_->isLive(field) &&
           field.isVisibleTo(this);
}

bool TMyMDIChild::mayEnter(TEditChamps& field)
{
    if (!focusable(field))
        return false;
    const Answer answer = field.ValideSaisie();
    if (asksRedisplay(answer))
        Reaffiche();
    return !closed_ && !SAISVARS_ReponsesRefus(answer) && focusable(field);
}

void TMyMDIChild::setFocusedField(TEditChamps* field)
{
    focused_ = field;
    focusLost_ = false;
    if (field && !field->edited())
        field->AfficheDonnee();
    // Taking the keyboard would bring a window in the background to the front.
    if (active() == this) {
        if (field)
            field->PrendFocus();
        else
            setFocus();
    }
    if (field)
        body_->scrollTo(*field);
    showDefault(fields(), defaultButton());
}

void TMyMDIChild::settle()
{
    if (std::exchange(focusLost_, false) && focused_ && !focusable(*focused_) &&
        !enterNext(focused_, true))
        setFocusedField(nullptr);
    // A choice may have put another button in its place.
    showDefault(fields(), defaultButton());
}

void TMyMDIChild::ActivePremierChamp()
{
    run([&] {
        const ScreenBody* searched = body_;
        const std::vector<TEditChamps*> candidates = fields();
        for (TEditChamps* field : candidates) {
            if (isInvisible(field->descripteur().TypeChamp))
                runInvisibleField(*field);
            else if (!isButton(*field) && mayEnter(*field))
                return setFocusedField(field);
            if (closed_ || body_ != searched)
                return;
        }
        focused_ = nullptr;
        if (TEditChamps* button = defaultButton(); button && mayEnter(*button))
            return setFocusedField(button);
        for (TEditChamps* field : candidates) {
            if (isButton(*field) && mayEnter(*field))
                return setFocusedField(field);
        }
        setFocusedField(nullptr);
    });
}

bool TMyMDIChild::leaveField()
{
    if (!focused_ || !focusable(*focused_) || isButton(*focused_))
        return true;
    const QPointer left = focused_;
    const Answer answer = fieldCommand(*left, 0);
    if (closed_)
        return false;
    if (SAISVARS_ReponseAcceptee(answer))
        return true;
    if (left && left == focused_)
        left->PrendFocus();
    return false;
}

const QLineEdit* TMyMDIChild::focusedEmptyEdit() const
{
    const auto* edit = focused_ ? qobject_cast<const QLineEdit*>(focused_->editor()) : nullptr;
    return edit && edit->text().trimmed().isEmpty() ? edit : nullptr;
}

void TMyMDIChild::staysInField()
{
    bip_erreur();
    if (const QLineEdit* edit = focusedEmptyEdit())
        showHint(*edit, "À remplir d'abord.");
}

bool TMyMDIChild::enterNext(TEditChamps* from, bool forward)
{
    std::vector<TEditChamps*> order = fields();
    putFirstOfItsRow(mainButton(), order);
    if (!forward)
        std::ranges::reverse(order);
    if (const auto start = std::ranges::find(order, from); start != order.end())
        std::ranges::rotate(order, start + 1);
    for (TEditChamps* field : order) {
        if (mayEnter(*field)) {
            setFocusedField(field);
            return true;
        }
    }
    return false;
}

void TMyMDIChild::focusNextField(bool forward)
{
    run([&] {
        const QPointer from = focused_;
        // The handler may have sent the focus elsewhere itself.
        if (leaveField() && focused_ == from)
            enterNext(from, forward);
    });
}

bool TMyMDIChild::moveFocusTo(TEditChamps& field)
{
    bool moved = focused_ == &field;
    if (moved)
        return true;
    run([&] {
        if (!leaveField())
            return staysInField();
        moved = mayEnter(field);
        if (moved)
            return setFocusedField(&field);
        bip_erreur();
        if (focused_ && mayEnter(*focused_))
            setFocusedField(focused_);
    });
    return moved;
}

void TMyMDIChild::moveFocusTo(const ValueRef& value)
{
    for (TEditChamps* field : fields()) {
        if (value && field->donnee() && field->donnee().bytes().data() == value.bytes().data())
            moveFocusTo(*field);
    }
}

bool TMyMDIChild::interceptPress(QWidget& receiver)
{
    if (closed_)
        return true;
    if (!modal_ && active() != this)
        bringForward();
    TEditChamps* field = TEditChamps::containing(&receiver);
    if (!field || !receiver.isEnabled() || !field->focusOnClick() || !focusable(*field))
        return false;
    return !moveFocusTo(*field);
}

TEditChamps* TMyMDIChild::defaultButton() const
{
    return focused_ && isButton(*focused_) ? focused_.data() : mainButton();
}

TEditChamps* TMyMDIChild::mainButton() const
{
    TEditChamps* chosen = nullptr;
    const auto rank = [this](const TEditChamps* button) {
        if (!button)
            return 0;
        if (button->item().flag("Defaut"))
            return 3;
        if (button->descripteur().Message == 1)
            return 2;
        // With a toolbar, the buttons among the fields only open details: Return moves on.
        return Entete().ToolbarName.isEmpty() ? 1 : 0;
    };
    TEditChamps* ends = nullptr;
    for (TEditChamps* field : fields()) {
        if (!isButton(*field) || !field->shown())
            continue;
        if (rank(field) > rank(chosen))
            chosen = field;
        if (!ends && field->isEnabled() && field->descripteur().Message == 1)
            ends = field;
    }
    // Once its work is done, what is left to press is the button that ends the screen.
    return chosen && !chosen->isEnabled() && ends ? ends : chosen;
}

bool TMyMDIChild::pressDefaultButton()
{
    TEditChamps* button = defaultButton();
    if (button && button->isEnabled())
        button->Clic();
    return button;
}

bool TMyMDIChild::runKey(const QWidget& receiver, const QKeyEvent& event)
{
    const Qt::KeyboardModifiers modifiers = event.modifiers() & ~Qt::KeypadModifier;
    const bool plain = !(modifiers & (Qt::ControlModifier | Qt::AltModifier));
    if (plain && keepsPlainKey(receiver, event.key()))
        return false;

    const QKeySequence key(QKeyCombination(modifiers, Qt::Key(event.key())));
    if (TEditChamps* button = buttonNaming(key, fields())) {
        if (button->isEnabled())
            button->Clic();
        return true;
    }
    auto declared = keys_.find(key);
    // "+" and the digits need Shift on some keyboards.
    if (declared == keys_.end() && plain && event.key() < Qt::Key_A)
        declared = keys_.find(QKeySequence(event.key()));
    if (declared == keys_.end())
        return false;
    if (const Command command = declared->second; commands_->available(command.number))
        TraiteCommande(command);
    return true;
}

bool TMyMDIChild::interceptKey(QWidget& receiver, const QKeyEvent& event)
{
    if (closed_)
        return true;
    TEditChamps* field = TEditChamps::containing(&receiver);
    if (!field && takesText(receiver))
        return false; // a toolbar's own editor
    if (field && field != focused_ && interceptPress(receiver))
        return true;
    if (field && field->usesKey(event))
        return false;

    const bool control = event.modifiers() & Qt::ControlModifier;
    const bool forward = event.key() == Qt::Key_Tab && !(event.modifiers() & Qt::ShiftModifier);
    switch (event.key()) {
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        if (!control)
            focusNextField(forward);
        else if (TCustomOngletFP* tabs = body_->tabsAround(focused_))
            tabs->step(forward);
        else
            return false;
        return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if ((!control || !runKey(receiver, event)) && !pressDefaultButton())
            focusNextField();
        return true;
    case Qt::Key_Escape:
        requestClose();
        return true;
    default:
        return runKey(receiver, event);
    }
}

} // namespace ravo
