// The root of every field control: it ties an editor widget to a descriptor, asks the field's
// handler at the right moments and applies the answers.
//
// The screen window moves the focus and decides when a field is entered or left. A control only
// shows a value (AfficheDonnee) and reads back what was typed (TransferOut). It is built before its
// value is bound and before the screen's handlers exist, so its constructor uses neither. Then come
// FixeFormat, the screen's init, Actualise, and at each redisplay Lie and FixeEtat.
#pragma once

#include "core/forms/handlers.h"
#include "core/forms/screen_description.h"

#include <QWidget>

class QKeyEvent;
class QLabel;

namespace ravo {

class TMyMDIChild;

class TEditChamps : public QWidget {
public:
    TEditChamps(TMyMDIChild& ecran, const ScreenItem& item);
    ~TEditChamps() override;

    TMyMDIChild& ecran() const { return ecran_; }
    const ScreenItem& item() const { return item_; }
    DescripteurChamp& descripteur() { return descripteur_; }
    const DescripteurChamp& descripteur() const { return descripteur_; }
    // The stored value. A field that no binder knows has one of its own, which starts as
    // Text="...".
    const ValueRef& donnee() const { return descripteur_.donnee; }
    bool editable() const { return editable_; }
    bool bound() const { return bound_; }
    QWidget* editor() const { return editor_; }

    // The field that holds a widget, or none.
    static TEditChamps* containing(QWidget* widget);

    // --- What a control implements

    // Applies length, decimals and mask to the editor.
    virtual void FixeFormat() {}
    // Runs after each init of the screen, and each time the field's page is shown.
    virtual void Actualise() {}
    // Shows the stored value and forgets what was typed.
    virtual void AfficheDonnee() {}
    // Writes what was typed into `candidate`, which starts as a copy of the stored value and must
    // be left alone when nothing was typed. False refuses the text (31/02) without asking the
    // handler.
    virtual bool TransferOut(const ValueRef& candidate);
    // Stores an accepted value.
    virtual void TransferIn(const ValueRef& accepted);
    // Applies a display state, extended ones included (see plainAnswer). The default enables,
    // disables or hides, then calls AfficheDonnee.
    virtual void FixeEtat(Answer state);
    // Binds the field; a list also binds its columns, with TMyMDIChild::bind.
    virtual void Lie();

    // Validate event: TransferOut, the handler, then TransferIn or back to the stored value.
    // `command` is a field command, or 0 when the field is being left. The caller redisplays.
    virtual Answer PeutQuitter(int command = 0);
    // Enter event, as a plain answer.
    virtual Answer ValideSaisie();
    // Runs on every field before a screen command or request; a list reloads its current row.
    virtual void AvantCommande() {}
    // A record of this file was changed on another workstation.
    virtual void Notification(int /*fichier*/) {}
    // Gives the editor the keyboard.
    virtual void PrendFocus();

    // Whether Tab or a click may stop here. Not in a screen opened for consultation, by default:
    // lists and buttons override this.
    virtual bool AccepteFocus() const;
    // False for a button: a click on it neither validates the focused field nor moves the focus.
    virtual bool focusOnClick() const { return true; }
    // Tab, Return and Esc go to the screen, unless the control claims this press.
    virtual bool usesKey(const QKeyEvent&) const { return false; }
    // Return was pressed in the screen and this is its default button.
    virtual void Clic() {}
    virtual void setDefaultLook(bool /*isDefault*/) {}
    // True when the control shows item().text itself (check box, button): it then gets no label.
    virtual bool showsOwnCaption() const { return false; }
    virtual void setCaption(const QString& caption);
    QString caption() const { return caption_; }

    // --- What a control calls

    // Calls the handler of `call.field` (this field or one of its columns) inside the screen.
    Answer AppelleProcedure(FieldCall& call);
    Answer AppelleProcedure(FieldEvent event, int command = 0);
    // Validates at once and acts on the answer (redisplay...): for a check box, a radio or a combo
    // that was just changed, for the zoom button (commandeZoom) and for a list's commands.
    Answer commit(int command = 0);

    // Whether something was typed that is not stored yet.
    bool edited();
    // Whether a refusal to be left would lose something typed.
    virtual bool holdsInput() { return edited(); }

    // --- For the screen window

    QLabel* label() const { return label_; }
    void setLabel(QLabel* label) { label_ = label; }
    // Shows or hides the field with its label; the user's own choice to hide it prevails.
    void setShown(bool shown);
    bool shown() const { return shown_ && !hiddenByUser_; }
    void setHiddenByUser(bool hidden);
    bool hiddenByUser() const { return hiddenByUser_; }

protected:
    // Puts the editor in the field. The field takes its size policy: an editor that expands
    // vertically (list, memo) takes the room left in the screen.
    void setEditor(QWidget* editor);
    // Adds a widget on the right of the editor, such as the zoom button.
    void addAccessory(QWidget* accessory);
    // Lets the user type or not. The default enables or disables the editor and its accessories.
    virtual void setEditable(bool editable);

private:
    void applyVisibility();
    bool lockedByConsultation() const;

    TMyMDIChild& ecran_;
    ScreenItem item_;
    DescripteurChamp descripteur_;
    ValueCopy ownValue_;
    QString caption_;
    QWidget* editor_ = nullptr;
    QLabel* label_ = nullptr;
    bool editable_ = true;
    bool bound_ = false;
    bool shown_ = true;
    bool hiddenByUser_ = false;
};

// Whether fields of this type have no control, and only carry a handler.
bool isInvisible(FieldKind type);

// Builds the control of a field. A screen may replace a type's factory while it is open.
using FieldFactory = std::function<TEditChamps*(TMyMDIChild&, const ScreenItem&)>;

// Answers the factory that it replaces.
FieldFactory SAISVARS_FixeFabriqueType(FieldKind type, FieldFactory factory);
TEditChamps* createField(TMyMDIChild& ecran, const ScreenItem& item);

template <class Control>
FieldFactory factoryOf()
{
    return [](TMyMDIChild& ecran, const ScreenItem& item) { return new Control(ecran, item); };
}

} // namespace ravo
