#include "core/payroll/payslips/empty_payslip.h"

#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/employee_dates.h"

#include <algorithm>

namespace ravo {

std::vector<const F_CUMSAL*> variablesSaisies(const SalarieEnPaie& salarie)
{
    std::vector<const F_CUMSAL*> saisies;
    for (const F_CUMSAL* cumul : salarie.cumuls.lignes<F_CUMSAL>()) {
        const F_CST* constante = salarie.donnees.constanteDuCumul(cumul->VB_Numero);
        const Operand& saisie = cumul->VB_.ElementCum;
        if (!constante || !isVariableDuMois(*constante) ||
            constante->CT_Operande2 & OptionCumul::Conserve ||
            (saisie.isCode() ? cumul->VB_.ValeurCum_.Intermediaire.get() : saisie.value()) == 0)
            continue;
        Operand defaut =
            defautDuCumul(salarie.donnees, *constante, salarie.fiche.FP_Salaire_.BulletinModele);
        defaut.flags = saisie.flags;
        if (saisie != defaut)
            saisies.push_back(cumul);
    }
    return saisies;
}

bool resteVideApresUneCloture(const SalarieEnPaie& salarie)
{
    // What the year so far leaves over is settled by the next payslip.
    constexpr double centsOfTheYear = 0.05;
    const auto isNothing = [](double value) { return std::abs(value) < centsOfTheYear; };
    constexpr int paid[] = {Cumul::Brut, Cumul::NetAPayer, Cumul::CoutTotal, Cumul::HeuresPeriode};
    return salarie.fiche.FP_Salaire_.Clot & IndicateurCloture::MensuelleDue &&
           std::ranges::all_of(
               paid, [&](int cumul) { return isNothing(salarie.cumul(cumul).Intermediaire); }) &&
           // Expenses that an advance has paid leave a net of 0.
           std::ranges::all_of(salarie.bulletin.lignes<F_BNSSAL>(),
                               [&](const F_BNSSAL* ligne) {
                                   const F_RUB* rubrique =
                                       salarie.donnees.rubrique(ligne->RB_Numero);
                                   return isNothing(ligne->RB_Rub_.Valeur_MontantSal) ||
                                          !rubrique || !sensDuCumul(*rubrique, Cumul::NetAPayer);
                               }) &&
           std::ranges::all_of(salarie.cumuls.lignes<F_CUMSAL>(),
                               [](const F_CUMSAL* cumul) { return cumul->VB_.ValeurEvt == 0; }) &&
           variablesSaisies(salarie).empty();
}

bool nAttendPlusRienCeMois(const SalarieEnPaie& salarie)
{
    if (!resteVideApresUneCloture(salarie))
        return false;
    // Of a payslip that isn't calculated yet only what was typed is known.
    return isCalculated(*salarie.salarie) ||
           (departDejaPaye(salarie.fiche) && rubriquesSaisies(salarie.set).empty());
}

} // namespace ravo
