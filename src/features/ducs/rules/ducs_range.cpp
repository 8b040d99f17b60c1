#include "features/ducs/rules/ducs_range.h"

#include "core/database/company/bases.h"
#include "features/ducs/rules/ducs_tables.h"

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

PlageDUCS PlageDUCS::avecRegroupements(const TablesDUCS& tables) const
{
    std::set<QString> sites;
    std::set<int> caisses;
    for (const auto& [code, site] : tables.etablissements) {
        if (contient(site))
            sites.insert(code);
    }
    for (const auto& [numero, caisse] : tables.caisses) {
        if (contient(caisse))
            caisses.insert(numero);
    }
    bool grown = !sites.empty() && !caisses.empty();
    // Two that are declared together are both in, unless the user left one out.
    const auto join = [&grown](auto& set, const auto& one, const auto& other, bool wanted) {
        if (!wanted || set.contains(one) == set.contains(other))
            return;
        set.insert(one);
        set.insert(other);
        grown = true;
    };
    while (std::exchange(grown, false)) {
        for (const auto& [code, site] : tables.etablissements) {
            for (const auto& [numero, caisse] : tables.caisses) {
                const F_ETC* rattachement = tables.rattachement(code, numero);
                if (!rattachement)
                    continue;
                const F_ETA* deposant = tables.etablissement(rattachement->EC_CodeEtabDeposant);
                if (tables.rupture(*rattachement) != RuptureDUCS::Etablissement && deposant &&
                    caisses.contains(numero))
                    join(sites, code, deposant->ET_Code.text(),
                         !etablissementsExclus.contains(site.NoEnreg) &&
                             !etablissementsExclus.contains(deposant->NoEnreg));
                const F_KES* receveuse = tables.caisse(rattachement->EC_PDUCS_.CaisseRegroupement);
                if (receveuse && sites.contains(code))
                    join(caisses, numero, int(receveuse->KE_Code),
                         !caissesExclues.contains(caisse.NoEnreg) &&
                             !caissesExclues.contains(receveuse->NoEnreg));
            }
        }
    }

    PlageDUCS plage = *this;
    if (sites.empty() || caisses.empty())
        return plage;
    plage.premierEtablissement = std::min(premierEtablissement.text(), *sites.begin());
    plage.dernierEtablissement = std::max(dernierEtablissement.text(), *sites.rbegin());
    plage.premiereCaisse = std::min(int(premiereCaisse), *caisses.begin());
    plage.derniereCaisse = std::max(int(derniereCaisse), *caisses.rbegin());
    for (const auto& [code, site] : tables.etablissements) {
        if (!sites.contains(code))
            plage.etablissementsExclus.add(site.NoEnreg);
    }
    for (const auto& [numero, caisse] : tables.caisses) {
        if (!caisses.contains(numero))
            plage.caissesExclues.add(caisse.NoEnreg);
    }
    return plage;
}

} // namespace ravo
