// Proves that an action never passes a short result for a whole one, by failing each of its reads
// in turn.
//
//     failEachRead([&] { return exportStaff(path); },
//                  [&] { EXPECT_FALSE(QFile::exists(path));
//                        EXPECT_EQ(std::exchange(user.errors, {}).size(), 1); });
#pragma once

#include <functional>

namespace ravo::test {

// While it lives, read number `rank` (from 1) fails as on a broken disk. Each walk step, search,
// SLOCK and SFINFO counts, on any back end.
class FailingRead {
public:
    explicit FailingRead(int rank);
    ~FailingRead();
    FailingRead(const FailingRead&) = delete;

    bool reached() const;
};

// Runs `action` with its first read failing, then its second, and so on. It must answer false each
// time, and `checkNothingDone` runs after. The last run is undisturbed and must answer true.
// Answers how many reads there were. The user is told of each failure: install an interaction.
int failEachRead(const std::function<bool()>& action,
                 const std::function<void()>& checkNothingDone);

} // namespace ravo::test
