// Which stretches of an index are wholly in memory, and how much to ask the server for next.
#pragma once

#include "database/sql/tables/row_store.h"

namespace ravo {

class ReadAhead {
public:
    // The records from `low` to just below `high`, `limit` at most, from one end or the other.
    struct Run {
        Place low;
        Place high;
        int limit = 0;
    };

    ReadAhead(Place end, std::size_t selectionLength, int longestRun);

    // How far from the bound every record is known to be in memory; the bound itself if none is.
    Place reach(Direction direction, const Place& bound) const;
    bool isEnd(Direction direction, const Place& place) const;

    // A selective index gives the rows of one value of its selection column: one employee's, say.
    // Reads that keep going on from where the last run stopped get longer and longer runs, so that
    // a batch needs few round trips.
    Run plan(Direction direction, const Place& from);
    void noteLoaded(Direction direction, Place low, Place high);
    void forget();

private:
    Place end_;
    std::size_t selectionLength_;
    int longestRun_;

    std::map<Place, Place> loaded_; // from low to high; no two of them touch
    Place stoppedAt_;
    int nextLimit_ = 0;
};

} // namespace ravo
