#include "core/payroll/transfer/model_numbers.h"

#include "core/database/company/bases.h"
#include "core/payroll/plan/standard_plan.h"
#include "core/runtime/text_forms.h"

#include <algorithm>
#include <vector>

namespace ravo {
namespace {

bool estLeMeme(const F_BMOD& modele, const F_BMOD& sien)
{
    const auto titre = [](const F_BMOD& each) {
        return foldText(each.BM_Intitule.text().trimmed());
    };
    return titre(modele) == titre(sien) ||
           (modele.BM_Code == sien.BM_Code && modele.BM_Code <= ModeleDirigeant);
}

} // namespace

NumerosDesModeles::NumerosDesModeles(const TDescripteurBase* source, const TDescripteurBase* cible,
                                     const std::function<bool(const F_BMOD&)>& arrive)
{
    std::vector<F_BMOD> siens, modeles;
    for (const F_BMOD& sien : records(openFile<F_BMOD>(cible), 1)) {
        siens.push_back(sien);
        propres_.insert(sien.BM_Code);
    }
    std::set<int> pris = propres_;
    for (const F_BMOD& modele : records(openFile<F_BMOD>(source), 1))
        modeles.push_back(modele);
    for (const bool memeNumero : {true, false}) {
        std::erase_if(modeles, [&](const F_BMOD& modele) {
            const auto sien = std::ranges::find_if(siens, [&](const F_BMOD& each) {
                return propres_.contains(each.BM_Code) && estLeMeme(modele, each) &&
                       (!memeNumero || each.BM_Code == modele.BM_Code);
            });
            if (sien == siens.end())
                return false;
            numeros_[modele.BM_Code] = sien->BM_Code;
            propres_.erase(sien->BM_Code);
            return true;
        });
    }
    for (const F_BMOD& modele : modeles) {
        int numero = modele.BM_Code;
        if (!arrive(modele)) {
            numeros_[numero] = pris.contains(numero) ? 0 : numero;
            continue;
        }
        while (!pris.insert(numero).second)
            ++numero;
        numeros_[modele.BM_Code] = numero;
    }
}

int NumerosDesModeles::deLaCible(int code) const
{
    const auto numero = numeros_.find(code);
    return numero == numeros_.end() ? 0 : numero->second;
}

bool NumerosDesModeles::estPropre(int numero) const
{
    return propres_.contains(numero);
}

} // namespace ravo
