// How the row procedure of a tree level describes its rows as nodes.
#pragma once

#include "core/forms/lists/list_descriptor.h"

#include <QString>

#include <any>
#include <optional>

namespace ravo {

struct DescriptionNoeud {
    QString libelle;
    QString image = {};        // an icon name; a folder or a leaf when empty
    QString imageOuverte = {}; // while the node is open; `image` when empty
    int cleEnfants = 0;        // the level that lists its children; 0 for a leaf
    int nbEnfants = 0;         // the row count of that level, when it is a memory list
    bool developpe = false;    // its children are listed at once, not when the user opens it
    bool ouvert = false;       // and it is shown open
    bool choisi = false;       // the tree selects it, unless the user has chosen another
    std::any infos = {};       // whatever the screen wants back with the node
    QString titreBulle = {};
    QString bulle = {};

    // Set by the tree.
    int cleNiveau = 0;
    RowPosition position = 0;
};

// Describes the current row; called on Load, or on Moved by a notifying memory list. A row that
// is not described gets no node.
void CTLTREEV_DecritNoeud(DescriptionNoeud description);

// The node whose children are being listed; null at the root.
const DescriptionNoeud* CTLTREEV_LitNoeudParent();

// The node that was chosen, reloaded or asked for its tip; null outside those calls.
DescriptionNoeud* CTLTREEV_NoeudCourant();

// Its `infos`, when they are a T.
template <class T>
T* CTLTREEV_ObjetNoeud()
{
    DescriptionNoeud* noeud = CTLTREEV_NoeudCourant();
    return noeud ? std::any_cast<T>(&noeud->infos) : nullptr;
}

// What the routines above see. A tree keeps one on the stack around its calls to a screen.
class NodeScope {
public:
    NodeScope(const DescriptionNoeud* parent, DescriptionNoeud* current);
    ~NodeScope();
    NodeScope(const NodeScope&) = delete;

    const DescriptionNoeud* const parent;
    DescriptionNoeud* const current;
    std::optional<DescriptionNoeud> described;

private:
    NodeScope* outer_;
};

} // namespace ravo
