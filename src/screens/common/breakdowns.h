// The analytic breakdowns of an organisation unit or of an establishment.
#pragma once

#include "database/file_set.h"
#include "print/job/print_levels.h"

namespace ravo {

// VA_Ventilation: a unit's is its kind plus 1.
constexpr int ventilationEtablissement = 5;

// The present ones and those of the history.
[[nodiscard]] bool supprimeVentilations(TBaseF& files, int genre, const QString& code);

// Whether one of the codes that `wanted` accepts has a breakdown; if not, the user is told.
bool requireVentilations(TBaseF& files, int genre,
                         const std::function<bool(const QString&)>& wanted);

// The print level that reads the breakdowns of `code()`, each with its account in file 17.
LectureFiche lectureVentilations(TBaseF& files, int genre, std::function<QString()> code);

} // namespace ravo
