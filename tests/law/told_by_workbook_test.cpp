// A month that workbooks tell is the same month as one that is typed: they may come twice, in
// parts, wrong at first, or again once the month is closed.
#include "law/differences.h"
#include "law/drawn_life.h"
#include "law/life_text.h"
#include "law/paid_lives.h"

#include <cmath>
#include <gtest/gtest.h>
#include <iostream>

namespace ravo::law {
namespace {

constexpr double cent = 0.011;

// The first month whose pay differs; nothing when none does.
QString difference(const PaidLife& typed, const PaidLife& told)
{
    for (std::size_t month = 0; month < typed.payslips.size(); ++month) {
        const auto differs = [&](const Part& part) {
            return std::abs(typed.payslips[month].*part.amount -
                            told.payslips[month].*part.amount) > cent;
        };
        for (const std::span<const Part> parts :
             {std::span<const Part>(ofGross), std::span<const Part>(contributions)}) {
            const auto part = std::ranges::find_if(parts, differs);
            if (part != parts.end())
                return QString("month %1 has %2 for %3 (%4)")
                    .arg(month + 1)
                    .arg(told.payslips[month].*part->amount)
                    .arg(typed.payslips[month].*part->amount)
                    .arg(part->name);
        }
    }
    return {};
}

class ToldByWorkbook : public ::testing::TestWithParam<std::pair<const char*, Told>> {};

TEST_P(ToldByWorkbook, ALifeEndsAsIfItHadBeenTypedOrItsLineIsNamed)
{
    const int count =
        qEnvironmentVariableIsSet("RAVO_LIVES") ? qEnvironmentVariableIntValue("RAVO_LIVES") : 150;
    const auto seed = std::uint64_t(
        qEnvironmentVariableIsSet("RAVO_SEED") ? qEnvironmentVariableIntValue("RAVO_SEED") : 106);
    std::vector<Life> lives;
    if (const QString life = qEnvironmentVariable("RAVO_LIFE"); !life.isEmpty())
        lives = {lifeOf(life)};
    for (std::uint64_t rank = seed << 32;
         int(lives.size()) < count && qEnvironmentVariableIsEmpty("RAVO_LIFE"); ++rank)
        lives.push_back(drawLife(rank));
    static const std::vector<PaidLife> typed = pay(lives);
    const std::vector<PaidLife> told = pay(lives, {}, GetParam().second);
    int named = 0;
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        const QString found = difference(typed[rank], told[rank]);
        if (lives.size() == 1)
            std::cout << told[rank].reported.join('\n').toStdString() << '\n'
                      << found.toStdString() << '\n';
        if (found.isEmpty())
            continue;
        ++named;
        EXPECT_FALSE(told[rank].reported.isEmpty())
            << textOf(lives[rank]).toStdString() << ": " << found.toStdString();
        std::cout << textOf(lives[rank]).toStdString() << ": " << found.toStdString() << " | "
                  << told[rank].reported.join(" | ").toStdString() << "\n";
    }
    std::cout << named << " of " << lives.size() << " differ, and are named\n";
}

INSTANTIATE_TEST_SUITE_P(Ways, ToldByWorkbook,
                         ::testing::Values(std::pair("once", Told::ByWorkbook),
                                           std::pair("twice", Told::Twice),
                                           std::pair("inParts", Told::InPartsThatOverlap),
                                           std::pair("wrongAtFirst", Told::WrongAtFirst),
                                           std::pair("afterTheClosing", Told::AgainAfterTheClosing),
                                           std::pair("monthByMonth", Told::MonthByMonth)),
                         [](const auto& way) { return std::string(way.param.first); });

} // namespace
} // namespace ravo::law
