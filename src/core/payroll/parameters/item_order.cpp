#include "core/payroll/parameters/item_order.h"

#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/texts.h"

#include <set>

namespace ravo {
namespace {

// What the operands of an item take of the payslip in progress.
class ValeursPrises {
public:
    ValeursPrises(DonneesDePaie& donnees, const F_RUB& rubrique) : donnees_(donnees)
    {
        for (const Element element : elementsDUneRubrique)
            follow(operandeDeRubrique(rubrique, element));
    }

    bool contains(const F_RUB& rubrique) const
    {
        return rubriques_.contains(rubrique.RU_Rubrique) ||
               std::ranges::any_of(cumuls_,
                                   [&](int cumul) { return sensDuCumul(rubrique, cumul) != 0; });
    }

private:
    void follow(const Operand& operande)
    {
        if (operande.isCode() && vues_.insert(operande.code().text()).second)
            follow(operande.code());
    }

    void follow(const CodeConstante& code)
    {
        const F_CST* constante = donnees_.BSEL_D_LitConstante(code);
        if (!constante)
            return;
        int suites = 0;
        switch (constante->CT_TypeCst) {
        case ConstanteCumul:
        case ConstanteCumulBis:
            cumuls_.insert(constante->CT_Operande1);
            return;
        case ConstanteSommeCumuls:
            for (const F_CST_CUMUL& somme : donnees_.cumulsSommes(code)) {
                if (somme.CC_MontantsACumuler & MontantIntermediaire)
                    follow(somme.CC_CodeConstanteCumulIndi);
            }
            return;
        case ConstanteSommeRubriques:
            for (const F_CST_RUBRIQUE& somme : donnees_.rubriquesSommees(code)) {
                if (somme.CRB_MontantsACumuler & MontantIntermediaire &&
                    somme.CRB_Operation != LigneIgnoree)
                    rubriques_.insert(somme.CRB_CodeRubrique);
            }
            return;
        case ConstanteBareme:
            suites = constante->CT_Operande3;
            break;
        case ConstanteTest:
            suites = constante->CT_Operande2 != 0;
            break;
        case ConstanteCalcul:
        case ConstanteValeur:
        case ConstanteDate:
            break;
        default:
            return;
        }
        followOperands(*constante);
        for (int rank = 1; rank <= suites; ++rank) {
            if (const F_CST* suite = donnees_.BSEL_D_LitConstante(codeDeSuite(code), rank))
                followOperands(*suite);
        }
    }

    void followOperands(const F_CST& row)
    {
        for (const Operand& operande :
             {row.CT_Constante1, row.CT_Constante2, row.CT_Constante3, row.CT_Constante4})
            follow(operande);
    }

    DonneesDePaie& donnees_;
    std::set<QString> vues_;
    std::set<int> cumuls_;
    std::set<int> rubriques_;
};

} // namespace

QStringList valeursPrisesTropTot(const F_RUB& rubrique, int ancienOrdre)
{
    const int ordre = rubrique.RU_NoDOrdre;
    const auto [debut, fin] = std::minmax(ancienOrdre, ordre);
    const bool isNew = ancienOrdre == 0;
    DonneesDePaie donnees;
    const ValeursPrises siennes(donnees, rubrique);
    QStringList couples;
    const auto add = [&](const F_RUB& premiere, const F_RUB& seconde) {
        couples << programText(u"RUBAVA").arg(
            QString::number(premiere.RU_Rubrique), premiere.RU_Intitule.text(),
            QString::number(seconde.RU_Rubrique), seconde.RU_Intitule.text());
    };
    for (const F_RUB* autre : donnees.rubriquesActives()) {
        const int place = autre->RU_NoDOrdre;
        if (autre->RU_type != rubrique.RU_type || autre->RU_Rubrique == rubrique.RU_Rubrique ||
            (!isNew && (place < debut || place > fin)))
            continue;
        if (ordre < place && siennes.contains(*autre))
            add(rubrique, *autre);
        else if (place < ordre && ValeursPrises(donnees, *autre).contains(rubrique))
            add(*autre, rubrique);
    }
    return couples;
}

} // namespace ravo
