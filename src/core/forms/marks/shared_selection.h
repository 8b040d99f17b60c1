// The rows selected in a screen's list, published so that a command can run on each in turn.
//
// A list publishes its selection before every command. For a context that has none, these answer a
// neutral value.
#pragma once

#include "core/forms/marks/marked_set.h"

#include <any>
#include <functional>
#include <vector>

namespace ravo {

class ContexteEcran;

struct DeclarationSelection {
    RecordFile fichier;                   // receives each record taken
    int valeur = 0;                       // the number of selected rows
    std::function<void()> procedure = {}; // runs after each record is taken
    std::vector<int> commandes = {};      // those that may run on several rows
    std::vector<int> surMarques = {};     // those that run once, on the ticked rows instead
};

// Replaces the context's selection by an empty one.
void GBITMAP_DeclareSelection(const ContexteEcran& contexte, DeclarationSelection declaration);

// Frees the selection of the context and those of the screens opened from it.
void GBITMAP_LibereContexte(const ContexteEcran& contexte);

// With both sets, moves `source` into `cible`. With only `source`, copies it into the selection;
// with only `cible`, moves the selection into it.
void GBITMAP_CopieSelection(const ContexteEcran& contexte, EnsembleMarques* source,
                            EnsembleMarques* cible, bool remet = false);

// Copies the selection into a set that has no mark yet.
void GBITMAP_RecupereSelection(const ContexteEcran& contexte, EnsembleMarques* ensemble);

enum class SelectionDe { SousEcran = 0, Contexte = 1 };

// Reads the next selected record that still exists and unmarks it. When none is left, frees the
// selection and answers false:
//     while (GBITMAP_TraiteSuivant(*this)) ...
bool GBITMAP_TraiteSuivant(const ContexteEcran& contexte, SelectionDe de = SelectionDe::Contexte);

// Marks again the record taken last.
void GBITMAP_RemetCourant(const ContexteEcran& contexte);

EnsembleMarques* GBITMAP_SelectionCourante(const ContexteEcran& contexte);
bool GBITMAP_EstVide(const ContexteEcran& contexte);

// The number of rows that were selected; it stays the same while a run takes them one by one.
int GBITMAP_ValeurCourante(const ContexteEcran& contexte);

// Ends a run: nothing is left to take.
void GBITMAP_VideSelection(const ContexteEcran& contexte);
bool GBITMAP_AccepteCommande(int commande, const ContexteEcran& contexte);
// Whether the command works on the ticked rows, so that the selection is not its business.
bool GBITMAP_SurMarques(int commande, const ContexteEcran& contexte);
// True until a second record is taken.
bool GBITMAP_PremierTraite(const ContexteEcran& contexte);

// A flag for the caller; a deletion remembers in it that the user confirmed the whole run.
bool GBITMAP_Marqueur(const ContexteEcran& contexte);
void GBITMAP_FixeMarqueur(const ContexteEcran& contexte, bool marqueur);

// An object that lives as long as the selection; null when the context has no selection.
std::any* GBITMAP_ObjetAttache(const ContexteEcran& contexte);
void GBITMAP_AttacheObjet(const ContexteEcran& contexte, std::any objet);

} // namespace ravo
