#include "features/time/parameters/time_fields.h"

namespace ravo {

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
