// The days of a stoppage that the law has the employer pay a part of leave his ceiling whole; those
// that nobody pays lower it (article R242-2 of the social security code).
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Of this year's stoppages, the days that nobody pays as they are known now, less those that closed
// payslips have taken off the ceiling: in thousandths of days of a month of 30.
enum class Arrets { DuMois, DAvant };
double joursSansSalaire(ContexteEvaluation& contexte, Arrets mois);

// Of these days, which go back as he had left, those whose ceiling closed payslips had: `payes`, on
// which he wasn't away, and those of a stoppage whose salary was kept.
std::vector<Periode> joursAuPlafond(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                                    const std::vector<Periode>& payes);

// Of the days of last year that the open payslip withholds, the part that nobody pays.
double partSansSalaireDeLAnPasse(ContexteEvaluation& contexte);

} // namespace ravo
