// Quarters of the company's year, and the periods that contribution returns cover.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct TDescripteurBase;
struct F_DUCS1;

// From 1. Quarters count from the company's first payroll month or, with `civil`, from January.
int NumeroTrimestre(int mois, bool civil);
int MoisDansTrimestre(int mois, bool civil);

// The month, quarter or year of a return.
Periode PeriodeDUCS(const F_DUCS1& declaration);
// The last day whose payslips are all in it. One that no computation made is taken at its word.
DayNumber bulletinsComptesJusquAu(const F_DUCS1& declaration);

// In ZR_D1_FlagInfosGenerales: payslips of the period have been purged since the return was made. A
// computation would cut it short, and so asks first.
constexpr Byte bulletinsPurges = 0x08;
// There too: the return counted payslips that may owe another amount by now, as their month was
// still open, or as one of them was corrected since. What looks for the next period compares them.
constexpr Byte bulletinsARevoir = 0x40;
// Tells the returns that count the payslips of that day. Writes inside the caller's transaction.
[[nodiscard]] bool marqueBulletinsARevoir(DayNumber jour);
// The same for all of a company: its closed payslips are declared in another way.
[[nodiscard]] bool marqueTousBulletinsARevoir(const TDescripteurBase* bases);

int NombreDeJoursDuMois(DayNumber jour);

} // namespace ravo
