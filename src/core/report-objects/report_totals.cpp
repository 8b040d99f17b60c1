#include "core/report-objects/report_totals.h"

#include "core/runtime/amounts.h"

#include <limits>

namespace ravo {

double sansBruit(double somme)
{
    constexpr int noiseDecimals = 6;
    return ArrondiDecimales(noiseDecimals, somme);
}

void TotauxEdition::OBJETEDI_CumuleTotal(const GroupeTotal& groupe, const CleTotal& cle,
                                         double montant)
{
    groupes_[groupe][cle] += montant;
}

double TotauxEdition::ValeurElement(const GroupeTotal& groupe, const CleTotal& cle) const
{
    const auto sums = groupes_.find(groupe);
    if (sums == groupes_.end())
        return 0;
    const auto sum = sums->second.find(cle);
    return sum == sums->second.end() ? 0 : sansBruit(sum->second);
}

std::vector<CleLigne> TotauxEdition::lignes(const GroupeTotal& groupe, int numero) const
{
    std::vector<CleLigne> found;
    const auto sums = groupes_.find(groupe);
    if (sums == groupes_.end())
        return found;
    const CleTotal first{{numero, std::numeric_limits<double>::lowest()}};
    for (auto sum = sums->second.lower_bound(first);
         sum != sums->second.end() && sum->first.ligne.numero == numero; ++sum) {
        if (found.empty() || found.back() != sum->first.ligne)
            found.push_back(sum->first.ligne);
    }
    return found;
}

void TotauxEdition::forget(int critere)
{
    std::erase_if(groupes_, [=](const auto& groupe) { return groupe.first.critere == critere; });
}

double TotauxColonnes::operator()(int colonne, int rang) const
{
    const auto sum = sums_.find(3 * colonne + rang);
    return sum == sums_.end() ? 0 : sansBruit(sum->second);
}

} // namespace ravo
