#include "core/maintenance/conversion/currency/money_marks.h"

#include "core/database/company/bases.h"

namespace ravo {

MarquesMonetaires::MarquesMonetaires(DonneesDePaie& donnees) : donnees_(donnees)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleTypeNumero(*constantes, ConstantePredefinie, 0);
    for (const F_CST& constante : recordsOf(constantes, 2, &F_CST::CT_TypeCst)) {
        if (!isMonetaire(constante.CT_Constante1))
            continue;
        const int code = lowByte(constante.CT_CodeOperateur);
        champs_.insert({code, toutOperande});
        champs_.insert({code, lowByte(constante.CT_Operande1)});
    }
    for (const F_BIL& indicateur : records(openFile<F_BIL>(), 1)) {
        if (isMonetaire(indicateur.IB_Valeur))
            indicateurs_.insert(indicateur.IB_Code);
    }
}

bool MarquesMonetaires::cumul(int numero) const
{
    const F_CST* definition = donnees_.constanteDuCumul(numero);
    return definition && isMonetaire(definition->CT_Constante1);
}

bool MarquesMonetaires::element(int rubrique, Element element) const
{
    const F_RUB* fiche = donnees_.rubrique(rubrique);
    return fiche && isMonetaire(operandeDeRubrique(*fiche, element));
}

bool MarquesMonetaires::nature(const ShortString<4>& code) const
{
    const F_GHR* nature = donnees_.nature(code);
    return nature && isMonetaire(nature->NE_NombreDefaut);
}

} // namespace ravo
