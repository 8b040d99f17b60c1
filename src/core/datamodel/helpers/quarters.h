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

int NombreDeJoursDuMois(DayNumber jour);

} // namespace ravo
