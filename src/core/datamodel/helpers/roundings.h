// Rounding to the company's decimals, and the roundings that constants and declarations choose by
// number.
#pragma once

namespace ravo {

// `kind` is a decimal kind (forms/decimals.h). One unit of its last decimal: 0.01 for two.
double DonneVurArrondi(int kind);
// The payroll rounding, to the decimals of a kind.
double ArrondiSelonDecimales(int kind, double value);
inline double PRG_X_ArrondiFormat(int kind, double value)
{
    return ArrondiSelonDecimales(kind, value);
}

// 0 when the company has no conversion rate.
double ConvertitEnMonnaieEquivalence(double montant);

// The payroll rounding, by the name that the declarations give it.
double ArrondiDUCS(int decimales, double valeur);

namespace TypeArrondi {
constexpr int Entier = 0;
constexpr int EntierSuivant = 1; // the whole part plus 1, unless it is whole: -2.5 gives -1
constexpr int SelonDecimales = 2;
constexpr int Centime = 3;
} // namespace TypeArrondi

double ArrondiSelonType(double valeur, int type, int genreDecimales);

namespace MethodeArrondi {
constexpr int Inferieur = 1;
constexpr int Superieur = 2; // any other method takes the nearest
} // namespace MethodeArrondi

// Steps 1 to 5 round to 0 to 4 decimals; any other leaves the value as it is.
double ArrondiPuissanceDix(int pas, int methode, double valeur);

} // namespace ravo
