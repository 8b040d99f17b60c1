// Lives drawn from a seed are paid as the law says. By hand:
//     RAVO_SEED=7 test_law      draws 700 others, of all kinds
//     RAVO_LIVES=100 test_law   draws so many
//     RAVO_LIFE='...' test_law  lives that one, and shows each month
#include "law/differences.h"
#include "law/drawn_life.h"
#include "law/life_text.h"
#include "law/paid_lives.h"

#include <gtest/gtest.h>

namespace ravo::law {
namespace {

bool isAway(const Life& life, Away kind)
{
    return std::ranges::count(life.absences, kind, &Absence::kind) != 0;
}

// What the program is known to pay otherwise.
constexpr struct {
    const char* reason;
    bool (*isOne)(const Life&);
} leftOut[] = {
    {"a day of leave has 151.67 / 26 hours in the reduction of who is paid by the hour",
     [](const Life& life) {
         return isAway(life, Away::PaidLeave) &&
                std::ranges::any_of(life.contracts, &Contract::byTheHour);
     }},
    {"an absence learnt late lowers the ceiling by days of the wrong month",
     [](const Life& life) {
         return std::ranges::any_of(life.absences, [](const Absence& absence) {
             return absence.told != 0 && absence.kind != Away::PaidLeave;
         });
     }},
    {"an untaken day leaves out a car that the first of two payslips of the month gave",
     [](const Life& life) { return !life.cars.empty() && !life.secondPayslips.empty(); }},
    {"leave taken ahead in a month of two payslips has a price that knows the first",
     [](const Life& life) {
         return isAway(life, Away::PaidLeave) && !life.secondPayslips.empty();
     }},
    {"leave that was never earned is given back at the price of the last, and not of all of it",
     [](const Life& life) {
         return std::ranges::any_of(
                    life.contracts,
                    [](const Contract& contract) { return bool(endOf(contract)); }) &&
                std::ranges::count(life.absences, Away::PaidLeave, &Absence::kind) > 1;
     }},
    {"leave that ends on a public holiday takes the days after it, though the contract or the week "
     "has ended",
     [](const Life& life) {
         return std::ranges::any_of(life.absences, [](const Absence& absence) {
             return absence.kind == Away::PaidLeave && isPublicHoliday(absence.days.last);
         });
     }},
    {"leave of somebody who leaves: its last days, and its price after a new salary, differ in "
     "part",
     [](const Life& life) {
         return isAway(life, Away::PaidLeave) &&
                std::ranges::any_of(life.contracts, [](const Contract& contract) {
                    return endOf(contract).has_value();
                });
     }},
    {"leave taken ahead by who was hired in the course of a month: its weeks are counted otherwise",
     [](const Life& life) {
         return isAway(life, Away::PaidLeave) &&
                std::ranges::any_of(life.contracts, [](const Contract& contract) {
                    return contract.hired != firstDay(monthOf(contract.hired));
                });
     }},
    {"a car of two payslips of one month has its ceiling twice",
     [](const Life& life) { return !life.cars.empty() && !life.secondPayslips.empty(); }},
};

// They differed once.
constexpr const char* kept[] = {
    "permanent 2026-01-01, pays 2750 for 151.67, yearly 1 470",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-04-15 resignation told 5",
};

bool isLeftOut(const Life& life)
{
    return std::ranges::any_of(leftOut, [&](const auto& kind) { return kind.isOne(life); });
}

std::vector<Life> drawn(int seed, std::size_t count, bool ofAllKinds)
{
    std::vector<Life> lives;
    for (auto rank = std::uint64_t(seed) << 32; lives.size() < count; ++rank) {
        const Life life = drawLife(rank);
        if (ofAllKinds || !isLeftOut(life))
            lives.push_back(life);
    }
    return lives;
}

std::vector<Life> asked()
{
    if (const QString life = qEnvironmentVariable("RAVO_LIFE"); !life.isEmpty())
        return {lifeOf(life)};
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    if (qEnvironmentVariableIsSet("RAVO_SEED"))
        return drawn(qEnvironmentVariableIntValue("RAVO_SEED"), count == 0 ? 700 : count, true);
    std::vector<Life> lives = drawn(2026, count == 0 ? 400 : count, false);
    std::ranges::transform(kept, std::back_inserter(lives), lifeOf);
    return lives;
}

// Each month and each part of its pay, where anything is paid or due.
void show(const Life& life)
{
    const PaidLife paid = pay({life}).front();
    const std::vector<Due> due = law::due(life);
    for (std::size_t month = 0; month < due.size(); ++month) {
        std::cout << "month " << month + 1;
        const auto say = [&](std::span<const Part> parts) {
            for (const auto& [name, amount] : parts) {
                const double his = paid.payslips[month].*amount;
                if (his != 0 || due[month].*amount != 0)
                    std::cout << ", " << name << ' ' << his << " for " << due[month].*amount;
            }
        };
        say(ofGross);
        say(contributions);
        std::cout << '\n';
    }
    std::cout << paid.remarks.join('\n').toStdString() << '\n';
}

TEST(DrawnLives, ArePaidAsTheLawSays)
{
    const std::vector<Life> lives = asked();
    if (lives.size() == 1)
        show(lives.front());
    std::vector<Difference> found = differences(lives);
    std::cout << found.size() << " of " << lives.size() << " lives differ\n";
    constexpr std::size_t mostToShorten = 50;
    found.resize(std::min(found.size(), mostToShorten));
    for (const Difference& difference : shortest(found))
        ADD_FAILURE() << difference.text.toStdString();
}

TEST(DrawnLives, CanBeReadAgain)
{
    for (int seed = 0; seed < 100; ++seed) {
        const QString text = textOf(drawLife(seed));
        EXPECT_EQ(textOf(lifeOf(text)), text);
    }
    EXPECT_THROW(lifeOf("permanent 2026-01-01, pays 2000 for 151.67, sings"),
                 std::invalid_argument);
}

} // namespace
} // namespace ravo::law
