#include "core/payroll/transfer/needed_constants.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/parameters/item_usage.h"

#include <set>

namespace ravo {

DemandeTransfert avecConstantesUtiles(DemandeTransfert demande, const TDescripteurBase* cible)
{
    struct Absente {
        RecordNumber numero;
        QString code;
        std::set<QString> constantes; // that use it
        std::set<int> rubriques;
    };
    std::vector<Absente> absentes;
    std::set<QString> constantes;
    const File<F_CST> siennes = openFile<F_CST>(cible);
    for (const F_CST& constante : records(openFile<F_CST>(), 1)) {
        const QString code = constante.CT_Code.text();
        BSEL_D_PoseCleConstante(siennes, constante.CT_Code, 0);
        if (demande.contient({GenreTransfert::Constantes}, constante.NoEnreg)) {
            constantes.insert(code);
        } else if (estListee(constante) && !found(SCHERCHER(siennes, 1))) {
            Absente& absente = absentes.emplace_back(constante.NoEnreg, code);
            for (const Dependance& utilisatrice : BSEL_D_ListeDependances(constante.CT_Code))
                absente.constantes.insert(utilisatrice.code.text());
            absente.rubriques = rubriquesQuiCitent(code);
        }
    }
    std::set<int> rubriques;
    for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
        if (demande.contient({GenreTransfert::Rubriques}, rubrique.NoEnreg))
            rubriques.insert(rubrique.RU_Rubrique);
    }
    const auto isUsed = [&](const Absente& absente) {
        return std::ranges::any_of(
                   absente.constantes,
                   [&](const QString& code) { return constantes.contains(code); }) ||
               std::ranges::any_of(absente.rubriques,
                                   [&](int code) { return rubriques.contains(code); });
    };
    for (auto used = std::ranges::find_if(absentes, isUsed); used != absentes.end();
         used = std::ranges::find_if(absentes, isUsed)) {
        demande.marques(GenreTransfert::Constantes).add(used->numero);
        constantes.insert(used->code);
        absentes.erase(used);
    }
    return demande;
}

} // namespace ravo
