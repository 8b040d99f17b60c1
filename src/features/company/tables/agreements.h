// The collective agreements.
#pragma once

#include <QString>

namespace ravo {

void COL_L_GereConventions();
// Both are modal, and change `code` only when the user chose, or created, an agreement.
bool ChoisitConventionCollective(QString& code);
void GereConventionCollective(QString& code);

void registerAgreements();

} // namespace ravo
