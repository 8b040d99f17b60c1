// What a declaration takes from those of the shorter periods that it covers: the payments already
// made, and for the annual recapitulation the lines. Each month counts once: a quarter that is
// declared stands for its months.
#pragma once

#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_tables.h"

namespace ravo {

// Whether the period of `autre` is a part of that of `entete`.
bool covers(const F_DUCS1& entete, const F_DUCS1& autre);
// Those of the same establishment, fund and group, whatever its APE code was then.
std::vector<F_DUCS1> declarationsDeMemeSource(const F_DUCS1& entete, const TablesDUCS& tables);
std::vector<F_DUCS1> periodesIncluses(const F_DUCS1& entete, const TablesDUCS& tables);

// The amount to pay and its payments. False when a payment names an incomplete account, and the
// declaration then asks for none.
bool totalDUCS(F_DUCS1& entete, std::vector<F_DUCS2>& lignes, const F_ETC& rattachement,
               const QString& organisme, const TablesDUCS& tables);

// After the last period of the year, for a fund whose periodicity asks for it: writes a declaration
// of the whole year beside the period's, or in its place. Inside the caller's transaction.
[[nodiscard]] bool DUCS_E_RecapitulatifAnnuel(const F_DUCS1& entete, int periodicite,
                                              const OptionsDUCS& options, const TablesDUCS& tables);

// Writes again the recapitulations of the payroll year that ends the options' period.
BilanDUCS DUCS_E_LanceRecapitulatifs(const OptionsDUCS& options);

} // namespace ravo
