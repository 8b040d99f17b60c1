#include "toolkit/common/refusals.h"

#include "core/runtime/interaction.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

Answer refuseAvec(const FieldCall& call, const QString& raison)
{
    bip_erreur();
    const TEditChamps* control = call.field.controle;
    if (const QWidget* about = control ? control : static_cast<QWidget*>(TMyMDIChild::current()))
        showHint(*about, raison);
    return Answer::No;
}

} // namespace ravo
