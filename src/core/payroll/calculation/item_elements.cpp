#include "core/payroll/calculation/item_elements.h"

#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/payslip_line.h"

namespace ravo {
namespace {

using enum Element;

void resetFlags(F_RUB& rubrique, Element element)
{
    const int formule = rubrique.RU_Formule;
    const bool used = elementShown(formule, element);
    // Without a base, an amount is a quantity times a rate: not money, and not to be typed.
    const bool quantity =
        isAmount(element) && formulaUses(formule, Nombre) && !formulaUses(formule, Base);
    const bool plainNumber =
        element == Nombre || element == TauxSalarial || element == TauxPatronal;
    Operand& operand = operandeDeRubrique(rubrique, element);
    if (element <= MontantPatronal)
        operand = Operand::ofValue(0, used ? IndicateurElement::Totalise : 0);
    setIndicateurElement(operand, IndicateurElement::Monetaire, used && !quantity && !plainNumber);
    setIndicateurElement(operand, IndicateurElement::Inutilise, !used || quantity);
}

} // namespace

bool elementShown(int formule, Element element)
{
    return isAmount(element) || formulaUses(formule, element);
}

void setIndicateurElement(Operand& operande, Byte flag, bool on)
{
    operande.flags = on ? operande.flags | flag : operande.flags & ~flag;
}

void initialiseElements(F_RUB& rubrique)
{
    for (const Element element : elementsDUneRubrique)
        resetFlags(rubrique, element);
}

} // namespace ravo
