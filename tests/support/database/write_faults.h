// Proves that an action is all or nothing, by breaking it at each of its writes in turn.
//
//     const int writes = failEachWrite([&] { return save(employee); },
//                                      [&] { EXPECT_EQ(stored(), before); });
#pragma once

#include <QString>

#include <functional>

namespace ravo::test {

enum class Writes {
    Records,    // each SCREER, SMODIFIER and SDETRUIRE, on any back end
    Statements, // each statement and each commit that a server is sent
    Disk,       // each write of the engine to its files, which mostly come at the commit
};

// While it lives, write number `rank` (from 1) fails as on a broken disk.
class FailingWrite {
public:
    explicit FailingWrite(int rank, Writes kind = Writes::Records);
    ~FailingWrite();
    FailingWrite(const FailingWrite&) = delete;

    bool reached() const;
};

// Runs `action` with its first write failing, then its second, and so on. It must answer false
// each time, and `checkUnchanged` runs after. The last run is undisturbed and must answer true.
// Answers how many writes there were. The user is told of each failure: install an interaction.
int failEachWrite(const std::function<bool()>& action, const std::function<void()>& checkUnchanged,
                  Writes kind = Writes::Records);

// Runs `action` in a copy of this process that is killed just before its first write, then in one
// killed before its second, and so on until it ends by itself, answering true. `check` runs here
// after each kill. Answers how many kills there were. The company may stay open here meanwhile, but
// with no transaction in progress.
int killAtEachWrite(const std::function<bool()>& action, const std::function<void()>& check,
                    Writes kind = Writes::Records);

// The same two with writes 1, 2, 4, 8... of an action that has hundreds.
int failSomeWrites(const std::function<bool()>& action, const std::function<void()>& checkUnchanged,
                   Writes kind = Writes::Records);
int killAtSomeWrites(const std::function<bool()>& action, const std::function<void()>& check,
                     Writes kind = Writes::Records);

// The same with so many writes at random, after those that tell how many there are. `check` also
// runs where the action had ended.
void killAtRandomWrites(int tries, const std::function<bool()>& action,
                        const std::function<void()>& check, Writes kind = Writes::Records);

enum class Moment {
    AfterCommit,      // the base's journal has just been deleted
    AfterReplacement, // another file has just taken the base's name
};

// Runs `action` in a copy of this process that is killed at that moment. False when it never came.
bool killAtMoment(Moment moment, const QString& base, const std::function<bool()>& action);

} // namespace ravo::test
