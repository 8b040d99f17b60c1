// An establishment's own copy of the funds that it pays: address, numbers and means of payment.
#pragma once

#include <QString>

namespace ravo {

// Modal.
void ETA_L_RattachementsCaisses(const QString& etablissement);

void declareAttachmentSamples();

} // namespace ravo
