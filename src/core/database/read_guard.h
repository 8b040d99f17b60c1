// Remembers that a read has failed. A walk ends alike at the end of a file and on a failure, so
// whatever must be complete (a report, an export, a proof that a code is unused) holds a guard:
//
//     const ReadGuard reads;
//     for (const F_SAL& salarie : records(salaries, 1))
//         write(salarie);
//     if (reads.failed())
//         return false;                        // the user has been told: add no message
//
// It watches every file and every request that this thread reads, however deep the call. Guards
// nest. From the first failure until the outermost guard ends, nothing can be written to a company
// and no further failure is shown: hold a guard for the work, not for the life of a window.
#pragma once

#include <cstdint>

namespace ravo {

class ReadGuard {
public:
    ReadGuard();
    ~ReadGuard();
    ReadGuard(const ReadGuard&) = delete;
    ReadGuard& operator=(const ReadGuard&) = delete;

    // True once a read has failed since this guard began.
    [[nodiscard]] bool failed() const;

    // For back ends: a read has failed, and its cause has been reported.
    static void noteFailure();
    // True from the first failure under a guard, which the user is told of, to the outermost end.
    static bool hasTold();

private:
    std::uint64_t earlierFailures_;
};

// Lets tests fail each read in turn. The probe is asked before every walk, search, SLOCK and
// SFINFO; when it answers false the read fails as on a broken disk.
void setReadProbe(bool (*probe)());

} // namespace ravo
