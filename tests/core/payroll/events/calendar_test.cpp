// What a calendar tells of an absence. In January 2026 the 12th is a Monday.
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

TEST_F(MonthTest, ACalendarNamesEachKindOfAbsence)
{
    constexpr int absences = TypeNature::Absences;
    const QString him = "1";
    const auto jan = [](int day) { return JourDepuisDate(day, 1, 2026); };
    hired(jan(1))(him);
    int day = 12;
    for (const auto& [nature, name] : {std::pair("0100", "Non payée"),
                                       {"0110", "Maladie"},
                                       {"0130", "Naissance"},
                                       {"0510", "Payée"},
                                       {"0170", "Réserve"}}) {
        isAbsent(him, nature, {jan(day), jan(day)}, std::nullopt);
        select(him);
        ContexteEvaluation contexte(owner());
        const FiltreCalendrier all{.type = absences};
        const int code = GHRCAL_ConstruitJours(contexte, {jan(day), jan(day)}, all).front().code;
        const auto legend = AspectsDuCalendrier(all).legende(true);
        const auto told = std::ranges::find(legend, code, &std::pair<QString, int>::second);
        ASSERT_NE(told, legend.end()) << nature;
        EXPECT_EQ(told->first, name);
        ++day;
    }
}

} // namespace
} // namespace ravo::test
