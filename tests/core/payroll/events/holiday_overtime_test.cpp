// Hours beyond the usual ones, in a week whose public holiday nobody works, or after a night on
// call: what is paid of them, and with which premium.
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

constexpr int hour = 60;

// The 11th is a Wednesday, and a public holiday.
DayNumber nov(int day)
{
    return JourDepuisDate(day, 11, 2026);
}

class HolidayOvertime : public ::testing::Test, public MonthCompany {
protected:
    HolidayOvertime() : MonthCompany(2026, 11) { EXPECT_TRUE(GHRCAL_VerifieCalendrier(true)); }

    // From 8 o'clock on, Monday to Friday.
    void hire(const QString& him, int minutes, bool byTheHour)
    {
        const Int16 start = 8 * hour, end = Int16(start + minutes);
        const THorairesJour day{start, start, start, start, end, end};
        const int planning = him.toInt();
        createWeekPlanning(planning, {day, day, day, day, day}, false);
        hirePaid(him, 2100);
        fiche().FP_Societe_.DateAnciennete = JourDepuisDate(1, 3, 2021);
        fiche().FP_GHR_CodePAM = codeDuPlanning(planning);
        save();
        if (byTheHour)
            edited([](SaisieSalarie& saisie) {
                saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(14, Operand::Entered);
            })(him);
    }
};

TEST_F(HolidayOvertime, IsPaidAsTheWeekWasToHaveItAndRestMakesNone)
{
    constexpr int ordinary = 107, overtime = 200;
    constexpr int usual = 7 * hour, longer = 8 * hour + 24;
    const auto clocks = [](int minutes, int more, int away = 0) {
        std::vector<ClockedLine> lines;
        for (const int day : {9, 10, 12, 13}) {
            if (day != away)
                lines.push_back({nov(day), 8 * hour, 8 * hour + minutes + (day == 10 ? more : 0)});
        }
        return clocked(lines);
    };
    const Geste calledAtNight = clocked({{nov(17), 2 * hour, 6 * hour}}, true);
    const Geste rests = [](const QString& him) { isAbsent(him, "0510", {nov(17), nov(17)}, 4); };
    const Geste isAway = [](const QString& him) { isAbsent(him, "0100", {nov(12), nov(12)}, {}); };
    const struct {
        const char* name;
        int day;
        bool byTheHour;
        std::vector<Geste> told;
        double ordinary, overtime;
    } cases[] = {
        {"planned overtime", longer, false, {clocks(longer, 0)}, 0, 7},
        {"two hours more", longer, false, {clocks(longer, 2 * hour)}, 1.4, 7.6},
        {"an absence takes it", longer, false, {clocks(longer, 0, 12), isAway}, 0, 0},
        {"a usual week", usual, false, {clocks(usual, 3 * hour)}, 3, 0},
        {"by the hour", usual, true, {clocks(usual, 3 * hour)}, 3, 0},
        {"by the hour, beyond 35", usual, true, {clocks(usual, 8 * hour)}, 7, 1},
        {"called at night", usual, false, {calledAtNight}, 0, 4},
        {"who rests then", usual, false, {calledAtNight, rests}, 4, 0},
    };
    int number = 40;
    for (const auto& each : cases) {
        const QString him = QString::number(++number);
        hire(him, each.day, each.byTheHour);
        for (const Geste& tell : each.told)
            tell(him);
    }
    const QString remarks = remarksOfAll();
    EXPECT_FALSE(remarks.contains("ne changent pas son bulletin")) << remarks.toStdString();
    number = 40;
    for (const auto& each : cases) {
        select(QString::number(++number));
        EXPECT_NEAR(value(ordinary, Element::Nombre), each.ordinary, 0.011) << each.name;
        EXPECT_NEAR(value(overtime, Element::Nombre), each.overtime, 0.011) << each.name;
    }
}

} // namespace
} // namespace ravo::test
