#include "features/import/rules/kinds/pay/past_values.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/former_employer.h"
#include "core/runtime/dates.h"
#include "features/import/rules/kinds/records/record_kinds.h"

namespace ravo {

double replace(Real& stored, double given)
{
    if (std::isnan(given))
        return 0;
    const double change = given - stored;
    stored = given;
    return change;
}

TotauxDuJour totalsOf(const ContexteEvaluation& contexte, DayNumber date, int mode)
{
    return totauxDuBulletin(*contexte.donnees, *contexte.fiche, contexte.fiche->FP_Salaire_.EtaPaie,
                            date, mode);
}

bool manqueLePlafond(const ContexteEvaluation& contexte, const F_RUB& rubrique, double base,
                     double plafond, double assiette)
{
    const bool plafonnee = rubrique.RU_plafond.isCode() || rubrique.RU_plafond.value() != 0;
    return contexte.fiche->FP_Salaire_.RegulSystematique && plafonnee && !std::isnan(base) &&
           base != 0 && (std::isnan(plafond) || std::isnan(assiette));
}

void completeTranches(ContexteEvaluation& contexte, const F_RUB& rubrique, double plafond, Real& tb,
                      Real& tc)
{
    const auto complete = [&](Real& limite, Element element, double defaut) {
        const Operand& own = operandeDeRubrique(rubrique, element);
        if (std::isnan(limite))
            limite = plafond * CALCCST_CalculUneConstante(
                                   contexte, own.isEntered() ? own : Operand::ofValue(defaut));
    };
    if (std::isnan(plafond) || rubrique.RU_RapportsTBTC)
        return;
    complete(tb, Element::RapportTB, parametresPaie().PP_RapportTB);
    complete(tc, Element::RapportTC, parametresPaie().PP_RapportTC);
}

std::vector<const F_RUB*> autresDuPlafond(const ContexteEvaluation& contexte, const F_RUB& rubrique)
{
    std::vector<const F_RUB*> others;
    if (!contexte.fiche->FP_Salaire_.RegulSystematique || !rubrique.RU_plafond.isCode())
        return others;
    for (const F_COTSAL* line : contexte.bulletin->lignes<F_COTSAL>()) {
        const F_RUB* other = contexte.donnees->rubrique(line->CB_Numero);
        if (other && other->RU_Rubrique != rubrique.RU_Rubrique && other->RU_plafond.isCode() &&
            other->RU_plafond.code() == rubrique.RU_plafond.code())
            others.push_back(other);
    }
    return others;
}

} // namespace ravo
