#include "law/plannings.h"

#include "core/database/company/bases.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"
#include "support/payroll/hands.h"

#include <gtest/gtest.h>

namespace ravo::law {

void createWeek(int number, const QString& name, bool onHolidays, const ShiftWeek& week,
                const std::function<Shift(Shift)>& pauseOf)
{
    std::array<THorairesJour, 7> times;
    std::ranges::transform(week, times.begin(), [&](Shift shift) {
        const Shift pause = pauseOf ? pauseOf(shift) : off;
        const auto start = Int16(shift.start), end = Int16(shift.end);
        const auto from = Int16(pause == off ? shift.start : pause.start % MinutesInADay);
        const auto to = Int16(pause == off ? shift.start : pause.end % MinutesInADay);
        return THorairesJour{start, start, from, to, end, end};
    });
    test::createWeekPlanning(number, times, onHolidays, name);
}

void takeTurns(int number, std::span<const int> models)
{
    const DayNumber monday = JourDepuisDate(29, 12, 2025);
    const PlanningAnnuel planning{.modeleHebdomadaire = number, .code = codeDuPlanning(number)};
    const auto calendars = openFile<F_GHRCAL>();
    CalendrierAnnuel weeks = GHR_ConstruitCalendrierAnnuel(calendars, planning);
    for (SemaineCalendrier& week : weeks) {
        if (week.debut < monday)
            continue;
        const int model = models[daysBetween(monday, week.debut) / DaysInAWeek % models.size()];
        week.saisie = model != number;
        if (week.saisie)
            week.modele = model;
    }
    EXPECT_TRUE(GHR_EnregistreCalendrier(calendars, planning, weeks));
}

void countOvertimeTogether(int weeks)
{
    const auto groups = openFile<F_PARFOR_GHR_PHS>();
    PARFOR_PrepareCleGHRPHS(*groups, 0);
    ASSERT_TRUE(found(SCHERCHER(groups, 1)));
    groups->GH_IndiceFiche = weeks;
    auto& rules = groups->GH_.GHR_ParametresHS_;
    rules.NbSemaines = weeks;
    double from = weeks * 35;
    for (int rank = 0; const int to : {35, 43, 168}) {
        auto& threshold = rules.Seuils_[rank++];
        threshold.SeuilMini.setValue(from);
        threshold.SeuilMaxi.setValue(from = weeks * to);
    }
    EXPECT_TRUE(written(SCREER(groups)));
}

void countsTogether(int number, int weeks)
{
    const auto plannings = openFile<F_GHRTAB>();
    PrepareCleTableEvenement(*plannings, TableTemps::Plannings, codeDuPlanning(number));
    ASSERT_TRUE(found(SCHERCHER(plannings, 1)));
    plannings->GT_ParametreHS = weeks;
    EXPECT_TRUE(written(SMODIFIER(plannings)));
}

} // namespace ravo::law
