// The field that holds a form designer: <Champ TypeChamp="formulaire"/>. It is the report
// generator's designer (TQNFormulaire), unless it has Autonome="1". What is chosen in its
// right-click menus comes to the screen as a command.
#pragma once

#include "toolkit/designer/designer.h"
#include "toolkit/windows/field_control.h"

namespace ravo {

class TFormulaire2 : public TEditChamps {
public:
    TFormulaire2(TMyMDIChild& ecran, const ScreenItem& item);

    TFormulaire& designer() const { return *designer_; }

    bool usesKey(const QKeyEvent& event) const override { return designer_->usesKey(event); }

private:
    TFormulaire* designer_;
};

} // namespace ravo
