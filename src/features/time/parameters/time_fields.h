// How the fields of the working-time screens make their screen follow, and are greyed.
#pragma once

#include "core/forms/screen_context.h"
#include "toolkit/common/refusals.h"

namespace ravo {

// Whether a field has something to check: it was changed, or its list was asked for.
inline bool needsCheck(const FieldCall& call)
{
    return call.validating() && (call.changed() || call.zoom());
}

// A handler that only makes the screen follow its field.
Answer reaffiche(FieldCall& call);

// A field that is greyed unless the condition holds.
void champSi(ContexteEcran& contexte, const FieldKey& champ, std::function<bool()> ouvert,
             FieldHandler valide = reaffiche);

} // namespace ravo
