// A month that workbooks tell is the same month as one that is typed: they may come twice, in
// parts, wrong at first, or again once the month is closed.
#include "law/differences.h"
#include "law/drawn_life.h"
#include "law/life_text.h"
#include "law/paid_lives.h"

#include <cmath>
#include <gtest/gtest.h>

namespace ravo::law {
namespace {

constexpr double cent = 0.011;

// The first month whose pay differs; nothing when none does.
QString difference(const PaidLife& typed, const PaidLife& told)
{
    for (std::size_t month = 0; month < typed.payslips.size(); ++month) {
        for (const std::span<const Part> parts :
             {std::span<const Part>(ofGross), std::span<const Part>(contributions)}) {
            for (const auto& [name, amount] : parts) {
                const double his = told.payslips[month].*amount;
                const double due = typed.payslips[month].*amount;
                if (std::abs(his - due) > cent)
                    return QString("month %1 has %2 for %3 (%4)")
                        .arg(month + 1)
                        .arg(his)
                        .arg(due)
                        .arg(name);
            }
        }
    }
    return {};
}

// A day that is corrected later has the price that it has then: none is missing, or paid twice.
QString differenceAtTheEnd(const PaidLife& typed, const PaidLife& told)
{
    double missing = 0, highest = 0;
    for (std::size_t month = 0; month < typed.payslips.size(); ++month) {
        missing += typed.payslips[month].gross() - told.payslips[month].gross();
        highest = std::max(highest, typed.payslips[month].gross());
    }
    constexpr double halfDays = 44; // of a month
    return std::abs(missing) > highest / halfDays
               ? QString("%1 are missing at the end").arg(missing)
               : QString();
}

std::vector<Life> livesToTell()
{
    if (const QString life = qEnvironmentVariable("RAVO_LIFE"); !life.isEmpty())
        return {lifeOf(life)};
    const int seed = qEnvironmentVariableIntValue("RAVO_SEED");
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    std::vector<Life> lives;
    for (int rank = 0; rank < (count != 0 ? count : 120); ++rank)
        lives.push_back(drawLife((std::uint64_t(seed != 0 ? seed : 106) << 32) + rank));
    return lives;
}

struct Way {
    const char* name;
    Told told;
};

class ToldByWorkbook : public ::testing::TestWithParam<Way> {};

TEST_P(ToldByWorkbook, EndsAsTheLifeThatIsTypedOrNamesTheLine)
{
    static const std::vector<Life> lives = livesToTell();
    static const std::vector<PaidLife> typed = pay(lives);
    const Told way = GetParam().told;
    const std::vector<PaidLife> told = pay(lives, {}, way);
    int named = 0;
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        const QString found = way == Told::CorrectedAfterTheClosing
                                  ? differenceAtTheEnd(typed[rank], told[rank])
                                  : difference(typed[rank], told[rank]);
        if (found.isEmpty())
            continue;
        const QString text =
            textOf(lives[rank]) + ": " + found + '\n' + told[rank].reported.join('\n');
        EXPECT_FALSE(told[rank].reported.isEmpty()) << text.toStdString();
        if (++named > int(lives.size()) / 10)
            ADD_FAILURE() << "not what a user expects of a file: " << text.toStdString();
        else
            std::cout << text.toStdString() << '\n';
    }
}

INSTANTIATE_TEST_SUITE_P(, ToldByWorkbook,
                         ::testing::Values(Way{"Once", Told::ByWorkbook}, Way{"Twice", Told::Twice},
                                           Way{"InPartsThatOverlap", Told::InPartsThatOverlap},
                                           Way{"WrongAtFirst", Told::WrongAtFirst},
                                           Way{"AgainAfterTheClosing", Told::AgainAfterTheClosing},
                                           Way{"CorrectedAfterTheClosing",
                                               Told::CorrectedAfterTheClosing},
                                           Way{"MonthByMonth", Told::MonthByMonth}),
                         [](const auto& way) { return std::string(way.param.name); });

} // namespace
} // namespace ravo::law
