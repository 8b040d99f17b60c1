// The months that another program paid, before the company's first one here.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <vector>

namespace ravo {

struct F_HAFF;
struct F_RENSSAL;

// A payslip that another program closed: it has no number of a closing.
bool isRepris(const F_HAFF& bulletin);
// Whether that program gave the pay of several months in one sum: that of none is known.
bool estUnTotal(const F_HAFF& bulletin);

// Whether the company has brought payslips of months before its first one here. All that are on
// file are read.
bool hasMoisRepris();

// How many months of the period another program paid him, as far as payslips on file tell.
int moisRepris(const F_RENSSAL& fiche, const Periode& periode);

// The first days of the months of that period that he was employed in, before his first payslip
// here, and that nothing was brought of, though it was of others.
std::vector<DayNumber> moisOublies(const F_RENSSAL& fiche, const Periode& periode);

// How many payroll years ago is the one that annual reports are about: the last that is over, if it
// was paid here, until the current one reaches its last month.
int anneesAvantADeclarer();

// The first day that this company pays him for itself, as far as the payslips on file tell it; else
// 0. Absences of earlier days were settled elsewhere.
DayNumber premierJourRegleIci(const F_RENSSAL& fiche);

// The days of the period that he was employed, and that no payslip on file tells of: they precede
// the company's first month, or their payslips were purged. The end comes before the start when
// there are none.
Periode joursSansBulletin(const F_RENSSAL& fiche, const Periode& periode);

} // namespace ravo
