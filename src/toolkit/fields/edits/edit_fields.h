// The fields that are typed in.
#pragma once

#include "toolkit/windows/field_control.h"

class QPlainTextEdit;
class QToolButton;

namespace ravo {

class ValueEdit;

// Whether the field or column offers a zoom.
bool hasZoom(const ScreenItem& item);
// F5 or F10.
bool isZoomKey(const QKeyEvent& event);

// A small button that never takes the focus.
QToolButton* accessoryButton(const QString& iconName, const QString& tip);
QToolButton* zoomButton();

// Every one-line value: texts, passwords, numbers, masked codes, constants, dates and times.
class TEdit2 : public TEditChamps {
public:
    TEdit2(TMyMDIChild& ecran, const ScreenItem& item);

    void FixeFormat() override;
    void AfficheDonnee() override;
    bool TransferOut(const ValueRef& candidate) override;
    Answer PeutQuitter(int command = 0) override;
    void FixeEtat(Answer state) override;
    void PrendFocus() override;
    bool usesKey(const QKeyEvent& event) const override;

    // The text being edited; writing it counts as typing.
    QString LitTexte() const;
    void EcritTexte(const QString& text);
    void FixeLongueurMax(int length);
    // Shows this text while the value is that code and isn't edited: see constant_values.h.
    void showInPlaceOf(const QString& code, const QString& text);

protected:
    // For the fields that have a button of their own in place of the zoom.
    struct Bouton {
        const char* icon;
        const char* tip;
    };
    TEdit2(TMyMDIChild& ecran, const ScreenItem& item, Bouton button);

    // What the button, F5 and F10 do.
    virtual void Action();
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    TEdit2(TMyMDIChild& ecran, const ScreenItem& item, QToolButton* button);

    QString textOfCode() const;

    ValueEdit* edit_;
    QToolButton* button_;
    std::pair<QString, QString> worth_; // a code, and what it comes to
};

class TEditEMail : public TEdit2 {
public:
    TEditEMail(TMyMDIChild& ecran, const ScreenItem& item);

protected:
    void Action() override;
};

class TEditUrl : public TEdit2 {
public:
    TEditUrl(TMyMDIChild& ecran, const ScreenItem& item);

protected:
    void Action() override;
};

// The path of a folder, which then ends with "/", or of a file. It need not exist yet.
class TEditVolume : public TEdit2 {
public:
    TEditVolume(TMyMDIChild& ecran, const ScreenItem& item);

    bool TransferOut(const ValueRef& candidate) override;
    Answer Parcourir();

protected:
    void Action() override { Parcourir(); }

private:
    QString normalised(const QString& path) const;
};

// Several lines of text.
class TMemoChampsInputpro : public TEditChamps {
public:
    TMemoChampsInputpro(TMyMDIChild& ecran, const ScreenItem& item);

    void AfficheDonnee() override;
    bool TransferOut(const ValueRef& candidate) override;
    bool usesKey(const QKeyEvent& event) const override;

protected:
    void setEditable(bool editable) override;

private:
    QString typedText() const;
    void dropExcess();

    QPlainTextEdit* edit_;
};

} // namespace ravo
