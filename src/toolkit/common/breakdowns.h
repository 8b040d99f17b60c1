// The analytic breakdowns of an organisation unit or of an establishment.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/printing/print_levels.h"
#include "core/runtime/dates.h"

namespace ravo {

// Lets the user change how something is shared out over analytic accounts. With the date and type
// of a closed payslip, that payslip keeps breakdowns of its own. An item's, a cumul's and an
// employee's are chosen by axis and the others by plan, which the user can change too.
void ANA_VentilationEntite(int genre, const QString& code, int numero = 0, int typeBulletin = 0,
                           DayNumber date = 0, int plan = 0);

void declareBreakdownSample();

// The present ones and those of the history; with a number, only those of that item or cumul.
[[nodiscard]] bool deleteVentilations(TBaseF& files, int genre, const QString& code,
                                      int numero = 0);

// Whether one of the codes that `wanted` accepts has a breakdown; if not, the user is told.
bool requireVentilations(TBaseF& files, int genre,
                         const std::function<bool(const QString&)>& wanted);

// The print level that reads the breakdowns of `code()`, each with its account in file 17.
LectureFiche lectureVentilations(TBaseF& files, int genre, std::function<QString()> code);

} // namespace ravo
