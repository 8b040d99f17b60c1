#include "core/database/sql/tables/read_ahead.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int firstRun = 16;
constexpr int growth = 4;
constexpr int mostValues = 128;
// Employees who have left make gaps in the numbers.
constexpr int widestGap = 8;
constexpr std::size_t mostSeries = 3;

} // namespace

ReadAhead::ReadAhead(Place end, std::size_t selectionLength, int longestRun, bool manyRanges)
    : end_(std::move(end)), selectionLength_(selectionLength), longestRun_(longestRun),
      manyRanges_(manyRanges)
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
    if (selectionLength_ == 0 || from == stoppedAt_ || from.empty() || from == end_) {
        const int limit = std::min(nextLimit_, longestRun_);
        nextLimit_ = limit * growth;
        return {{forward ? Range{from, end_} : Range{{}, from}}, limit};
    }
    // A walk reads one record more, to see that it has left the value.
    nextLimit_ = 1;
    if (forward && manyRanges_)
        return planValues(from);
    const Place first =
        from.substr(0, selectionLength_).append(from.size() - selectionLength_, '\0');
    return {{forward ? Range{from, placeAfter(from, selectionLength_)} : Range{first, from}},
            longestRun_};
}

ReadAhead::Run ReadAhead::planValues(const Place& from)
{
    const auto goesOn = [&](Series& series) {
        Place next = series.expected;
        for (int gap = 0; gap < widestGap && next < from; ++gap)
            next = inNextValue(next);
        if (next != from)
            return false;
        series.expected = next;
        return true;
    };
    const auto known = std::ranges::find_if(series_, goesOn);
    if (known != series_.end()) {
        std::rotate(series_.begin(), known, known + 1);
    } else {
        series_.insert(series_.begin(), {from});
        series_.resize(std::min(series_.size(), mostSeries));
    }

    Run run{.ranges = {}, .limit = longestRun_, .withFollowers = true};
    auto& [expected, nextValues] = series_.front();
    for (; std::ssize(run.ranges) < nextValues && expected != end_;
         expected = inNextValue(expected))
        run.ranges.push_back({expected, placeAfter(expected, selectionLength_)});
    return run;
}

Place ReadAhead::inNextValue(const Place& place) const
{
    Place next = place == end_ ? end_ : placeAfter(place, selectionLength_);
    return next == end_ ? next
                        : next.replace(selectionLength_, Place::npos, place, selectionLength_);
}

void ReadAhead::noteLoaded(Direction direction, const Run& run, const std::vector<Place>& places)
{
    for (const Range& range : run.ranges)
        add(direction, loadedPart(direction, run, range, places));
    if (run.withFollowers) {
        nextLimit_ = growth;
        int& nextValues = series_.front().nextValues;
        if (std::ssize(places) * growth <= longestRun_)
            nextValues = std::min(nextValues * growth, mostValues);
    }
}

ReadAhead::Range ReadAhead::loadedPart(Direction direction, const Run& run, Range range,
                                       const std::vector<Place>& places) const
{
    const auto first = std::ranges::lower_bound(places, range.low);
    const auto follower = std::ranges::lower_bound(places, range.high);
    const bool whole = follower - first < run.limit;
    if (!whole && direction == Direction::Backward)
        range.low = *first;
    else if (!whole)
        range.high = placeAfter(follower[-1]);
    else if (run.withFollowers)
        range.high = follower == places.end() ? end_ : placeAfter(*follower);
    return range;
}

void ReadAhead::add(Direction direction, Range range)
{
    auto& [low, high] = range;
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
    series_.clear();
    nextLimit_ = firstRun;
}

} // namespace ravo
