// Amounts as the open company keeps them.
#pragma once

namespace ravo {

// `kind` is a decimal kind (forms/decimals.h). One unit of its last decimal: 0.01 for two.
double DonneVurArrondi(int kind);
// The payroll rounding, to the decimals of a kind.
double ArrondiSelonDecimales(int kind, double value);

// 0 when the company has no conversion rate.
double ConvertitEnMonnaieEquivalence(double montant);

} // namespace ravo
