// How a field says why it refuses a value.
#pragma once

#include "core/forms/handlers.h"

namespace ravo {

// Shows the reason beside the field, and answers No.
Answer refuseAvec(const FieldCall& call, const QString& raison);

} // namespace ravo
