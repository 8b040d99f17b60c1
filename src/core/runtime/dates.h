// Day numbers: 1 is 1 January 1980, 0 is "no date". Years are full years everywhere.
//
// 31 December 1979 would be 0, so it is stored as -21915, before the whole range. Compare, subtract
// and step with the functions below wherever a date may precede 1980.
#pragma once

#include "core/runtime/stored_types.h"

#include <optional>

class QDate;

namespace ravo {

constexpr DayNumber PremierJour = -21914; // 1 January 1920
constexpr DayNumber DernierJour = 32767;  // 16 September 2069
constexpr DayNumber DateSansFin = DernierJour;
constexpr DayNumber Jour31Decembre1979 = -21915;

struct CalendarDate {
    int jour = 0;
    int mois = 0;
    int annee = 0;
    bool operator==(const CalendarDate&) const = default;
};

// A month or day out of its bounds rolls over (month 13 is next January, day 0 the previous month's
// last). A date outside the range gives 0.
DayNumber JourDepuisDate(int jour, int mois, int annee);

// For input: nothing unless the date exists and is in the range.
std::optional<DayNumber> checkedDay(int jour, int mois, int annee);

// Test for "no date" first: 0 reads as 31 December 1979.
CalendarDate DateDepuisJour(DayNumber day);

// "No date" is the null date, and an invalid or unstorable date gives 0.
QDate toQDate(DayNumber day);
DayNumber fromQDate(QDate date);

// A typed year below 100 goes into the window from 80 years ago to 19 years ahead.
int widenYear(int typed);

// Consecutive days have consecutive ranks.
constexpr int dayRank(DayNumber day)
{
    return day == Jour31Decembre1979 ? 0 : day;
}

constexpr DayNumber dayOfRank(long long rank)
{
    if (rank < PremierJour || rank > DernierJour)
        return 0;
    return rank == 0 ? Jour31Decembre1979 : DayNumber(rank);
}

constexpr DayNumber addDays(DayNumber day, int count)
{
    return dayOfRank(static_cast<long long>(dayRank(day)) + count);
}

constexpr int daysBetween(DayNumber from, DayNumber to)
{
    return dayRank(to) - dayRank(from);
}

constexpr bool isBefore(DayNumber day, DayNumber other)
{
    return dayRank(day) < dayRank(other);
}

enum class DispositionDate {
    JJ_MM_AA = 0,
    JJMMAA = 1,
    MM_AA = 2,
    MM_AA_Bis = 3,
    JJ = 4,
    JJMMAAAA = 5,
    AAAAMMJJ = 6,
    JJ_MM_AAAA = 7,
    AAMMJJ = 8,
};

// Empty for "no date" and for an unknown layout.
QString FormateDate(DayNumber day, DispositionDate layout = DispositionDate::JJ_MM_AAAA);

// The same, cut on the right or padded on the left to `width`.
QString FormateDate(DayNumber day, int width, DispositionDate layout);

} // namespace ravo
