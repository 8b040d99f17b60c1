#include "core/forms/pushed_end.h"

#include "core/runtime/dates.h"

namespace ravo {

void PushedEnd::follow(DayNumber start, Day& end)
{
    if (start == 0)
        return;
    const bool wasPushed = of_ == &end && pushed_ != 0 && end == pushed_;
    chosen_ = wasPushed ? chosen_ : end.get();
    of_ = &end;
    end = chosen_;
    if (end == 0 || isBefore(end, start))
        end = start;
    pushed_ = end != chosen_ ? start : DayNumber(0);
}

} // namespace ravo
