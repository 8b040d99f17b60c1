// The one-line editor of texts, numbers, codes, dates and times, for fields and grid cells alike.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/forms/input_masks.h"

#include <QLineEdit>

namespace ravo {

class ValueEdit : public QLineEdit {
public:
    explicit ValueEdit(QWidget* parent = nullptr);

    // Copies the mask slot and the decimals as they are now: the slot may soon be another screen's.
    void setFormat(const DescripteurChamp& field);

    // Shows a value and forgets what was typed.
    void showValue(const ValueRef& value);
    // Shows a text that is no value, such as "(Calculé)".
    void showText(const QString& text);
    // Replaces the text as if the user had typed it.
    void setTypedText(const QString& text);

    bool typed() const { return isModified(); }
    // Stores what was typed, if anything. False, with `target` unchanged, when it is no value.
    bool read(const ValueRef& target) const;

    // What the field shows beside its number, and a user may type after it.
    void setUnit(const QString& unit) { unit_ = unit; }

    // Whether the name of what a code stands for may be typed in its place.
    void setNamed(bool named) { named_ = named; }
    // Whether that is what was typed, when it is no value.
    bool holdsName() const { return typed() && mayBeName(text()); }

    // One keystroke, at the caret. False, with a beep, when it is refused.
    bool typeText(const QString& characters);
    // What is typed or pasted beyond its length goes on in the next field.
    void setContinued(bool continued) { continued_ = continued; }

    // Beeps, and says why this text is no value.
    void refuse(const QString& text) const;

    void openCalendar();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    bool allows(const QString& characters) const;
    QString withoutUnit(const QString& typed) const;
    bool mayBeName(const QString& text) const;
    bool isFull() const;
    void typeOn(const QString& characters);
    void keepRefused(const QString& typed);
    void selectDigitToOverwrite();
    void ungroupThousands();
    void step(int direction);
    void stepDateOrTime(int direction);
    int widthFor(int characters) const;
    int expectedLength() const;

    DescripteurChamp format_;
    MasqueSaisie mask_;
    QString unit_;
    QString dropped_;  // what was typed up to a refused key, if that was the last one
    int capacity_ = 0; // of the text shown last
    bool recordText_ = false;
    bool clicked_ = false; // since it got the focus
    bool continued_ = false;
    bool named_ = false;
};

} // namespace ravo
