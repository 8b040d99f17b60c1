// What whoever has just come worked beyond his contract. The certificates for the daily allowances
// count his first days, or their whole month, by his contract and his planning: overtime, and the
// extra hours of a part-timer, are paid besides (articles R323-4 and R433-4 of the social security
// code).
#pragma once

#include "core/payroll/documents/certified_stoppage.h"

namespace ravo {

struct BulletinPaye;

// Adds those of his days before the stoppage, as that payslip pays them. Those that were typed
// without a day are shared out between these days and those after it.
void ajouteSesHeuresEnPlus(DossierSalarie& dossier, const BulletinPaye& bulletin,
                           const Periode& arret, SalaireDeJours& gagne);
// What those of the whole month are paid, with the overtime that absences take of it.
double heuresEnPlusDuMois(DossierSalarie& dossier, const BulletinPaye& bulletin, DayNumber mois);

} // namespace ravo
