// The sequences of navigation calls that lists, trees and grids make.
#pragma once

#include "core/forms/lists/list_descriptor.h"

namespace ravo {

class ListWalk {
public:
    // Rows after the starting one come in order, then those before it, last first.
    enum class Side { After, Before };
    // Called while the row is current.
    using Visitor = std::function<void(RowPosition, Side)>;

    enum class Values {
        Loaded,  // the row procedure loads every row
        Skipped, // it only filters, which is much quicker on a long file
    };

    explicit ListWalk(DescripteurListe& liste) : liste_(liste) {}

    // Visits every row, starting from the current one, which is current again afterwards. The row
    // count becomes the number of rows visited, and is answered. An empty list is announced.
    int fill(const Visitor& visit, Values values = Values::Loaded);

    // Visits the rows from the current one on, until `visit` answers true; that row stays current.
    bool find(const std::function<bool()>& visit);

    // Comes before every fill but the first: a list fed by a request runs it again.
    void refresh() { move(ListOperation::Refresh); }

    // Makes a row current and loads its values. False when it no longer exists.
    bool reload(RowPosition position);
    // The same without the values.
    bool restore(RowPosition position);
    RowPosition position();

    // Tells the screen that the current row is the selected one.
    void announceSelection() { move(ListOperation::AnnounceSelection); }

    MoveResult move(ListOperation operation, int slot = startSlot);

private:
    static constexpr int beforeSlot = 1;
    static constexpr int startSlot = 2;
    static constexpr int afterSlot = 3;

    bool step(Side side);
    int visitAll(const Visitor& visit);

    DescripteurListe& liste_;
};

} // namespace ravo
