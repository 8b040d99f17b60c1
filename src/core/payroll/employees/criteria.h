// The selection record F_SEL: up to ten criteria that select employees between two bounds and order
// them. The last criterion gives the final order and the range of matricules.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_SEL.h"

#include <span>

namespace ravo {

using Critere = TTAB_SEL_Critere_;

// Values of Critere::No. Any other is a report's own, and neither selects nor sorts.
namespace GenreCritere {
constexpr int Matricule = 0;
constexpr int Departement = 1;
constexpr int Service = 2;
constexpr int Unite = 3;
constexpr int Categorie = 4;
constexpr int Etablissement = 5;
constexpr int Nom = 6;
constexpr int Analytique = 7;
constexpr int NomDeNaissance = 8;
} // namespace GenreCritere

// Whether a kind is one of the five that say where an employee works.
constexpr bool isCritereDAffectation(int genre)
{
    return genre >= GenreCritere::Departement && genre <= GenreCritere::Etablissement;
}

// Values of SE_TypeSelect.
enum class TypeSelection : Byte {
    Lignes = 0, // attached to a numbered line of another record
    Criteres = 1,
    Liste = 2,
    ListeGA = 4, // built from a report-generator selection
};

// The criteria in use.
std::span<const Critere> criteresDe(const F_SEL& selection);
// Null when there is none of that kind.
const Critere* TRIS_ChercheCritere(const F_SEL& selection, int genre);
// With no criterion: every matricule.
Critere dernierCritere(const F_SEL& selection);

// Leaves one criterion: everybody, by matricule.
void TRIS_RazCriteres(F_SEL& selection);

// Puts a criterion at `position`, from 1, or last with 0. One of that kind that is already there
// moves, with fresh bounds; the two orders by name replace the last criterion. Null when the record
// is full.
Critere* TRIS_InsereCritere(F_SEL& selection, int genre, int position = 0, bool rupture = false,
                            bool total = false);

// The upper bound to compare with. An open criterion holds the greatest code of the form that codes
// had when it was made; those of another form may be beyond it.
QString borneSuperieure(const Critere& critere);

// The field that a kind compares with its bounds; empty for a kind that has none.
QString valeurDuCritere(const F_SAL& salarie, int genre);
// Puts him where another record says: F_HAFF, F_BILCUM...
template <typename R>
void takeAffectation(F_SAL& salarie, const R& lieu)
{
    salarie.ET_Etablissement = lieu.ET_Etablissement;
    salarie.OR_Departement = lieu.OR_Departement;
    salarie.OR_Service = lieu.OR_Service;
    salarie.OR_Unite = lieu.OR_Unite;
    salarie.OR_Categorie = lieu.OR_Categorie;
}
// Case and accents are ignored, as in keys.
bool TRIS_SalarieDansCriteres(const F_SAL& salarie, const F_SEL& selection);

// The key on index 2 of the current user's record of that type.
void PoseCleSelection(F_SEL& selection, TypeSelection type);
// The key on index 1.
void PoseCleTypeDeuxNumeros(F_SEL& selection, TypeSelection type, int lien, int ligne);

// Reads the current user's record of that type, and creates it when he has none.
enum class LectureSelection { Echec = 0, Lue = 1, Creee = 2 };
LectureSelection ChargeSelectionUtilisateur(const File<F_SEL>& selections, TypeSelection type);
// The same without creating it.
bool findSelectionUtilisateur(const File<F_SEL>& selections, TypeSelection type);

void InitialiseLigneSelection(F_SEL& selection, int lien, int ligne);
// Gives the records of a line a new line number; 0 deletes them. One transaction.
[[nodiscard]] bool RenumeroteLignesSelection(const File<F_SEL>& selections, int lien, int ligne,
                                             int nouvelleLigne);

} // namespace ravo
