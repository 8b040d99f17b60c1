#include "core/payroll/periods/extra_hours_paid.h"

#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/overtime.h"

#include <algorithm>

namespace ravo {

std::map<PlaceDeValeur, double> sansLesHeuresDuContrat(ContexteEvaluation& contexte,
                                                       std::map<PlaceDeValeur, double> saisies,
                                                       const std::set<PlaceDeValeur>& calculees,
                                                       double enPlus)
{
    const auto retire = [&](const PlaceDeValeur& place) {
        const auto saisie = saisies.find(place);
        if (saisie == saisies.end())
            return false;
        const double siennes = std::clamp(enPlus, 0.0, std::max(saisie->second, 0.0));
        saisie->second -= siennes;
        enPlus -= siennes;
        return true;
    };
    const auto retireDuCumul = [&](const QString& code) {
        const F_CUMSAL* cumul = cumulNomme(contexte, code);
        return cumul && retire({PlaceDeValeur::Cumul, cumul->VB_Numero});
    };
    const bool hasTotal = retireDuCumul("H_COMPL"); // of which these are parts
    for (const int item : {Rubrique::HeuresCompl10, Rubrique::HeuresCompl25}) {
        const PlaceDeValeur partie{int(Element::Nombre), item};
        if (hasTotal || calculees.contains(partie))
            saisies.erase(partie);
        else
            retire(partie);
    }
    for (const char* code : cumulsDHeuresSup)
        retireDuCumul(code);
    return saisies;
}

} // namespace ravo
