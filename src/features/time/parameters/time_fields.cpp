#include "features/time/parameters/time_fields.h"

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

Answer reaffiche(FieldCall& call)
{
    return call.validating() && call.changed() ? Answer::YesRedisplay : Answer::Yes;
}

void champSi(ContexteEcran& contexte, const FieldKey& champ, std::function<bool()> ouvert,
             FieldHandler valide)
{
    contexte.onField(
        champ, {.display = [=](FieldCall&) { return ouvert() ? Answer::Yes : Answer::Disabled; },
                .enter = [=](FieldCall&) { return yesIf(ouvert()); },
                .validate = std::move(valide)});
}

} // namespace ravo
