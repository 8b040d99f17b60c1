// A list or a grid whose rows a screen holds in memory.
//
//     MemoryRows::declare(*this, 1, comptes_, [this](const Compte& compte) { shown_ = compte; });
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace ravo {

class ContexteEcran;
enum class RowRequest;

// Rows count from 0, and may come and go: they are counted again at each redisplay.
class MemoryRows {
public:
    using Count = std::function<int()>;
    // Puts a row's values where the columns are bound.
    using Load = std::function<void(int row)>;

    // As a member of the context, or of something that lives as long. `numero` is the NoListe.
    MemoryRows(ContexteEcran& contexte, int numero, Count count, Load load);
    MemoryRows(const MemoryRows&) = delete;

    // The same, kept by the context with its handlers.
    static MemoryRows& declare(ContexteEcran& contexte, int numero, Count count, Load load);
    // `rows` must live as long.
    template <typename Row, typename Show>
    static MemoryRows& declare(ContexteEcran& contexte, int numero, const std::vector<Row>& rows,
                               Show show)
    {
        return declare(
            contexte, numero, [&rows] { return int(rows.size()); },
            [&rows, show](int row) { show(rows[row]); });
    }

    // The row that a handler is called for; otherwise the selected one.
    int current() const { return current_; }
    bool hasCurrent() const { return current_ < count_(); }
    // From the next redisplay.
    void select(int row) { wanted_ = row; }
    // After the current row was changed behind the columns.
    void reload() const;

    // The place to read the rows again.
    std::function<void()> beforeFill;
    // The selected row has changed, or the list is empty.
    std::function<void()> onSelection;

private:
    MemoryRows(Count count, Load load) : count_(std::move(count)), load_(std::move(load)) {}

    // The list keeps `owner` alive.
    void attach(ContexteEcran& contexte, int numero, std::shared_ptr<MemoryRows> owner);
    void answer(RowRequest request, int& rowCount);

    Count count_;
    Load load_;
    int current_ = 0;
    std::optional<int> wanted_;
};

// The rows selected in that list of the running screen, the last one first.
std::vector<std::size_t> lignesChoisies(int numero);

} // namespace ravo
