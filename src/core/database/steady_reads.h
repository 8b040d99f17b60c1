// Held while the program does what the user has just asked, such as opening a record, and while a
// report runs. A company on a server is then asked once whether other workstations have written,
// not before each record that is sought: over a network each question is a round trip. Writes and
// locks go on asking.
//
//     const SteadyReads steady;
//
// It holds for every company that this thread reads. Scopes nest, and the outermost counts. The
// user must not see old records after he has thought: the main window calls renew() each time the
// program waits for him.
#pragma once

#include <cstdint>

namespace ravo {

class SteadyReads {
public:
    SteadyReads();
    ~SteadyReads();
    SteadyReads(const SteadyReads&) = delete;
    SteadyReads& operator=(const SteadyReads&) = delete;

    // The scopes in force ask the server once more.
    static void renew();
    // Tells the outermost scope in force from all others; 0 outside any.
    static std::uint64_t current();
};

} // namespace ravo
