// The totals of a training agreement over its years: those of a trainee, and those of a session.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_PARTICCONVENTIONS.h"

namespace ravo {

double SommeJoursConventions(int participant, const File<F_PARTICCONVENTIONS>& conventions);
double SommeHeuresConventions(int participant, const File<F_PARTICCONVENTIONS>& conventions);
double SommeHeuresAbsenceConventions(int participant, const File<F_PARTICCONVENTIONS>& conventions);

double TotalHeuresConvention(const F_FORMATION& formation);
double TotalJoursConvention(const F_FORMATION& formation);
double TotalHeuresAbsenceConvention(const F_FORMATION& formation);

} // namespace ravo
