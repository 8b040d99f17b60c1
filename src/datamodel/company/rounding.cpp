#include "datamodel/company/rounding.h"

#include "datamodel/company/company.h"
#include "forms/decimals.h"
#include "runtime/amounts.h"

namespace ravo {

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

} // namespace ravo
