#include "core/runtime/calendar.h"

#include "support/core/sandbox.h"

#include <QDate>

namespace ravo {
namespace {

TEST(Dates, EveryDayOfTheRangeAgreesWithTheCalendar)
{
    DayNumber previous = 0;
    for (QDate date(1920, 1, 1); date <= QDate(2069, 9, 16); date = date.addDays(1)) {
        const DayNumber day = JourDepuisDate(date.day(), date.month(), date.year());
        ASSERT_EQ(DateDepuisJour(day), (CalendarDate{date.day(), date.month(), date.year()}));
        ASSERT_EQ(day, previous == 0 ? PremierJour : addDays(previous, 1));
        ASSERT_EQ(JourDeLaSemaine(day), (date.dayOfWeek() + 1) % 7);
        previous = day;
    }
    EXPECT_EQ(previous, 32767);
    EXPECT_EQ(JourDepuisDate(1, 1, 1980), 1);
    EXPECT_EQ(JourDepuisDate(31, 12, 1979), -21915);
    EXPECT_EQ(JourDepuisDate(31, 1, 2026), 16833);
    EXPECT_TRUE(isBefore(JourDepuisDate(30, 12, 1979), Jour31Decembre1979));
}

TEST(Dates, CalculationsRollOverButInputIsChecked)
{
    EXPECT_EQ(JourDepuisDate(1, 13, 2025), JourDepuisDate(1, 1, 2026));
    EXPECT_EQ(JourDepuisDate(29, 2, 2026), JourDepuisDate(1, 3, 2026));
    EXPECT_EQ(JourDepuisDate(17, 9, 2069), 0);
    for (const auto [jour, mois, annee] : {CalendarDate{29, 2, 2026},
                                           {1, 13, 2025},
                                           {0, 1, 2026},
                                           {17, 9, 2069},
                                           {31, 12, 1919},
                                           {1, 1, 26}})
        EXPECT_FALSE(checkedDay(jour, mois, annee)) << jour << '/' << mois << '/' << annee;
}

TEST(Dates, ATypedYearFallsWithinEightyYearsAgoAndNineteenAhead)
{
    const int now = QDate::currentDate().year();
    for (const int year : {now - 80, now, now + 19})
        EXPECT_EQ(widenYear(year % 100), year);
    EXPECT_EQ(widenYear(1925), 1925);
}

TEST(Dates, Layouts)
{
    const char* expected[] = {"31/01/26", "310126",   "01/26",      "01/26",  "31",
                              "31012026", "20260131", "31/01/2026", "260131", ""};
    for (int layout = 0; layout < 10; ++layout)
        EXPECT_EQ(FormateDate(16833, DispositionDate(layout)), expected[layout]);
    EXPECT_EQ(FormateDate(16833, 6, DispositionDate::JJ_MM_AA), "31/01/");
    EXPECT_EQ(FormateDate(0, 3, DispositionDate::JJ), "   ");
}

TEST(Calendar, WeeksAndMonths)
{
    EXPECT_EQ(DonneLundiDeLaSemaine(JourDepuisDate(6, 1, 1980)), Jour31Decembre1979);
    EXPECT_EQ(DonneNumeroSemaine(JourDepuisDate(28, 12, 2025)), 52);
    EXPECT_EQ(DonneNumeroSemaine(JourDepuisDate(31, 12, 2025)), 1);
    EXPECT_EQ(DonneNumeroSemaine(JourDepuisDate(5, 1, 2026)), 2);
    EXPECT_EQ(DonneNumeroSemaine(JourDepuisDate(2, 1, 2023)), 2);
    EXPECT_EQ(AjouteMois(16833, 1), JourDepuisDate(3, 3, 2026));
    EXPECT_EQ(AjouteMois(16833, -13), JourDepuisDate(31, 12, 2024));
    EXPECT_EQ(DonneFinDeMois(JourDepuisDate(3, 2, 2024)), JourDepuisDate(29, 2, 2024));
}

TEST(Calendar, DateNumbers)
{
    const DayNumber birth = JourDepuisDate(15, 3, 1926);
    EXPECT_EQ(dateNumber(birth, false), 260315);
    EXPECT_EQ(dateNumber(birth, true), 19260315);
    EXPECT_EQ(dateNumber(16833, false), 20260131);
    EXPECT_EQ(ConvertitNombreEnDate(260315), birth);
    EXPECT_EQ(ConvertitNombreEnDate(20260131), 16833);
    for (const double number : {0.0, 90315.0, 20691231.0, 1e30})
        EXPECT_FALSE(ConvertitNombreEnDate(number)) << number;
}

} // namespace
} // namespace ravo
