// The totals of a trainee over the years of his training agreement.
#pragma once

#include "database/record_file.h"
#include "datamodel/records/F_PARTICCONVENTIONS.h"

namespace ravo {

double SommeJoursConventions(int participant, const File<F_PARTICCONVENTIONS>& conventions);
double SommeHeuresConventions(int participant, const File<F_PARTICCONVENTIONS>& conventions);
double SommeHeuresAbsenceConventions(int participant, const File<F_PARTICCONVENTIONS>& conventions);

} // namespace ravo
