// A push button. It sends its number, Message, to the screen; or, when its Ttype makes it a field
// button, to the field of its own family.
#pragma once

#include "toolkit/windows/field_control.h"

class QPushButton;

namespace ravo {

class TButton2 : public TEditChamps {
public:
    TButton2(TMyMDIChild& ecran, const ScreenItem& item);

    void Actualise() override;
    Answer PeutQuitter(int command = 0) override;
    void Clic() override;

    bool AccepteFocus() const override { return true; }
    bool focusOnClick() const override { return false; }
    void setDefaultLook(bool isDefault) override;
    bool showsOwnCaption() const override { return true; }
    void setCaption(const QString& caption) override;

private:
    bool isFieldButton() const;
    QKeySequence key() const;

    QPushButton* button_;
};

} // namespace ravo
