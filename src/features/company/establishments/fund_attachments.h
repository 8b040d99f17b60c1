// An establishment's own copy of the funds that it pays: address, numbers and means of payment.
#pragma once

#include <QString>

namespace ravo {

// Modal.
void ETA_L_RattachementsCaisses(const QString& etablissement);

void declareAttachmentSamples();

// As prints name them, of a fund or of an establishment's copy: the head counts of a declaration,
// and what is particular to it.
QString effectifsDeclares(int effectifs);
QString typeDeDeclaration(int typeSpecifique);

} // namespace ravo
