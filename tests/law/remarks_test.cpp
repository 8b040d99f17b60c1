// Remarks that once named what wasn't so.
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

} // namespace
} // namespace ravo::law
