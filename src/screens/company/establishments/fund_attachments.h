// An establishment's own copy of the funds that it pays: address, numbers and means of payment.
#pragma once

#include "datamodel/records/F_KES.h"
#include "forms/handlers.h"

#include <optional>

namespace ravo {

// Modal.
void ETA_L_RattachementsCaisses(const QString& etablissement);

// Validates a field that holds the number of a fund, and answers that fund: a blank one for 0,
// nothing when the number is refused.
std::optional<F_KES> saisieCaisse(FieldCall& call);

void declareAttachmentSamples();

} // namespace ravo
