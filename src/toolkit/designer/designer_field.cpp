#include "toolkit/designer/designer_field.h"

#include "toolkit/windows/screen_window.h"

namespace ravo {

TFormulaire2::TFormulaire2(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item),
      designer_(new TFormulaire(item.flag("Autonome") ? DesignerOptions() : TQNFormulaire))
{
    setEditor(designer_);
    designer_->menuChosen = [&ecran](int command) {
        ecran.TraiteCommande({Command::Screen, command});
    };
}

} // namespace ravo
