#include "core/datamodel/helpers/roundings.h"

#include "core/datamodel/company/company.h"
#include "core/forms/decimals.h"
#include "core/runtime/amounts.h"

#include <cmath>
#include <iterator>

namespace ravo {
namespace {

// 1.15 * 100 is 114.99999999999999, which must not go down to 114.
double withoutBinaryNoise(double value)
{
    return ArrondiDecimales(6, value);
}

} // namespace

double DonneVurArrondi(int kind)
{
    return roundingStep(SAISVARS_NbDecimales(kind));
}

double ArrondiSelonDecimales(int kind, double value)
{
    return ArrondiDecimales(SAISVARS_NbDecimales(kind), value);
}

double ConvertitEnMonnaieEquivalence(double montant)
{
    constexpr int rateDecimals = 5;
    const F_PAI& pai = parametresPaie();
    const double taux = ArrondiDecimales(rateDecimals, pai.PP_TauxdeConversion);
    if (taux == 0)
        return 0;
    const bool quotedInPayCurrency = pai.PP_MonnaieDeCotation == pai.PP_MonnaieTenuePaie.Code;
    return ArrondiDecimales(pai.PP_NbDecimales_Montant,
                            quotedInPayCurrency ? montant * taux : montant / taux);
}

double ArrondiDUCS(int decimales, double valeur)
{
    return ArrondiDecimales(decimales, valeur);
}

double ArrondiSelonType(double valeur, int type, int genreDecimales)
{
    switch (type) {
    case TypeArrondi::Entier:
        return ArrondiDecimales(0, valeur);
    case TypeArrondi::EntierSuivant: {
        const double exact = withoutBinaryNoise(valeur);
        return std::trunc(exact) == exact ? exact : std::trunc(exact) + 1;
    }
    case TypeArrondi::SelonDecimales:
        return ArrondiSelonDecimales(genreDecimales, valeur);
    case TypeArrondi::Centime:
        return ArrondiDUCS(2, valeur);
    default:
        return valeur;
    }
}

double ArrondiPuissanceDix(int pas, int methode, double valeur)
{
    constexpr double factors[] = {1, 10, 100, 1000, 10000};
    constexpr double largestWithDecimals = 1e15;
    if (pas < 1 || pas > std::ssize(factors))
        return valeur;
    const double factor = factors[pas - 1];
    if (!(std::abs(valeur * factor) < largestWithDecimals))
        return valeur;

    const double scaled = withoutBinaryNoise(valeur * factor);
    const double whole = methode == MethodeArrondi::Inferieur   ? std::floor(scaled)
                         : methode == MethodeArrondi::Superieur ? std::ceil(scaled)
                                                                : ArrondiDecimales(0, scaled);
    return whole == 0 ? 0 : whole / factor;
}

} // namespace ravo
