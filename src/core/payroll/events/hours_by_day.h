// The hours of whoever is paid by the hour, day by day, and whether a time clock knows them.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/worked_shifts.h"

namespace ravo {

// Of the weeks in which he worked here, or was to, all are clocked.
bool sontPointes(ContexteEvaluation& contexte, Periode jours, PostesConnus connus);

// With the public holidays that he is paid for, but without those that were entered as extra hours.
HeuresParJour heuresFaites(ContexteEvaluation& contexte, Periode jours, PostesConnus connus);
// And with these.
HeuresParJour toutesSesHeures(ContexteEvaluation& contexte, Periode jours, PostesConnus connus);
// By his planning alone, without his absences.
double heuresPrevuesAuTravail(ContexteEvaluation& contexte, Periode jours);

double somme(const HeuresParJour& heures);

} // namespace ravo
