// Fields that hold the code of a record of another file, with that record's label beside them.
#pragma once

#include "core/datamodel/records/F_KES.h"
#include "core/forms/screen_context.h"
#include "core/session/choosers.h"

#include <optional>

namespace ravo {

// Validates such a field: the zoom opens the list, and an unknown code may be created. None of the
// screen's files moves. An empty code is accepted.
Answer controlCode(FieldCall& call, NatureCode nature, int type = 0);

// The title of what the code names, or the name of an employee; empty when it is unknown.
QString libelleCode(NatureCode nature, const QString& code, int type = 0);
// For a column of a list: an unknown code stands as it is.
QString titreOuCode(NatureCode nature, const QString& code, int type = 0);

// Validates a field that holds the number of a fund, and answers that fund: a blank one for 0,
// nothing when the number is refused.
std::optional<F_KES> saisieCaisse(FieldCall& call);

} // namespace ravo
