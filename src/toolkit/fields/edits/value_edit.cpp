#include "toolkit/fields/edits/value_edit.h"

#include "core/forms/character_sets.h"
#include "core/forms/field_input.h"
#include "core/forms/field_text.h"
#include "core/forms/typing.h"
#include "core/forms/valeur.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "toolkit/fields/edits/calendar_popup.h"
#include "toolkit/windows/hint.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QTime>

#include <algorithm>

namespace ravo {
namespace {

constexpr int dateLength = 10;
constexpr int timeLength = 5;
constexpr int partLength = 3; // two digits and their separator
constexpr int longestNumber = 24;
constexpr int unknownLength = 20;
constexpr int widestField = 40; // characters; a longer text scrolls
constexpr int narrowestLongField = 14;
constexpr int longestCode = 12;
constexpr int longestName = 60;

bool isMasked(FieldKind kind)
{
    return kind == FieldKind::FixedMask || kind == FieldKind::Mask;
}

bool isNumber(FieldKind kind)
{
    return isIntegerType(kind) || isRealType(kind);
}

bool isDateOrTime(FieldKind kind)
{
    return kind == FieldKind::Date || kind == FieldKind::Time;
}

bool isTextKind(FieldKind kind)
{
    return !isNumber(kind) && !isDateOrTime(kind) && kind != FieldKind::Constant;
}

} // namespace

ValueEdit::ValueEdit(QWidget* parent) : QLineEdit(parent)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    const auto forget = [this] { dropped_.clear(); };
    connect(this, &QLineEdit::textChanged, this, forget);
    connect(this, &QLineEdit::selectionChanged, this, forget);
    connect(this, &QLineEdit::cursorPositionChanged, this, forget);
}

void ValueEdit::setFormat(const DescripteurChamp& field)
{
    format_ = field;
    format_.FormatS = 0; // a date is always typed whole
    mask_ = isMasked(field.TypeChamp) ? MASQUE_Lit(field.Numero) : MasqueSaisie();

    setAlignment(alignmentOf(field) | Qt::AlignVCenter);
    setEchoMode(field.TypeChamp == FieldKind::Password ? Password : Normal);
    const bool shrinks = isTextKind(field.TypeChamp) && expectedLength() > narrowestLongField;
    if (sizePolicy().horizontalPolicy() != QSizePolicy::Expanding) // Etire="1"
        setSizePolicy(shrinks ? QSizePolicy::Maximum : QSizePolicy::Fixed, QSizePolicy::Fixed);
    updateGeometry();
}

void ValueEdit::showValue(const ValueRef& value)
{
    const FieldKind kind = format_.TypeChamp;
    recordText_ = value.isText() && value.type() != ValueRef::Type::Text;
    const int capacity = isTextKind(kind) ? maxTypedLength(format_, value) : 0;
    if (std::exchange(capacity_, capacity) != capacity)
        updateGeometry();

    const QString text =
        kind == FieldKind::Password ? value.text() : ravo::displayText(format_, value);
    // The blanks that complete a code would be in the way of typing; reading puts them back.
    showText(kind == FieldKind::Mask ? text.trimmed() : text);
}

void ValueEdit::showText(const QString& text)
{
    const bool wholeSelected = hasFocus() && selectionLength() == this->text().size();
    if (text != this->text()) {
        setText(text);
        setCursorPosition(hasFocus() ? int(text.size()) : 0);
        if (wholeSelected)
            selectAll();
    }
    setModified(false);
}

void ValueEdit::setTypedText(const QString& text)
{
    selectAll();
    insert(text); // unlike setText(), it can be undone
    setModified(true);
}

bool ValueEdit::read(const ValueRef& target) const
{
    if (!typed())
        return true;
    // Pasted text has not been through typeText().
    const bool tooLong = capacity_ > 0 && text().trimmed().size() > capacity_;
    return !tooLong && allows(text()) &&
           storeTypedText(format_, withoutUnit(text()), target, mask_);
}

// "2100 €" is an amount, and "2,1 %" a rate where the field asks for one.
QString ValueEdit::withoutUnit(const QString& typed) const
{
    const bool counted = isNumber(format_.TypeChamp) || format_.TypeChamp == FieldKind::Constant;
    const QString unit = unit_.isEmpty() ? "€" : unit_;
    const QString text = typed.trimmed();
    return counted && text.size() > unit.size() && text.endsWith(unit)
               ? text.chopped(unit.size()).trimmed()
               : typed;
}

bool ValueEdit::allows(const QString& characters) const
{
    if (!isTextKind(format_.TypeChamp) || (format_.CarPermis == 0 && !recordText_))
        return true;
    const JeuCaracteres set = SUNT_JeuCaracteres(format_.CarPermis);
    return std::ranges::all_of(characters, [&](QChar c) { return set.contains(c); });
}

bool ValueEdit::typeText(const QString& characters)
{
    if (isDateOrTime(format_.TypeChamp) && characters[0].isDigit())
        selectDigitToOverwrite();
    const int start = hasSelectedText() ? selectionStart() : cursorPosition();
    const QString after = text().mid(start + selectionLength());
    const QString before = dropped_.isEmpty() ? text().left(start) : dropped_;
    const QString wanted = before + characters + after;
    const QString number = withoutUnit(wanted);
    std::optional<QString> shaped = shapeTypedText(format_, mask_, number, after.isEmpty());
    if (shaped && number != wanted)
        shaped = wanted;

    const int limit = capacity_ > 0 ? capacity_ : longestNumber;
    if (!shaped || shaped->size() > limit || !allows(characters)) {
        if (mayBeName(wanted)) {
            setTypedText(wanted);
            setCursorPosition(int(wanted.size() - after.size()));
            return true;
        }
        refuse(wanted);
        if (!isTextKind(format_.TypeChamp) && after.isEmpty())
            keepRefused(wanted);
        return false;
    }
    setTypedText(*shaped);
    setCursorPosition(int(shaped->size() - after.size()));
    return true;
}

// Without the refused key, what was typed would be another value: 730 for "7h30", 4 for "-4". So it
// stays, and the whole is refused when the field is left. A letter that nothing follows is dropped.
void ValueEdit::keepRefused(const QString& typed)
{
    const bool slip = typed.size() == 1 && typed[0].isLetter();
    if (!dropped_.isEmpty() || typed.back().isDigit())
        setTypedText(typed);
    if (!slip)
        dropped_ = typed;
}

bool ValueEdit::mayBeName(const QString& text) const
{
    if (!named_ || text.size() > longestName || continued_)
        return false;
    const bool hasLetter = std::ranges::any_of(text, [](QChar c) { return c.isLetter(); });
    if (isIntegerType(format_.TypeChamp)) // "35 heures" is typed by way of "35 "
        return hasLetter || (text.size() > 1 && text.back() == u' ');
    return isTextKind(format_.TypeChamp) && capacity_ > 0 && capacity_ <= longestCode && hasLetter;
}

bool ValueEdit::isFull() const
{
    return capacity_ > 0 && text().size() >= capacity_ && !hasSelectedText() &&
           cursorPosition() == text().size();
}

void ValueEdit::typeOn(const QString& characters)
{
    ValueEdit* edit = this;
    for (const QChar character : characters) {
        if (character.isSpace())
            continue;
        if (edit->isFull()) {
            QKeyEvent leave(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
            QCoreApplication::sendEvent(edit, &leave);
            auto* next = dynamic_cast<ValueEdit*>(QApplication::focusWidget());
            if (!next || next == edit || !next->continued_)
                return bip_erreur();
            edit = next;
        }
        if (!edit->typeText(character))
            return;
    }
}

void ValueEdit::refuse(const QString& text) const
{
    bip_erreur();
    showHint(*this, whyRefused(format_, text, capacity_));
}

// A digit typed inside a complete date or time replaces the one after the caret.
void ValueEdit::selectDigitToOverwrite()
{
    const int complete = format_.TypeChamp == FieldKind::Date ? dateLength : timeLength;
    int position = cursorPosition();
    if (hasSelectedText() || text().size() != complete || position >= complete)
        return;
    if (!text().at(position).isDigit())
        ++position;
    setSelection(position, 1);
}

// After a correction, what groups the thousands of a shown number would stand in the wrong place.
void ValueEdit::ungroupThousands()
{
    if (typed() || (!isNumber(format_.TypeChamp) && format_.TypeChamp != FieldKind::Constant))
        return;
    const auto plain = [](const QString& shown) {
        return QString(shown).remove(SeparateurMilliers());
    };
    const QString shown = text();
    const int caret = int(plain(shown.left(cursorPosition())).size());
    const int start = int(plain(shown.left(selectionStart())).size());
    const int length = int(plain(selectedText()).size());
    if (plain(shown) == shown)
        return;
    setText(plain(shown));
    if (length > 0)
        setSelection(start, length);
    else
        setCursorPosition(caret);
}

void ValueEdit::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    const bool character = !event->text().isEmpty() && event->text().at(0).isPrint() &&
                           !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    if (!isReadOnly() && (character || key == Qt::Key_Backspace || key == Qt::Key_Delete))
        ungroupThousands();
    if (isReadOnly())
        QLineEdit::keyPressEvent(event);
    else if (continued_ && event->matches(QKeySequence::Paste))
        typeOn(QGuiApplication::clipboard()->text());
    else if (continued_ && character)
        typeOn(event->text());
    else if (character && event->modifiers() & Qt::KeypadModifier && event->text() == "." &&
             !isTextKind(format_.TypeChamp) && !isDateOrTime(format_.TypeChamp))
        typeText(SeparateurDecimal()); // the keypad has no other
    else if (character)
        typeText(event->text());
    else if (key == Qt::Key_F2 && format_.TypeChamp == FieldKind::Date)
        openCalendar();
    else if (key == Qt::Key_Up || key == Qt::Key_Down)
        step(key == Qt::Key_Up ? 1 : -1);
    else
        QLineEdit::keyPressEvent(event);
}

// A text longer than its field is best recognised by its beginning.
void ValueEdit::focusInEvent(QFocusEvent* event)
{
    QLineEdit::focusInEvent(event);
    const int length = int(text().size());
    const bool isLong = fontMetrics().horizontalAdvance(text()) > contentsRect().width();
    if (isLong && selectionLength() == length)
        setSelection(length, -length);
}

void ValueEdit::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    clicked_ = false;
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::MouseFocusReason)
        setCursorPosition(0);
}

void ValueEdit::contextMenuEvent(QContextMenuEvent* event)
{
    if (format_.TypeChamp == FieldKind::Date && !isReadOnly())
        openCalendar();
    else
        QLineEdit::contextMenuEvent(event);
}

void ValueEdit::mouseReleaseEvent(QMouseEvent* event)
{
    QLineEdit::mouseReleaseEvent(event);
    // A code, an amount or a date is retyped rather than corrected: "12" must not go in front of
    // "0,00". A second click places the caret.
    const bool retyped = isMasked(format_.TypeChamp) || !isTextKind(format_.TypeChamp);
    if (!std::exchange(clicked_, true) && retyped && !typed() && !hasSelectedText())
        selectAll();
}

void ValueEdit::step(int direction)
{
    if (isDateOrTime(format_.TypeChamp))
        return stepDateOrTime(direction);
    if (!isIntegerType(format_.TypeChamp))
        return;
    double next = parseNumber(text()).value_or(0) + direction;
    if (!fitsField(format_, next))
        return;
    setTypedText(ravo::displayText(format_, next));
    selectAll();
}

void ValueEdit::stepDateOrTime(int direction)
{
    const bool date = format_.TypeChamp == FieldKind::Date;
    const bool whole = selectionLength() == text().size();
    const int caret = hasSelectedText() ? selectionStart() : cursorPosition();
    const int index = std::min(caret / partLength, date ? 2 : 1);
    const SteppedPart part = whole ? SteppedPart::Whole : SteppedPart(index + 1);

    if (const std::optional<DayNumber> day = parseDate(text()); date && day) {
        setTypedText(FormateDate(stepDate(*day, part, direction)));
    } else if (const std::optional<int> minutes = parseTime(text()); !date && minutes) {
        const QTime now = QTime::currentTime();
        const int from = text().isEmpty() ? HEURE_Compose(now.hour(), now.minute()) : *minutes;
        setTypedText(HEURE_Formate(stepTime(from, part, direction)));
    } else {
        return bip_erreur();
    }
    if (whole)
        selectAll();
    else
        setSelection(index * partLength, part == SteppedPart::Third ? 4 : 2);
}

void ValueEdit::openCalendar()
{
    const QString before = text();
    const bool typedBefore = typed();
    const auto show = [this](DayNumber day) {
        setTypedText(FormateDate(day));
        selectAll();
    };
    const auto cancel = [=, this] {
        setTypedText(before);
        setModified(typedBefore);
        selectAll();
    };
    popUpCalendar(*this, parseDate(before).value_or(0), show, cancel);
}

int ValueEdit::expectedLength() const
{
    if (isDateOrTime(format_.TypeChamp))
        return format_.TypeChamp == FieldKind::Date ? dateLength : timeLength;
    if (format_.LG > 0)
        return format_.LG;
    if (!mask_.forme.isEmpty())
        return int(mask_.forme.size());
    return capacity_ > 0 ? capacity_ : unknownLength;
}

int ValueEdit::widthFor(int characters) const
{
    // Short texts are mostly codes in capitals, which are wider than the letters of a sentence.
    const bool capitals = isTextKind(format_.TypeChamp) && characters <= narrowestLongField;
    const int unit = fontMetrics().horizontalAdvance(capitals ? u'D' : u'0');
    const int buttons = int(actions().size()) * QLineEdit::sizeHint().height();
    return (characters + 2) * unit + buttons;
}

QSize ValueEdit::sizeHint() const
{
    return {widthFor(std::min(expectedLength(), widestField)), QLineEdit::sizeHint().height()};
}

QSize ValueEdit::minimumSizeHint() const
{
    const int width = widthFor(std::min(expectedLength(), narrowestLongField));
    return {std::min(width, sizeHint().width()), QLineEdit::minimumSizeHint().height()};
}

} // namespace ravo
