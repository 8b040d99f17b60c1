// Check boxes. A click is validated at once.
#pragma once

#include "toolkit/windows/field_control.h"

class QButtonGroup;
class QCheckBox;

namespace ravo {

// Any value but 0 is checked.
class TCheckBoolean : public TEditChamps {
public:
    TCheckBoolean(TMyMDIChild& ecran, const ScreenItem& item);

    void AfficheDonnee() override;
    bool TransferOut(const ValueRef& candidate) override;
    bool showsOwnCaption() const override { return true; }
    void setCaption(const QString& caption) override;

protected:
    virtual bool isSet(const ValueRef& value) const { return value.integer() != 0; }
    virtual void set(const ValueRef& value, bool on) const { value.setNumber(on); }

private:
    QCheckBox* box_;
};

// Bit Valeur of a set, whose other bits are left alone. Without a label, it takes its code's text.
class TCheckBox3 : public TCheckBoolean {
public:
    TCheckBox3(TMyMDIChild& ecran, const ScreenItem& item);

protected:
    bool isSet(const ValueRef& value) const override;
    void set(const ValueRef& value, bool on) const override;
};

// A set of codes: one box for each code of its table, ParLigne on a line. With Partiels, a code may
// be held in part: the bit so much further says it, and its box has a third state to come back to.
class TEnsembleChamps : public TEditChamps {
public:
    TEnsembleChamps(TMyMDIChild& ecran, const ScreenItem& item);

    void AfficheDonnee() override;
    bool TransferOut(const ValueRef& candidate) override;
    void PrendFocus() override;

private:
    QButtonGroup* boxes_; // by code
    int partials_;
};

} // namespace ravo
