#include "core/database/steady_reads.h"

namespace ravo {

namespace {

thread_local std::uint64_t begun = 0;
thread_local int held = 0;

} // namespace

SteadyReads::SteadyReads()
{
    if (held++ == 0)
        ++begun;
}

SteadyReads::~SteadyReads()
{
    --held;
}

void SteadyReads::renew()
{
    ++begun;
}

std::uint64_t SteadyReads::current()
{
    return held == 0 ? 0 : begun;
}

} // namespace ravo
