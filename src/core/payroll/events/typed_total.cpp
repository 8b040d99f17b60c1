#include "core/payroll/events/typed_total.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/hours_by_day.h"

#include <cmath>
#include <optional>

namespace ravo {
namespace {

std::optional<double> totalTape(ContexteEvaluation& contexte)
{
    const F_CUMSAL* periode = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    return periode && periode->VB_.ElementCum.isTyped()
               ? std::optional(periode->VB_.ElementCum.value())
               : std::nullopt;
}

double heuresDesJours(ContexteEvaluation& contexte)
{
    return somme(heuresFaites(contexte, joursDuBulletin(contexte), PostesConnus::Aujourdhui));
}

} // namespace

// The total then is the usual one but for just these hours. Any other may be what he worked: who is
// paid by the hour seldom has the same each month.
bool sontDejaOtees(ContexteEvaluation& contexte, double heures)
{
    constexpr double rounding = 0.05;
    const std::optional<double> total = totalTape(contexte);
    if (!total)
        return false;
    const double faites = heuresDesJours(contexte);
    const auto isWithoutThem = [&](double usual) {
        return std::abs(usual - *total - heures) < rounding;
    };
    if (isWithoutThem(heuresPrevuesAuTravail(contexte, joursDuBulletin(contexte))))
        return true;
    // Nobody left anything out of a total that is all that he was clocked for.
    if (std::abs(faites - *total) < rounding &&
        sontPointes(contexte, joursDuBulletin(contexte), PostesConnus::Aujourdhui))
        return false;
    // 0 says that he worked on no day, and an intermittent contract has no usual month.
    return *total != 0 && !estIntermittent(*contexte.fiche) &&
           (isWithoutThem(faites) ||
            isWithoutThem(CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat)));
}

bool peuventEtreOtees(ContexteEvaluation& contexte, double heures)
{
    const std::optional<double> total = totalTape(contexte);
    if (!total || *total == 0 || heures == 0)
        return false;
    const double ecart = heuresDesJours(contexte) - *total;
    return heures > 0 ? ecart > heures / 2 : ecart < heures / 2;
}

} // namespace ravo
