// The two selections that a user keeps for his employee list: the order that he gave it, by
// criteria, and the part of it that he chose to see. Their work files last until he changes them or
// closes the company, and follow the employees that this workstation writes.
#pragma once

#include "core/payroll/selection/sort_environment.h"

namespace ravo {

enum class SelectionCourante { Aucune, Criteres, Liste, ListeGA };
// The selection screen says which one the user made last.
SelectionCourante selectionCourante();
void setSelectionCourante(SelectionCourante selection);

inline bool SelectionListeIssueGA()
{
    return selectionCourante() == SelectionCourante::ListeGA;
}

// The type of the F_SEL record that holds the user's list selection.
inline TypeSelection typeDeSelectionListe()
{
    return SelectionListeIssueGA() ? TypeSelection::ListeGA : TypeSelection::Liste;
}

inline void PoseCleSelectionUtilisateur(F_SEL& selection, bool liste)
{
    PoseCleSelection(selection, liste ? typeDeSelectionListe() : TypeSelection::Criteres);
}

// The index by which a list walks either selection.
constexpr int TRIS_TypeSelectionListe()
{
    return IndexSelection::Tri;
}

// Each answers the file that the list must read: a work file, or the owner's own F_SAL when the
// user has no criteria. Closed on failure.

// By the user's stored criteria. The kept work file serves again unless `reconstruire`.
File<F_SAL> TRIS_PrepareSelectionUtilisateur(TClasseEnvironnementTri& tri, bool reconstruire);
// By the selection record that the owner's file 25 holds.
File<F_SAL> TRIS_PrepareSelectionListe(TClasseEnvironnementTri& tri,
                                       const FiltreSalarie& filtre = {});

// The work file of the user's criteria; closed when he has none.
File<F_SAL> selectionDeCriteres();
void TRIS_FermeSelection();
void TRIS_FermeSelectionListe();

// After a company opens, and before it closes.
void TRIS_ChargeSelectionSociete(FileOwner& owner);
void TRIS_LibereSelectionsSociete();

// Whether `fichier` is a work file, and not the employee file of the owner's parent screen.
bool TRIS_SelectionTrieeActive(const FileOwner& owner, const RecordFile& fichier);

} // namespace ravo
