#include "core/database/read_guard.h"

namespace ravo {

namespace {

thread_local std::uint64_t failures = 0;
thread_local std::uint64_t failuresBeforeOutermost = 0;
thread_local int guards = 0;

} // namespace

ReadGuard::ReadGuard() : earlierFailures_(failures)
{
    if (guards++ == 0)
        failuresBeforeOutermost = failures;
}

ReadGuard::~ReadGuard()
{
    --guards;
}

bool ReadGuard::failed() const
{
    return failures != earlierFailures_;
}

void ReadGuard::noteFailure()
{
    ++failures;
}

bool ReadGuard::hasTold()
{
    return guards != 0 && failures != failuresBeforeOutermost;
}

} // namespace ravo
