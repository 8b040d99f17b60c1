// The end of a period, which a later start pushes when it is empty or earlier. It comes back when
// that start was mistyped and is put right: a day's absence moved from the 20th to the 16th does
// not last until the 20th.
#pragma once

#include "core/runtime/stored_types.h"

#include <memory>

namespace ravo {

class PushedEnd {
public:
    // Call it with each start that the user types. An end that he typed since is left alone.
    void follow(DayNumber start, Day& end);

private:
    struct Push {
        const Day* of = nullptr;
        DayNumber chosen = 0;
        DayNumber pushed = 0;
    };

    // Its copies share it: a field's handler is copied each time that it runs.
    std::shared_ptr<Push> last_ = std::make_shared<Push>();
};

} // namespace ravo
