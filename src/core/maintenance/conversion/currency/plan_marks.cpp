// Takes the marks of money from the standard plan.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/conversion/currency/currency_conversion.h"
#include "core/maintenance/conversion/currency/money_marks.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/session/run_mode.h"

namespace ravo {
namespace {

using enum Element;

bool takeOverMarque(Operand& operande, bool monetaire)
{
    const Byte before = operande.flags;
    setIndicateurElement(operande, OperandeMonetaire, monetaire);
    return operande.flags != before;
}

bool markByFormule(F_RUB& rubrique)
{
    // A number times a rate is not money.
    const bool quantity = rubrique.RU_Formule == 2 || rubrique.RU_Formule == 6;
    bool changed = false;
    for (const Element element : elementsDUneRubrique) {
        const bool ofItsType = element <= MontantSalarial || rubrique.RU_type == RubriqueCotisation;
        const bool money = element == Base     ? formulaUses(rubrique.RU_Formule, Base)
                           : isAmount(element) ? !quantity
                                               : element > MontantPatronal;
        if (ofItsType && money)
            changed |= takeOverMarque(operandeDeRubrique(rubrique, element), true);
    }
    return changed;
}

// The company's item that comes from one of the plan.
bool findRubriqueDuPlan(const File<F_RUB>& rubriques, const F_RUB& duPlan)
{
    PrepareCleRubriqueCodeKelm(*rubriques, duPlan.RU_Rubrique);
    if (found(SCHERCHER(rubriques, 5)))
        return true;
    PrepareCleRubrique(*rubriques,
                       duPlan.RU_CodeKELM != 0 ? duPlan.RU_CodeKELM : duPlan.RU_Rubrique);
    return found(SCHERCHER(rubriques, 2));
}

} // namespace

ReprisePlan B_EURO_RecopieIndicateursConstantes()
{
    ScopedBases plan(FileType::StandardPlan);
    if (!openPlanStandard(plan))
        return ReprisePlan::PlanAbsent;
    const auto constantes = openFile<F_CST>();
    Transaction transaction;
    for (const F_CST& duPlan : records(openFile<F_CST>(&plan), 1)) {
        BSEL_D_PoseCleConstante(*constantes, duPlan.CT_Code, duPlan.CT_NoOrdre);
        if (!found(SCHERCHER(constantes, 1))) {
            // Nothing else would say that this field of the employee's record is money.
            *constantes = duPlan;
            if (duPlan.CT_TypeCst == ConstantePredefinie && isMonetaire(duPlan.CT_Constante1) &&
                !written(SCREER(constantes)))
                return ReprisePlan::Refusee;
            continue;
        }
        if (constantes->CT_TypeCst != duPlan.CT_TypeCst)
            continue;
        bool changed = false;
        for (const auto valeur : {&F_CST::CT_Constante1, &F_CST::CT_Constante2,
                                  &F_CST::CT_Constante3, &F_CST::CT_Constante4})
            changed |= takeOverMarque((*constantes).*valeur, isMonetaire(duPlan.*valeur));
        if (changed && !written(SMODIFIER(constantes)))
            return ReprisePlan::Refusee;
    }
    return transaction.commit() ? ReprisePlan::Faite : ReprisePlan::Refusee;
}

ReprisePlan B_EURO_RecopieIndicateursRubriques()
{
    const auto rubriques = openFile<F_RUB>();
    Transaction transaction;
    for (F_RUB& rubrique : records(rubriques, 1)) {
        if (markByFormule(rubrique) && !written(SMODIFIER(rubriques)))
            return ReprisePlan::Refusee;
    }
    ScopedBases plan(FileType::StandardPlan);
    const bool isPlan = modeExecution() == ModeExecution::PlanStandard;
    const bool hasPlan = !isPlan && openPlanStandard(plan);
    if (hasPlan) {
        for (const F_RUB& duPlan : records(openFile<F_RUB>(&plan), 1)) {
            if (!findRubriqueDuPlan(rubriques, duPlan) || rubriques->RU_type != duPlan.RU_type ||
                rubriques->RU_Formule != duPlan.RU_Formule)
                continue;
            bool changed = false;
            for (const Element element : elementsDUneRubrique)
                changed |= takeOverMarque(operandeDeRubrique(*rubriques, element),
                                          isMonetaire(operandeDeRubrique(duPlan, element)));
            if (changed && !written(SMODIFIER(rubriques)))
                return ReprisePlan::Refusee;
        }
    }
    if (!transaction.commit())
        return ReprisePlan::Refusee;
    return hasPlan || isPlan ? ReprisePlan::Faite : ReprisePlan::PlanAbsent;
}

} // namespace ravo
