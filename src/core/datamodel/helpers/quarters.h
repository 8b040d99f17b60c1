// Quarters of the company's year, and the periods that contribution returns cover.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct F_DUCS1;

// From 1. Quarters count from the company's first payroll month or, with `civil`, from January.
int NumeroTrimestre(int mois, bool civil);
int MoisDansTrimestre(int mois, bool civil);

// The month, quarter or year of a return.
Periode PeriodeDUCS(const F_DUCS1& declaration);

// In ZR_D1_FlagInfosGenerales: payslips of the period have been purged since the return was made. A
// computation would cut it short, and so asks first.
constexpr Byte bulletinsPurges = 0x08;

int NombreDeJoursDuMois(DayNumber jour);

} // namespace ravo
