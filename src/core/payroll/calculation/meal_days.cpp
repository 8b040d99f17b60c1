#include "core/payroll/calculation/meal_days.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/corrected_months.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/late_meals.h"
#include "core/payroll/events/unclocked_days.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/worked_shifts.h"

#include <algorithm>

namespace ravo {

double mealsLearntLate(ContexteEvaluation& contexte)
{
    const Periode jours = joursDesRepasApprisTard(contexte);
    return jours.debut == 0 ? 0 : joursAvecRepas(contexte, jours) - repasPayes(contexte, jours);
}

double firstMealsLearntLate(ContexteEvaluation& contexte)
{
    const bool known = repasPayes(contexte, moisDesLignesDejaPayees(contexte)) != 0;
    return known ? 0 : mealsLearntLate(contexte);
}

double restDaysWithoutMeal(ContexteEvaluation& contexte)
{
    constexpr double hoursOfADay = 7;
    const double days = valueOrZero(contexte, "RC_PRIS") / hoursOfADay;
    return days <= 0 ? days
                     : std::max(0.0, days - joursSansPointage(contexte, joursDuBulletin(contexte)));
}

double vouchersLeftToTakeBack(ContexteEvaluation& contexte)
{
    const F_RUB* vouchers = contexte.donnees->rubrique(Rubrique::TitresRestaurant);
    if (!vouchers || valueOrZero(contexte, "TIT_COMPTE") == 0)
        return 0;
    const LigneBulletin line(*contexte.bulletin, *vouchers);
    if (!line.estActive())
        return 0;
    // Whoever has some, or whose number was typed, owes none any more.
    const bool isSettled =
        line.operande(Element::Nombre).isEntered() || line.valeur(Element::Nombre) > 0;
    return -valueOrZero(contexte, isSettled ? "TIT_DETTE" : "TIT_DUS");
}

namespace {

double postsOf(ContexteEvaluation& contexte, int ponderation, Periode jours, PostesConnus connus)
{
    const auto planning = planningDesRepas(contexte, connus);
    return postesAvec(contexte, ponderation, valueOrZero(contexte, "PAN_NUIT"), jours, connus);
}

} // namespace

double nightPosts(ContexteEvaluation& contexte, int ponderation)
{
    return postsOf(contexte, ponderation, joursDuBulletin(contexte), PostesConnus::Aujourdhui);
}

double nightPostsLearntLate(ContexteEvaluation& contexte, int ponderation)
{
    const Periode tard = joursDesRepasApprisTard(contexte);
    return postsOf(contexte, ponderation, tard, PostesConnus::Aujourdhui) -
           postsOf(contexte, ponderation, tard, PostesConnus::QuandPayes);
}

double firstNightPostsLearntLate(ContexteEvaluation& contexte, int ponderation)
{
    const bool known = postsOf(contexte, ponderation, moisDesLignesDejaPayees(contexte),
                               PostesConnus::QuandPayes) != 0;
    return known ? 0 : nightPostsLearntLate(contexte, ponderation);
}

} // namespace ravo
