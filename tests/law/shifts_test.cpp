// Drawn shifts are paid the same however and whenever they are told. By hand:
//     RAVO_SEED=7 test_law       draws others
//     RAVO_LIVES=100 test_law    draws so many
//     RAVO_WAY=parts test_law    tells them in the ways whose names say so
//     RAVO_SHIFTS=7003 test_law  takes the one of that number, as a difference prints it
#include "law/told_shifts.h"

#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <set>

namespace ravo::law {
namespace {

struct Difference {
    ToldShifts told;
    QString text; // empty when there is none
};

bool isAmendedLate(WayToTell way)
{
    return way == WayToTell::AmendedLate || way == WayToTell::AmendedLateAndClocked ||
           way == WayToTell::AmendedOnceClocked || way == WayToTell::AmendedAndCorrected ||
           way == WayToTell::AmendedOnceTold;
}

// No payslip takes back extra hours that none had paid: nobody could explain it.
bool hasHoursOfNoPayslip(const PaidShifts& paid)
{
    constexpr int extraHours[] = {200, 210, 220, 230};
    constexpr double ofRounding = 1;
    return std::ranges::any_of(extraHours, [&](int item) {
        const auto found = paid.items.find(item);
        return found != paid.items.end() && found->second < -ofRounding;
    });
}

// A day of leave has the price that is known when it is paid: its premiums are those of the months
// before, or of a first payslip, and its salary that of the payslip.
QString difference(const PaidShifts& inTime, const PaidShifts& told, const ToldShifts& its)
{
    const WayToTell way = its.way;
    // The hours at 10 % and those at 25 % of a part-timer share what two prices make.
    const bool hasTwoPrices = its.shifts.raise || its.shifts.agreed.size() > 1;
    const double ofRounding = hasTwoPrices ? 1.5 : 0.5;
    // Arrears are one sum, of gross pay.
    const bool isRaisedLate =
        way == WayToTell::RaisedLate || way == WayToTell::RaisedOnceTold || isAmendedLate(way);
    const double work = isRaisedLate ? told.gross + told.arrears - inTime.gross
                                     : (told.gross - told.leave) - (inTime.gross - inTime.leave);
    const bool hasOtherPayslips =
        isRaisedLate || way == WayToTell::Late || way == WayToTell::InOnePayslip ||
        way == WayToTell::DatedByMorning || way == WayToTell::TooShort || way == WayToTell::TooLong;
    const double leave = hasOtherPayslips ? 0 : told.leave - inTime.leave;
    if (!hasHoursOfNoPayslip(told) &&
        std::abs(work) <= ofRounding + (isRaisedLate ? inTime.leavePaid / 50 : 0) &&
        std::abs(leave) <= ofRounding + inTime.leavePaid / 50 &&
        std::abs(told.meals - inTime.meals) <= ofRounding)
        return {};
    QStringList items;
    std::map<int, double> all = inTime.items;
    all.insert(told.items.begin(), told.items.end());
    const auto amountOf = [](const PaidShifts& paid, int item) {
        const auto found = paid.items.find(item);
        return found == paid.items.end() ? 0 : found->second;
    };
    for (const auto& [item, unused] : all) {
        const double his = amountOf(told, item), due = amountOf(inTime, item);
        if (std::abs(his - due) > ofRounding)
            items << QString("item %1 has %2 for %3").arg(item).arg(his).arg(due);
    }
    return QString("gross %1 for %2, %3 meals for %4, %5\n%6\n---\n%7")
        .arg(told.gross + told.arrears)
        .arg(inTime.gross)
        .arg(told.meals)
        .arg(inTime.meals)
        .arg(items.join(", "), inTime.remarks.join('\n'), told.remarks.join('\n'));
}

std::vector<Difference> differences(const std::vector<ToldShifts>& told, Opening opening)
{
    std::vector<ToldShifts> both;
    for (const ToldShifts& each : told) {
        both.push_back({each.shifts});
        both.push_back(each);
    }
    const std::vector<PaidShifts> paid = pay(both, opening);
    std::vector<Difference> found;
    for (std::size_t rank = 0; rank < told.size(); ++rank)
        found.push_back({told[rank], difference(paid[2 * rank], paid[2 * rank + 1], told[rank])});
    return found;
}

std::vector<Shifts> simpler(const Shifts& shifts)
{
    std::vector<Shifts> all;
    const auto add = [&](const auto& change) {
        Shifts each = shifts;
        change(each);
        if (textOf(each) != textOf(shifts))
            all.push_back(each);
    };
    for (std::size_t fact = 0; fact < shifts.facts.size(); ++fact)
        add([=](Shifts& each) { each.facts.erase(each.facts.begin() + fact); });
    add([](Shifts& each) { each.bonuses.clear(); });
    add([](Shifts& each) { each.planned = false; });
    add([](Shifts& each) { each.raise = {}; });
    add([](Shifts& each) { each.agreed.resize(1); });
    return all;
}

// Drops one fact after the other, for as long as there is a difference.
std::vector<Difference> shortest(std::vector<Difference> found, Opening opening)
{
    for (bool shorter = !found.empty(); std::exchange(shorter, false);) {
        std::vector<ToldShifts> candidates;
        std::vector<std::size_t> whose;
        for (std::size_t rank = 0; rank < found.size(); ++rank) {
            for (const Shifts& shifts : simpler(found[rank].told.shifts)) {
                candidates.push_back({shifts, found[rank].told.way});
                whose.push_back(rank);
            }
        }
        std::set<std::size_t> done;
        const std::vector<Difference> still = differences(candidates, opening);
        for (std::size_t rank = 0; rank < still.size(); ++rank) {
            if (!still[rank].text.isEmpty() && done.insert(whose[rank]).second)
                found[whose[rank]] = still[rank];
        }
        shorter = !done.empty();
    }
    return found;
}

bool endsTheNextDay(Shift shift)
{
    return shift.end < shift.start;
}

// Nothing happens in the first week, which may have days before the first month.
bool isUsualAtFirst(const Shifts& shifts, Opening opening)
{
    return std::ranges::none_of(shifts.facts, [=](const Fact& fact) {
        return fact.days.debut <= DonneDimancheDeLaSemaine(opening.firstDay(1));
    });
}

bool joinsAnotherTeam(const Shifts& shifts)
{
    return shifts.agreed.size() > 1 && shifts.agreed.front().salary == shifts.agreed.back().salary;
}

// A leave has the premiums that are known when it is paid, and a month that he begins is paid by
// the planning that is known then. A clock alone tells the hours of a week that has both teams.
bool settlesItsPlanning(const Shifts& shifts, WayToTell way, Opening opening)
{
    const bool isClocked = way == WayToTell::AmendedLateAndClocked ||
                           way == WayToTell::AmendedOnceClocked ||
                           way == WayToTell::AmendedAndCorrected;
    const bool isOnMonday = JourDeLaSemaine(shifts.agreed.back().from) == Lundi;
    return !joinsAnotherTeam(shifts) ||
           (shifts.hired < opening.firstDay(1) && (isOnMonday || !isClocked) &&
            std::ranges::count(shifts.facts, onLeave, &Fact::nature) == 0);
}

// Overtime has the price of what is known when it is paid, and a planning that nobody generated
// doesn't tell the hours of a week in which it changed. Once calculated, the days before the first
// month keep theirs, which count in its first week.
bool isPaidTheSame(const Shifts& shifts, WayToTell way, Opening opening)
{
    switch (way) {
    case WayToTell::AsPlanned:
        return shifts.agreed.size() == 1;
    case WayToTell::DatedByNight:
    case WayToTell::DatedByMorning:
        // Who comes after midnight has that morning's date, or that of his night. So has who stays
        // until then for once.
        return shifts.agreed.size() == 1 && shifts.bonuses.empty() &&
               std::ranges::none_of(shifts.facts, [&](const Fact& fact) {
                   constexpr int endOfNight = 6 * 60;
                   const bool isLate = endsTheNextDay(fact.shift) &&
                                       !endsTheNextDay(plannedOn(shifts, fact.days.debut));
                   return fact.shift != off && (fact.shift.start < endOfNight || isLate);
               });
    case WayToTell::PlannedWrong:
        return shifts.agreed.size() == 1 && !shifts.forTheSeason && isUsualAtFirst(shifts, opening);
    case WayToTell::WithAMistake:
        // A day of leave that is given back has the price of the days before the raise.
        return shifts.bonuses.empty() && !(shifts.raise && shifts.mistake.nature == onLeave);
    case WayToTell::Corrected:
        return shifts.bonuses.empty();
    case WayToTell::GivenAgain:
        return shifts.bonuses.empty() && shifts.left == 0;
    case WayToTell::InTwoPayslips:
        return shifts.bonuses.empty() && !shifts.byTheHour && !joinsAnotherTeam(shifts);
    case WayToTell::AsExtraHours:
        // Those that are clocked have the price of the last day that he worked in their week.
        return shifts.bonuses.empty() && !shifts.raise && !shifts.forTheSeason &&
               std::ranges::any_of(shifts.facts,
                                   [&](const Fact& fact) { return extraHours(shifts, fact) > 0; });
    case WayToTell::InOnePayslip:
        return shifts.agreed.size() > 1 && !shifts.amended;
    case WayToTell::InParts:
    case WayToTell::TooShort:
        return std::ranges::any_of(shifts.facts, [](const Fact& fact) {
            return fact.nature != clocked && fact.days.debut != fact.days.fin;
        });
    case WayToTell::TooLong:
        return std::ranges::any_of(shifts.facts, [&](const Fact& fact) {
            return fact.nature != clocked && !fact.hours && canBeLonger(shifts, fact);
        });
    case WayToTell::OnceCalculated:
        return shifts.agreed.size() == 1;
    case WayToTell::RaisedLate:
    case WayToTell::RaisedOnceTold:
        return shifts.raise && shifts.left == 0;
    case WayToTell::AmendedOnceTold:
    case WayToTell::AmendedLate:
    case WayToTell::AmendedLateAndClocked:
        return shifts.agreed.size() > 1 && shifts.amended &&
               settlesItsPlanning(shifts, way, opening);
    case WayToTell::AmendedOnceClocked:
        // A public holiday that he had to work on may have been counted as one.
        return shifts.agreed.size() > 1 && shifts.amended &&
               settlesItsPlanning(shifts, way, opening) &&
               posts[shifts.agreed.front().post].onHolidays ==
                   posts[shifts.agreed.back().post].onHolidays;
    case WayToTell::AmendedAndCorrected:
        // A clock has the rest of a day that he was away from in part.
        return shifts.agreed.size() > 1 && shifts.amended &&
               settlesItsPlanning(shifts, way, opening) &&
               std::ranges::none_of(shifts.facts, [](const Fact& fact) {
                   return fact.nature != clocked && fact.hours;
               });
    case WayToTell::WithoutPlanning:
        // Nothing but his clock has the rest of a day of which a part is told.
        return shifts.forTheSeason && !shifts.planned && shifts.agreed.size() == 1 &&
               !posts[shifts.agreed.front().post].onHolidays && isUsualAtFirst(shifts, opening) &&
               std::ranges::none_of(
                   shifts.facts,
                   [](const Fact& fact) { return fact.nature != clocked && fact.hours; }) &&
               daysBetween(shifts.hired, DonneFinDeMois(shifts.hired)) >= DaysInAWeek;
    case WayToTell::GoneLate:
        // On the last day of a month he may have the end of a night alone: its salary is whole.
        return shifts.left != 0 && !(shifts.raise && shifts.raise->from == shifts.left) &&
               std::ranges::none_of(shifts.facts, [&](const Fact& fact) {
                   return fact.nature == clocked && fact.shift.end < fact.shift.start &&
                          addDays(fact.days.fin, 1) == shifts.left &&
                          (shifts.planned || shifts.left == DonneFinDeMois(shifts.left));
               });
    case WayToTell::WithHours:
        return std::ranges::count(shifts.facts, unpaid, &Fact::nature) != 0;
    default:
        return true;
    }
}

struct Way {
    WayToTell way;
    const char* name;
};
constexpr Way ways[] = {{WayToTell::Late, "late"},
                        {WayToTell::Corrected, "corrected"},
                        {WayToTell::AsPlanned, "clocked as planned"},
                        {WayToTell::DatedByNight, "in two parts dated by their night"},
                        {WayToTell::DatedByMorning, "in two parts, each with its date"},
                        {WayToTell::WithAMistake, "with a mistake"},
                        {WayToTell::GivenAgain, "taken back and given again"},
                        {WayToTell::InTwoPayslips, "in two payslips"},
                        {WayToTell::PlannedWrong, "planned wrong at first"},
                        {WayToTell::AsExtraHours, "as extra hours"},
                        {WayToTell::InOnePayslip, "in one payslip"},
                        {WayToTell::InParts, "absences in two parts"},
                        {WayToTell::WithHours, "absences with their hours"},
                        {WayToTell::OnceCalculated, "once the month is calculated"},
                        {WayToTell::RaisedLate, "raised late"},
                        {WayToTell::RaisedOnceTold, "told late, then raised"},
                        {WayToTell::AmendedLate, "amended late"},
                        {WayToTell::AmendedOnceTold, "told late, then amended"},
                        {WayToTell::AmendedLateAndClocked, "amended late, then clocked"},
                        {WayToTell::AmendedOnceClocked, "amended late, once clocked"},
                        {WayToTell::AmendedAndCorrected, "amended late, then corrected"},
                        {WayToTell::TooShort, "absences too short at first"},
                        {WayToTell::TooLong, "absences too long at first"},
                        {WayToTell::WithoutPlanning, "without a planning"},
                        {WayToTell::GoneLate, "gone late"}};

// The first digits of their numbers are those of the seed.
constexpr int livesOfASeed = 1000;

std::vector<int> askedNumbers(int usual)
{
    if (const int asked = qEnvironmentVariableIntValue("RAVO_SHIFTS"); asked != 0)
        return {asked};
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    std::vector<int> numbers(count != 0 ? std::min(count, livesOfASeed) : usual);
    std::ranges::generate(numbers, [next = qEnvironmentVariableIntValue("RAVO_SEED") *
                                           livesOfASeed]() mutable { return next++; });
    return numbers;
}

// Of one seed, or of seeds with the same opening.
void comparePay(Weeks weeks, const std::vector<int>& numbers)
{
    // Each seed has other holidays.
    constexpr int openings[] = {10, 4, 7, 12, 2};
    const Opening opening{2026, openings[numbers.front() / livesOfASeed % std::size(openings)]};
    std::vector<ToldShifts> told;
    for (const int number : numbers) {
        const Shifts shifts = drawShifts(number, opening, weeks);
        for (const Way& each : ways) {
            if (const QString only = qEnvironmentVariable("RAVO_WAY");
                !only.isEmpty() && !QString(each.name).contains(only))
                continue;
            if (isPaidTheSame(shifts, each.way, opening))
                told.push_back({shifts, each.way});
        }
    }
    std::vector<Difference> found = differences(told, opening);
    std::erase_if(found, [](const Difference& each) { return each.text.isEmpty(); });
    std::cout << found.size() << " of " << told.size() << " differ\n";
    for (const auto& [its, text] : shortest(found, opening)) {
        const bool isMistaken = its.way == WayToTell::WithAMistake;
        ADD_FAILURE() << textOf(its.shifts).toStdString() << "\n("
                      << std::ranges::find(ways, its.way, &Way::way)->name
                      << (isMistaken ? ": " + textOf(its.shifts.mistake).toStdString() : "") << ") "
                      << text.toStdString();
    }
}

TEST(DrawnShifts, ArePaidTheSameHoweverTheyAreTold)
{
    constexpr int usual = 20;
    comparePay(Weeks::AllTheSame, askedNumbers(usual));
}

TEST(DrawnShifts, ThatDifferedOnceDontAnyMore)
{
    comparePay(Weeks::AllTheSame, {4277, 44033, 44049, 184010});
    comparePay(Weeks::AllTheSame, {2050, 12388});
    comparePay(Weeks::AllTheSame, {6021, 6022});
    comparePay(Weeks::AllTheSame, {21006, 21069, 51015, 61012});
    comparePay(Weeks::AllTheSame, {31, 40, 93, 118, 453});
    comparePay(Weeks::AllTheSame, {2052});
    comparePay(Weeks::AllTheSame, {3346});
    comparePay(Weeks::TakeTurns, {1015});
    comparePay(Weeks::TakeTurns, {2022});
    comparePay(Weeks::TakeTurns, {3003, 3028});
    comparePay(Weeks::TakeTurns, {901292});
    comparePay(Weeks::OfTheSeason, {9051, 9053});
    comparePay(Weeks::OfAnotherTeam, {3031});
    comparePay(Weeks::OfAnotherTeam, {11008});
}

TEST(DrawnShifts, OfTeamsArePaidTheSameHoweverTheyAreTold)
{
    constexpr int usual = 8;
    comparePay(Weeks::TakeTurns, askedNumbers(usual));
}

TEST(DrawnShifts, InPairsOfWeeksArePaidTheSameHoweverTheyAreTold)
{
    constexpr int usual = 8;
    comparePay(Weeks::InPairs, askedNumbers(usual));
}

TEST(DrawnShifts, OfAnotherTeamArePaidTheSameWheneverItIsTold)
{
    constexpr int usual = 12;
    comparePay(Weeks::OfAnotherTeam, askedNumbers(usual));
}

TEST(DrawnShifts, OfTheSeasonArePaidTheSameHoweverTheyAreTold)
{
    constexpr int usual = 12;
    comparePay(Weeks::OfTheSeason, askedNumbers(usual));
}

} // namespace
} // namespace ravo::law
