// What the audit trail records of an employee. Call these before the write: they compare what is
// about to be written with what is stored. They do nothing while the trail is off.
#pragma once

#include "core/datamodel/employee/employee_access.h"

namespace ravo {

class Class_BulletinSalarie;
class Class_CumulSalarie;

// On the personnel record of the set.
void SUIVI_Salarie(const TBaseF& set, ChangementSalarie changement);
void SUIVI_Salarie(const TBaseF& set, const Class_BulletinSalarie& bulletin, int numero);
void SUIVI_Salarie(const TBaseF& set, const Class_CumulSalarie& cumuls, int numero);

} // namespace ravo
