// A page (`TypeChamp="page"`): its address is the field's value, or its label. One that begins with
// "." is a file of the product folder.
#pragma once

#include "toolkit/windows/field_control.h"

namespace ravo {

class TOLEWebBrowser;

class TQNOLEWebBrowser : public TEditChamps {
public:
    TQNOLEWebBrowser(TMyMDIChild& ecran, const ScreenItem& item);

    TOLEWebBrowser& navigateur() const { return *navigateur_; }

    void AfficheDonnee() override;
    bool AccepteFocus() const override { return false; }
    bool showsOwnCaption() const override { return true; }

protected:
    void setEditable(bool) override {}

private:
    TOLEWebBrowser* navigateur_;
};

// The browser of a screen's page; null when it has none.
TOLEWebBrowser* navigateurDe(const QWidget& ecran);

} // namespace ravo
