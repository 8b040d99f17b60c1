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
    void PrendFocus() override;
    // Only a page with controls does. Tab goes through them before it leaves the field.
    bool AccepteFocus() const override;
    bool usesKey(const QKeyEvent& event) const override;
    bool showsOwnCaption() const override { return true; }

protected:
    void setEditable(bool) override {}
    bool focusNextPrevChild(bool next) override;

private:
    // The control beside the one that has the keyboard, or none.
    QWidget* voisin(bool next) const;

    TOLEWebBrowser* navigateur_;
};

// The browser of a screen's page; null when it has none.
TOLEWebBrowser* navigateurDe(const QWidget& ecran);

} // namespace ravo
