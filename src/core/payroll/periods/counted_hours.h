// What the reliefs count of what a payslip pays.
#pragma once

#include "core/payroll/calculation/salary_arrears.h"

namespace ravo {

class FileOwner;
struct BulletinPaye;

// Of the owner's current employee, as it was calculated.
PartsDuRappel partsDuBulletinOuvert(FileOwner& fichiers);
PartsDuRappel partsDuBulletin(FileOwner& fichiers, const BulletinPaye& paye);

} // namespace ravo
