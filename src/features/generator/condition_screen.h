// The screens of one condition and of one sort field of a selection.
#pragma once

#include "core/payroll/selection/field_dictionary.h"

#include <QString>

namespace ravo {

// The condition that every value meets.
ConditionGA conditionOuverte(const F_CRT& champ);
// "de 10 à 20", "Mensuel ou Horaire".
QString decritValeurs(const F_CRT& champ, const ConditionGA& condition);

// Modal. They change their argument only when the user validates, which is the answer.
bool enterCondition(const F_CRT& champ, ConditionGA& condition);
bool enterTri(const F_CRT& champ, TriGA& tri);

} // namespace ravo
