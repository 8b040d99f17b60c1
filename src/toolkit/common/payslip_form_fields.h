// The two fields that say which form payslips take: a model's, and the company's.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

class ContexteEcran;

// `type` is the kind of the form, and `formulaire` the document of the report generator that it
// needs when it is drawn.
void declareFormeDesBulletins(ContexteEcran& contexte, Byte& type, ShortString<8>& formulaire);

} // namespace ravo
