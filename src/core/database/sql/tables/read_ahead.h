// Which stretches of an index are wholly in memory, and how much to ask the server for next.
#pragma once

#include "core/database/sql/tables/row_store.h"

namespace ravo {

class ReadAhead {
public:
    // From `low` to just below `high`.
    struct Range {
        Place low;
        Place high;
    };
    // The records of each range, `limit` at most, from one end or the other.
    struct Run {
        std::vector<Range> ranges;
        int limit = 0;
        bool withFollowers = false; // and the first record above each range
    };

    ReadAhead(Place end, std::size_t selectionLength, int longestRun, bool manyRanges);

    // How far from the bound every record is known to be in memory; the bound itself if none is.
    Place reach(Direction direction, const Place& bound) const;
    bool isEnd(Direction direction, const Place& place) const;

    // A selective index gives the rows of one value of its selection column: one employee's, say.
    // Reads that keep going on from where the last run stopped get longer and longer runs, so that
    // a batch needs few round trips. So do reads that start at the same point of one value after
    // another, each employee's present month: they get that part of the next values too, and none
    // of the earlier months.
    Run plan(Direction direction, const Place& from);
    // `places` are those of the records that came, in order.
    void noteLoaded(Direction direction, const Run& run, const std::vector<Place>& places);
    void forget();

private:
    Run planValues(const Place& from);
    Place inNextValue(const Place& place) const;
    Range loadedPart(Direction direction, const Run& run, Range range,
                     const std::vector<Place>& places) const;
    void add(Direction direction, Range range);

    Place end_;
    std::size_t selectionLength_;
    int longestRun_;
    bool manyRanges_;

    std::map<Place, Place> loaded_; // from low to high; no two of them touch
    Place stoppedAt_;
    int nextLimit_ = 0;

    // Reads that start at one point of each value. A batch may have a few such points.
    struct Series {
        Place expected; // where they would go after the values that were last loaded
        int nextValues = 1;
    };
    std::vector<Series> series_; // the last one first
};

} // namespace ravo
