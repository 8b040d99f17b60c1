#include "core/forms/pushed_end.h"

#include "core/runtime/dates.h"

namespace ravo {

void PushedEnd::follow(DayNumber start, Day& end)
{
    if (start == 0)
        return;
    auto& [of, chosen, pushed] = *last_;
    const bool wasPushed = of == &end && pushed != 0 && end == pushed;
    chosen = wasPushed ? chosen : end.get();
    of = &end;
    end = chosen;
    if (end == 0 || isBefore(end, start))
        end = start;
    pushed = end != chosen ? start : DayNumber(0);
}

} // namespace ravo
