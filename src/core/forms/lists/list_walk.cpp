#include "core/forms/lists/list_walk.h"

#include "core/forms/lists/navigation.h"

#include <QScopeGuard>

#include <optional>

namespace ravo {

namespace {

// Keeps the requests for values from the row procedure for as long as it lives.
class FilterOnly {
public:
    explicit FilterOnly(DescripteurListe& liste)
        : liste_(liste), procedure_(std::move(liste.procLigne))
    {
        liste.procLigne = [this](RowRequest request) {
            const bool forValues = request == RowRequest::BeforeMove || request == RowRequest::Load;
            return forValues || !procedure_ ? RowAnswer::Accept : procedure_(request);
        };
    }
    ~FilterOnly() { liste_.procLigne = std::move(procedure_); }
    FilterOnly(const FilterOnly&) = delete;

private:
    DescripteurListe& liste_;
    ProcLigne procedure_;
};

// A row procedure that throws must not leave the file held against the other workstations.
auto releaseOnExit(DescripteurListe& liste)
{
    return qScopeGuard([&liste, held = liste.blocages] {
        for (; liste.blocages > held; --liste.blocages)
            SBLOQUER(liste.fichier, false);
    });
}

} // namespace

int ListWalk::fill(const Visitor& visit, Values values)
{
    const auto release = releaseOnExit(liste_);
    move(ListOperation::Open);
    if (liste_.nbLignes == 0) {
        announceSelection();
        move(ListOperation::Close);
        return 0;
    }
    std::optional<FilterOnly> filterOnly;
    if (values == Values::Skipped)
        filterOnly.emplace(liste_);
    const int count = visitAll(visit);
    filterOnly.reset();
    liste_.nbLignes = count;
    move(ListOperation::Close);
    return count;
}

int ListWalk::visitAll(const Visitor& visit)
{
    int count = 0;
    // A side with no row falls back on its slot, which must therefore hold a row.
    liste_.fenetre[beforeSlot] = liste_.fenetre[afterSlot] = liste_.fenetre[startSlot];
    do {
        visit(position(), Side::After);
        ++count;
    } while (step(Side::After));
    move(ListOperation::BackToSlot);
    for (; step(Side::Before); ++count)
        visit(position(), Side::Before);
    return count;
}

bool ListWalk::find(const std::function<bool()>& visit)
{
    const auto release = releaseOnExit(liste_);
    const int counted = liste_.nbLignes;
    move(ListOperation::Open, afterSlot);
    bool found = false;
    for (bool more = liste_.nbLignes > 0; more; more = !found && step(Side::After))
        found = visit();
    move(ListOperation::Close, afterSlot);
    if (liste_.fichier)
        liste_.nbLignes = counted;
    return found;
}

bool ListWalk::step(Side side)
{
    const MoveResult result = side == Side::After ? move(ListOperation::Next, afterSlot)
                                                  : move(ListOperation::Previous, beforeSlot);
    return result == MoveResult::Moved || result == MoveResult::MovedInWindow;
}

bool ListWalk::reload(RowPosition position)
{
    if (!restore(position))
        return false;
    move(ListOperation::Load);
    return true;
}

bool ListWalk::restore(RowPosition position)
{
    AppelNavigation appel{.operation = ListOperation::RestorePosition, .position = position};
    return navigate(liste_, appel) != MoveResult::Failed;
}

RowPosition ListWalk::position()
{
    AppelNavigation appel{ListOperation::SavePosition};
    navigate(liste_, appel);
    return appel.position;
}

MoveResult ListWalk::move(ListOperation operation, int slot)
{
    AppelNavigation appel{operation, slot};
    return navigate(liste_, appel);
}

} // namespace ravo
