#include "core/forms/lists/tree_nodes.h"

#include <utility>

namespace ravo {

namespace {
NodeScope* innermost = nullptr;
}

NodeScope::NodeScope(const DescriptionNoeud* parent, DescriptionNoeud* current)
    : parent(parent), current(current), outer_(std::exchange(innermost, this))
{
}

NodeScope::~NodeScope()
{
    innermost = outer_;
}

void CTLTREEV_DecritNoeud(DescriptionNoeud description)
{
    if (innermost)
        innermost->described = std::move(description);
}

const DescriptionNoeud* CTLTREEV_LitNoeudParent()
{
    return innermost ? innermost->parent : nullptr;
}

DescriptionNoeud* CTLTREEV_NoeudCourant()
{
    return innermost ? innermost->current : nullptr;
}

} // namespace ravo
