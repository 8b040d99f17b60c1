// Held while a list fills, a record opens or a report runs. A company on a server is then asked
// once whether other workstations have written, not before each record that is sought: over a
// network each question is a round trip. Writes and locks go on asking.
//
//     const SteadyReads steady;
//
// It holds for every company that this thread reads. Scopes nest, and the outermost counts: hold
// one for the work, never while a user thinks, or he would see old records.
#pragma once

#include <cstdint>

namespace ravo {

class SteadyReads {
public:
    SteadyReads();
    ~SteadyReads();
    SteadyReads(const SteadyReads&) = delete;
    SteadyReads& operator=(const SteadyReads&) = delete;

    // Tells the outermost scope in force from all others; 0 outside any.
    static std::uint64_t current();
};

} // namespace ravo
