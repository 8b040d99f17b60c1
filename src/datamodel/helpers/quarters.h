// Quarters of the company's year, and the periods that contribution returns cover.
#pragma once

#include "datamodel/company/payroll_parameters.h"

namespace ravo {

struct F_DUCS1;

// From 1. Quarters count from the company's first payroll month or, with `civil`, from January.
int NumeroTrimestre(int mois, bool civil);
int MoisDansTrimestre(int mois, bool civil);

// The month, quarter or year of a return.
Periode PeriodeDUCS(const F_DUCS1& declaration);

// Despite its name: whether the range overlaps the payroll month in progress.
bool PRG_X_PeriodeDansExercice(DayNumber debut, DayNumber fin);

int NombreDeJoursDuMois(DayNumber jour);

} // namespace ravo
