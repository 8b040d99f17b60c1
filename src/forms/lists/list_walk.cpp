#include "forms/lists/list_walk.h"

#include "forms/lists/navigation.h"

#include <QScopeGuard>

#include <optional>

namespace ravo {

namespace {

// Keeps the requests for values from the row procedure for as long as it lives.
class FilterOnly {
public:
    explicit FilterOnly(DescripteurListe& liste)
        : m_liste(liste), m_procedure(std::move(liste.procLigne))
    {
        liste.procLigne = [this](RowRequest request) {
            const bool forValues = request == RowRequest::BeforeMove || request == RowRequest::Load;
            return forValues || !m_procedure ? RowAnswer::Accept : m_procedure(request);
        };
    }
    ~FilterOnly() { m_liste.procLigne = std::move(m_procedure); }
    FilterOnly(const FilterOnly&) = delete;

private:
    DescripteurListe& m_liste;
    ProcLigne m_procedure;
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
    const auto release = releaseOnExit(m_liste);
    move(ListOperation::Open);
    if (m_liste.nbLignes == 0) {
        announceSelection();
        move(ListOperation::Close);
        return 0;
    }
    std::optional<FilterOnly> filterOnly;
    if (values == Values::Skipped)
        filterOnly.emplace(m_liste);
    const int count = visitAll(visit);
    filterOnly.reset();
    m_liste.nbLignes = count;
    move(ListOperation::Close);
    return count;
}

int ListWalk::visitAll(const Visitor& visit)
{
    int count = 0;
    // A side with no row falls back on its slot, which must therefore hold a row.
    m_liste.fenetre[beforeSlot] = m_liste.fenetre[afterSlot] = m_liste.fenetre[startSlot];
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
    const auto release = releaseOnExit(m_liste);
    const int counted = m_liste.nbLignes;
    move(ListOperation::Open, afterSlot);
    bool found = false;
    for (bool more = m_liste.nbLignes > 0; more; more = !found && step(Side::After))
        found = visit();
    move(ListOperation::Close, afterSlot);
    if (m_liste.fichier)
        m_liste.nbLignes = counted;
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
    return navigate(m_liste, appel) != MoveResult::Failed;
}

RowPosition ListWalk::position()
{
    AppelNavigation appel{ListOperation::SavePosition};
    navigate(m_liste, appel);
    return appel.position;
}

MoveResult ListWalk::move(ListOperation operation, int slot)
{
    AppelNavigation appel{operation, slot};
    return navigate(m_liste, appel);
}

} // namespace ravo
