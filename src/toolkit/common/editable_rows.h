// A grid in which the user types rows that the screen keeps in memory. It always ends with a blank
// row to type in; those left blank are no rows. In its XML file it says TypeDeListe="6".
#pragma once

#include "core/forms/screen_context.h"
#include "toolkit/screens/lists/memory_rows.h"

#include <deque>

namespace ravo {

// Its cells are validated each time they are left: this one only sees another value.
inline FieldHandler siChange(FieldHandler valide)
{
    return [valide = std::move(valide)](FieldCall& call) {
        return call.changed() || call.zoom() ? valide(call) : Answer::Yes;
    };
}

template <typename Row>
class LignesSaisies {
public:
    // `colonne` gives the storage of a column of a row, for group `groupe`; `nouvelle` is the row
    // to type in.
    LignesSaisies(ContexteEcran& contexte, int numero, int groupe,
                  std::function<ValueRef(Row&, int)> colonne, std::function<bool(const Row&)> vide,
                  Row nouvelle = {})
        : vide_(std::move(vide)), nouvelle_(std::move(nouvelle)),
          liste_(
              contexte, numero, [this] { return count(); }, [](int) {})
    {
        contexte.bindGroup(groupe, [this, colonne = std::move(colonne)](int numero) {
            return colonne(courante(), numero);
        });
    }

    Row& courante()
    {
        count();
        return rows_[std::min(std::size_t(liste_.current()), rows_.size() - 1)];
    }

    Row& premiere()
    {
        count();
        return rows_.front();
    }

    void set(const std::vector<Row>& rows) { rows_.assign(rows.begin(), rows.end()); }

    // The current row goes, or makes room for these.
    void remove() { replace({}); }
    void replace(const std::vector<Row>& rows)
    {
        count();
        const auto at = rows_.begin() + std::min(std::size_t(liste_.current()), rows_.size() - 1);
        rows_.insert(rows_.erase(at), rows.begin(), rows.end());
    }

    std::vector<Row> lignes() const
    {
        std::vector<Row> filled;
        std::ranges::copy_if(rows_, std::back_inserter(filled), std::not_fn(vide_));
        return filled;
    }

private:
    int count()
    {
        if (rows_.empty() || !vide_(rows_.back()))
            rows_.push_back(nouvelle_);
        return int(rows_.size());
    }

    std::deque<Row> rows_; // fields hold references to a row while another is added
    std::function<bool(const Row&)> vide_;
    Row nouvelle_;
    MemoryRows liste_;
};

} // namespace ravo
