// Remarks that once named what wasn't so.
#include "law/drawn_life.h"
#include "law/life_text.h"
#include "law/paid_lives.h"

#include <gmock/gmock.h>

namespace ravo::law {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

TEST(Remarks, AreTrue)
{
    const std::pair<const char*, const char*> wereFalse[] = {
        // A contract that starts within a week has only the end of it.
        {"fixed 2026-01-01 2026-05-27, pays 3270 for 151.67, "
         "permanent 2026-10-01, pays 880 for 60.67 week 0 0 0 0 0 7 7",
         "Son planning a"},
    };
    std::vector<Life> lives;
    for (const auto& [life, remark] : wereFalse)
        lives.push_back(lifeOf(life));
    const std::vector<PaidLife> paid = pay(lives);
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        EXPECT_THAT(paid[rank].remarks.join('\n').toStdString(),
                    Not(HasSubstr(wereFalse[rank].second)));
    }
}

// In all these lives the planning goes with the contract, and each day has its payslip.
TEST(Remarks, FindNothingWrongWithDrawnPlannings)
{
    constexpr std::uint64_t lives = 120;
    std::vector<Life> drawn;
    for (std::uint64_t seed = 1; seed <= lives; ++seed)
        drawn.push_back(drawLife(seed));
    const std::vector<PaidLife> paid = pay(drawn);
    for (std::size_t rank = 0; rank < drawn.size(); ++rank) {
        const std::string remarks = paid[rank].remarks.join('\n').toStdString();
        EXPECT_THAT(remarks, Not(HasSubstr("une absence lui retiendrait trop")))
            << textOf(drawn[rank]).toStdString();
    }
}

} // namespace
} // namespace ravo::law
