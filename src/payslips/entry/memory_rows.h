// A list or a grid of rows held in memory, which knows its current row.
#pragma once

#include <functional>
#include <optional>

namespace ravo {

class ContexteEcran;

// A member of the context, or of something that lives as long.
class MemoryRows {
public:
    // Rows count from 0. `load` puts a row's values where the columns are bound.
    MemoryRows(ContexteEcran& contexte, int numero, std::function<int()> count,
               std::function<void(int row)> load);
    MemoryRows(const MemoryRows&) = delete;

    int current() const { return current_; }
    bool hasCurrent() const { return current_ < count_(); }
    // From the next redisplay.
    void select(int row) { wanted_ = row; }
    // After the current row was changed behind the columns.
    void reload() const;

private:
    std::function<int()> count_;
    std::function<void(int)> load_;
    int current_ = 0;
    std::optional<int> wanted_ = 0; // or it would open on the row of the list shown before
};

} // namespace ravo
