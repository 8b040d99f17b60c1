// The program's reporter of database errors.
#include "core/session/database_errors.h"
#include "support/core/recorded_interaction.h"

#include <gtest/gtest.h>

namespace ravo::test {
namespace {

TEST(DatabaseErrors, ARepeatedOneIsThinnedOutAndTheFirstDetourPrevails)
{
    RecordedInteraction told;
    auto previous = FixeErreurMoteur(std::make_unique<PRG_X_Erreur>());
    ErreurMoteur().FixeFiltre(true);
    for (int i = 0; i < 12; ++i)
        TIREX_ControleRetour(EngineError::DiskFull);
    EXPECT_EQ(int(told.errors.size()), 4);

    int first = 0, second = 0;
    {
        const PRG_X_DetourneErreursBase outer([&](const QString&) { ++first; });
        {
            const PRG_X_DetourneErreursBase inner([&](const QString&) { ++second; });
        }
        TIREX_ControleRetour(EngineError::Busy);
    }
    TIREX_ControleRetour(EngineError::Busy);
    EXPECT_EQ(std::tuple(first, second, int(told.errors.size())), std::tuple(1, 0, 5));
    FixeErreurMoteur(std::move(previous));
}

} // namespace
} // namespace ravo::test
