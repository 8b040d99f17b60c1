// The days and the posts that have a meal, or its allowance.
#pragma once

namespace ravo {

struct ContexteEvaluation;

// What was learnt since of days that others have paid; the second is 0 unless their payslips knew
// of none.
double mealsLearntLate(ContexteEvaluation& contexte);
double firstMealsLearntLate(ContexteEvaluation& contexte);

// Days of rest are typed in hours, without their dates. His clock has left some of them out by
// itself.
double restDaysWithoutMeal(ContexteEvaluation& contexte);

// Meal vouchers that closed payslips gave for days on which he turned out to be away, and that this
// one can't take back. Below 0 for those that it takes back of earlier ones.
double vouchersLeftToTakeBack(ContexteEvaluation& contexte);

// The posts of the payslip that have at least the hours of PAN_NUIT, by that weighting table, and
// the same of those learnt late.
double nightPosts(ContexteEvaluation& contexte, int ponderation);
double nightPostsLearntLate(ContexteEvaluation& contexte, int ponderation);
double firstNightPostsLearntLate(ContexteEvaluation& contexte, int ponderation);

} // namespace ravo
