#include "core/forms/marks/shared_selection.h"

#include "core/forms/screen_context.h"

#include <algorithm>

namespace ravo {

namespace {

struct Selection {
    const ContexteEcran* contexte = nullptr;
    const ContexteEcran* parent = nullptr;
    DeclarationSelection declaration;
    EnsembleMarques marques;
    int nombrePris = 0;
    PositionMarque dernier = 0;
    bool marqueur = false;
    std::any objet;
};

// Shared, because the procedure of a selection may well replace that selection.
std::vector<std::shared_ptr<Selection>> selections;

std::shared_ptr<Selection> selectionOf(const ContexteEcran& contexte,
                                       SelectionDe de = SelectionDe::Contexte)
{
    const auto owner = de == SelectionDe::Contexte ? &Selection::contexte : &Selection::parent;
    const auto found = std::ranges::find(selections, &contexte, owner);
    return found == selections.end() ? nullptr : *found;
}

} // namespace

void GBITMAP_DeclareSelection(const ContexteEcran& contexte, DeclarationSelection declaration)
{
    GBITMAP_LibereContexte(contexte);
    auto selection = std::make_shared<Selection>();
    selection->contexte = &contexte;
    selection->parent = contexte.parent();
    selection->declaration = std::move(declaration);
    selection->declaration.valeur = std::max(selection->declaration.valeur, 0);
    selections.push_back(std::move(selection));
}

void GBITMAP_LibereContexte(const ContexteEcran& contexte)
{
    std::vector<const ContexteEcran*> owners{&contexte};
    while (!owners.empty()) {
        const ContexteEcran* owner = owners.back();
        owners.pop_back();
        std::erase_if(selections, [&](const auto& selection) {
            if (selection->parent == owner)
                owners.push_back(selection->contexte);
            return selection->parent == owner || selection->contexte == owner;
        });
    }
}

void GBITMAP_CopieSelection(const ContexteEcran& contexte, EnsembleMarques* source,
                            EnsembleMarques* cible, bool remet)
{
    EnsembleMarques* selection = GBITMAP_SelectionCourante(contexte);
    if (!selection)
        return;
    if (remet)
        GBITMAP_RemetCourant(contexte);
    if (cible)
        SELECT_TransfereTout(source ? source : selection, cible, true);
    else
        SELECT_TransfereTout(source, selection, false);
}

void GBITMAP_RecupereSelection(const ContexteEcran& contexte, EnsembleMarques* ensemble)
{
    const EnsembleMarques* selection = GBITMAP_SelectionCourante(contexte);
    if (!selection || !ensemble || !ensemble->isEmpty())
        return;
    for (const PositionMarque position : selection->positions())
        ensemble->add(position);
}

bool GBITMAP_TraiteSuivant(const ContexteEcran& contexte, SelectionDe de)
{
    const auto selection = selectionOf(contexte, de);
    if (!selection)
        return false;
    const DeclarationSelection& declaration = selection->declaration;
    if (!SELECT_PrendPremier(selection->dernier, declaration.fichier, &selection->marques)) {
        GBITMAP_LibereContexte(contexte);
        return false;
    }
    ++selection->nombrePris;
    if (declaration.procedure)
        declaration.procedure();
    return true;
}

void GBITMAP_RemetCourant(const ContexteEcran& contexte)
{
    if (const auto selection = selectionOf(contexte); selection && selection->dernier != 0)
        selection->marques.add(selection->dernier);
}

EnsembleMarques* GBITMAP_SelectionCourante(const ContexteEcran& contexte)
{
    const auto selection = selectionOf(contexte);
    return selection ? &selection->marques : nullptr;
}

int GBITMAP_ValeurCourante(const ContexteEcran& contexte)
{
    const auto selection = selectionOf(contexte);
    return selection ? selection->declaration.valeur : 0;
}

bool GBITMAP_EstVide(const ContexteEcran& contexte)
{
    return SELECT_Compte(GBITMAP_SelectionCourante(contexte)) == 0;
}

void GBITMAP_VideSelection(const ContexteEcran& contexte)
{
    if (const auto selection = selectionOf(contexte)) {
        selection->marques.clear();
        selection->nombrePris = 0;
    }
}

bool GBITMAP_AccepteCommande(int commande, const ContexteEcran& contexte)
{
    const auto selection = selectionOf(contexte);
    return selection && std::ranges::count(selection->declaration.commandes, commande) > 0;
}

bool GBITMAP_SurMarques(int commande, const ContexteEcran& contexte)
{
    const auto selection = selectionOf(contexte);
    return selection && std::ranges::count(selection->declaration.surMarques, commande) > 0;
}

bool GBITMAP_PremierTraite(const ContexteEcran& contexte)
{
    const auto selection = selectionOf(contexte);
    return !selection || selection->nombrePris <= 1;
}

bool GBITMAP_Marqueur(const ContexteEcran& contexte)
{
    const auto selection = selectionOf(contexte);
    return selection && selection->marqueur;
}

void GBITMAP_FixeMarqueur(const ContexteEcran& contexte, bool marqueur)
{
    if (const auto selection = selectionOf(contexte))
        selection->marqueur = marqueur;
}

std::any* GBITMAP_ObjetAttache(const ContexteEcran& contexte)
{
    const auto selection = selectionOf(contexte);
    return selection ? &selection->objet : nullptr;
}

void GBITMAP_AttacheObjet(const ContexteEcran& contexte, std::any objet)
{
    if (std::any* attached = GBITMAP_ObjetAttache(contexte))
        *attached = std::move(objet);
}

} // namespace ravo
