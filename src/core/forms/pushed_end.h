// The end of a period, which a later start pushes when it is empty or earlier. It comes back when
// that start was mistyped and is put right: a day's absence moved from the 20th to the 16th does
// not last until the 20th.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

class PushedEnd {
public:
    // Call it with each start that the user types. An end that he typed since is left alone.
    void follow(DayNumber start, Day& end);

private:
    const Day* of_ = nullptr;
    DayNumber chosen_ = 0;
    DayNumber pushed_ = 0;
};

} // namespace ravo
