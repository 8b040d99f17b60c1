#include "core/payroll/periods/typed_elements.h"

#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"

#include <algorithm>

namespace ravo {

bool vientDeLaCaisse(int rubrique)
{
    return rubrique == Rubrique::IndemnitesBrutes || rubrique == Rubrique::IndemnitesBrutesEnPartie;
}

bool aLePrixDUnJour(const F_RUB& rubrique)
{
    using namespace Rubrique;
    constexpr int lines[] = {AbsenceNonPayee,     AbsencePourArret, AjustementDesAbsences,
                             ArretsHorsDesConges, AbsenceConges,    CongesPris,
                             CongesAuDepart};
    return std::ranges::count(lines, rubrique.RU_Rubrique.get()) != 0;
}

bool estUneSaisie(const F_RUB& rubrique, Element element)
{
    const Operand& parDefaut = operandeDeRubrique(rubrique, element);
    const bool isFree =
        (!parDefaut.isCode() && parDefaut.value() == 0) || vientDeLaCaisse(rubrique.RU_Rubrique);
    if (element == Element::MontantSalarial)
        return isFree && rubrique.RU_Formule == FormuleMontant;
    return formulaUses(rubrique.RU_Formule, element) && (isFree || element != Element::Base);
}

} // namespace ravo
