// The closed months that another program paid: their payslips, with their lines and cumuls.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct ContexteEvaluation;
struct F_HAFF;
struct F_HCOT;
struct F_HCUM;
struct LigneDeFiche;

// A day may have more than one payslip, where a new closing makes another one.
int rangDuBulletin(const F_HAFF& bulletin);
int rangDuBulletin(const LigneDeFiche& affectation);
Periode joursDe(const F_HAFF& bulletin);
// Those of the payslip that the line is about.
Periode joursDonnes(DayNumber date, const LigneDeFiche& affectation);
bool seRecoupent(const Periode& a, const Periode& b);
// Why the line can't be history that another program made; 0 if it can.
int refusDuMois(ContexteEvaluation& contexte, DayNumber date, const Periode& jours);

// They answer an error, or 0.
int takeOverMoisRubrique(ContexteEvaluation& contexte, const F_HCOT& lue,
                         const LigneDeFiche& affectation);
int takeOverMoisCumul(ContexteEvaluation& contexte, const F_HCUM& lue,
                      const LigneDeFiche& affectation);

} // namespace ravo
