#include "support/database/read_faults.h"

#include "core/database/read_guard.h"

#include <gtest/gtest.h>

#include <optional>

namespace ravo::test {

namespace {

int readsLeft = 0;

} // namespace

FailingRead::FailingRead(int rank)
{
    readsLeft = rank;
    setReadProbe([] { return --readsLeft != 0; });
}

FailingRead::~FailingRead()
{
    setReadProbe(nullptr);
}

bool FailingRead::reached() const
{
    return readsLeft <= 0;
}

int failEachRead(const std::function<bool()>& action, const std::function<void()>& checkNothingDone)
{
    for (int rank = 1;; ++rank) {
        SCOPED_TRACE("with read " + std::to_string(rank) + " failing");
        std::optional<FailingRead> fault(std::in_place, rank);
        const bool succeeded = action();
        const bool disturbed = fault->reached();
        fault.reset();
        EXPECT_EQ(succeeded, !disturbed) << "what the action answered";
        if (succeeded || !disturbed)
            return rank - 1;
        checkNothingDone();
    }
}

} // namespace ravo::test
