// The same numbers come from the same seed everywhere, which standard distributions don't promise.
#pragma once

#include "law/life.h"

#include <cstdint>
#include <random>

namespace ravo::law {

class Dice {
public:
    explicit Dice(std::uint64_t seed) : source_(seed) {}

    int between(int lowest, int highest)
    {
        return lowest + int(source_() % std::uint64_t(highest - lowest + 1));
    }
    bool percent(int chance) { return between(1, 100) <= chance; }
    Day dayBetween(Day first, Day last)
    {
        return first + std::chrono::days(between(0, (last - first).count()));
    }
    template <typename T, std::size_t N>
    const T& oneOf(const T (&values)[N])
    {
        return values[between(0, N - 1)];
    }

private:
    std::mt19937_64 source_;
};

} // namespace ravo::law
