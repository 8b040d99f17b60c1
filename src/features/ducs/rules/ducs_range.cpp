#include "features/ducs/rules/ducs_range.h"

#include "core/database/company/bases.h"

namespace ravo {

PlageDUCS PlageDUCS::entiere()
{
    PlageDUCS plage;
    const auto etablissements = openFile<F_ETA>();
    if (hasRecord(SPREMIERE(etablissements, 1)))
        plage.premierEtablissement = etablissements->ET_Code;
    if (hasRecord(SDERNIERE(etablissements, 1)))
        plage.dernierEtablissement = etablissements->ET_Code;
    const auto caisses = openFile<F_KES>();
    if (hasRecord(SPREMIERE(caisses, 1)))
        plage.premiereCaisse = caisses->KE_Code;
    if (hasRecord(SDERNIERE(caisses, 1)))
        plage.derniereCaisse = caisses->KE_Code;
    return plage;
}

bool PlageDUCS::contient(const F_ETA& etablissement) const
{
    const QString code = etablissement.ET_Code;
    return code >= premierEtablissement.text() && code <= dernierEtablissement.text() &&
           !etablissementsExclus.contains(etablissement.NoEnreg);
}

bool PlageDUCS::contient(const F_KES& caisse) const
{
    return caisse.KE_Code >= premiereCaisse && caisse.KE_Code <= derniereCaisse &&
           !caissesExclues.contains(caisse.NoEnreg);
}

} // namespace ravo
