// The forms of the company's codes: a letter for each character, E for a digit, L for a letter and
// A for either.
#pragma once

#include "core/datamodel/records/F_PAI.h"

#include <QString>

namespace ravo {

// Stored codes have the form of their mask, which therefore stays as it is once there are some.
// `masque` is a NumeroMasque.
bool formeDesCodesFigee(int masque);
// False, and the form stays, when it is none.
bool setFormeDesCodes(F_PAI& parametres, int masque, const QString& forme);

} // namespace ravo
