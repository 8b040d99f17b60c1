#include "database/sql/tables/read_ahead.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int firstRun = 16;
constexpr int growth = 4;

} // namespace

ReadAhead::ReadAhead(Place end, std::size_t selectionLength, int longestRun)
    : end_(std::move(end)), selectionLength_(selectionLength), longestRun_(longestRun)
{
    forget();
}

Place ReadAhead::reach(Direction direction, const Place& bound) const
{
    const bool forward = direction == Direction::Forward;
    auto stretch = forward ? loaded_.upper_bound(bound) : loaded_.lower_bound(bound);
    if (stretch == loaded_.begin() || (--stretch)->second < bound)
        return bound;
    return forward ? stretch->second : stretch->first;
}

bool ReadAhead::isEnd(Direction direction, const Place& place) const
{
    return direction == Direction::Forward ? place == end_ : place.empty();
}

ReadAhead::Run ReadAhead::plan(Direction direction, const Place& from)
{
    const bool forward = direction == Direction::Forward;
    Run run = forward ? Run{from, end_} : Run{{}, from};
    if (selectionLength_ != 0 && from != stoppedAt_ && !from.empty() && from != end_) {
        if (forward)
            run.high = placeAfter(from, selectionLength_);
        else
            run.low = from.substr(0, selectionLength_).append(from.size() - selectionLength_, '\0');
        // A walk reads one record more, to see that it has left the value.
        nextLimit_ = 1;
        run.limit = longestRun_;
        return run;
    }
    run.limit = std::min(nextLimit_, longestRun_);
    nextLimit_ = run.limit * growth;
    return run;
}

void ReadAhead::noteLoaded(Direction direction, Place low, Place high)
{
    auto stretch = loaded_.upper_bound(low);
    if (stretch != loaded_.begin() && std::prev(stretch)->second >= low)
        --stretch;
    for (; stretch != loaded_.end() && stretch->first <= high; stretch = loaded_.erase(stretch)) {
        low = std::min(low, stretch->first);
        high = std::max(high, stretch->second);
    }
    stoppedAt_ = direction == Direction::Forward ? high : low;
    loaded_.emplace(std::move(low), std::move(high));
}

void ReadAhead::forget()
{
    loaded_.clear();
    stoppedAt_.clear();
    nextLimit_ = firstRun;
}

} // namespace ravo
