// The parameter sheets of the open company, by type and index:
//
//     F_PARFOR_GHR_PSEM modele;
//     if (Get_PARFOR(numeroModele, modele)) ...
#pragma once

#include "core/database/generated.h"

namespace ravo {

struct F_PARFOR_GCC;
struct F_PARFOR_GHR_CCTRL;
struct F_PARFOR_GHR_PGEN;
struct F_PARFOR_GHR_PGRI;
struct F_PARFOR_GHR_PHS;
struct F_PARFOR_GHR_PRC;
struct F_PARFOR_GHR_PSEM;
struct F_PARFOR_GHR_TCOEF;
struct F_PARFOR_GHR_TST;
struct F_PARFOR_ETA;
struct F_PARFOR_PER;
struct F_PARFOR_PG;

// The first byte of a sheet.
namespace TypeFiche {
constexpr int Periode = 2;
constexpr int Etape = 3;
constexpr int TypesEvenement = 4;
constexpr int HeuresSupplementaires = 5;
constexpr int ReposCompensateur = 6;
constexpr int GeneralTemps = 7;
constexpr int Grille = 8;
constexpr int ModeleHebdomadaire = 9;
constexpr int Ponderation = 10;
constexpr int Controles = 11;
constexpr int GeneralCompetences = 12;
} // namespace TypeFiche

// False, with `fiche` zeroed, when no company is open or it has no such sheet.
bool Get_PARFOR(int indice, F_PARFOR_PER& fiche);
bool Get_PARFOR(int indice, F_PARFOR_ETA& fiche);
bool Get_PARFOR(int indice, F_PARFOR_GHR_TST& fiche);
bool Get_PARFOR(int indice, F_PARFOR_GHR_PHS& fiche);
bool Get_PARFOR(int indice, F_PARFOR_GHR_PRC& fiche);
bool Get_PARFOR(int indice, F_PARFOR_GHR_PGRI& fiche);
bool Get_PARFOR(int indice, F_PARFOR_GHR_PSEM& fiche);
bool Get_PARFOR(int indice, F_PARFOR_GHR_TCOEF& fiche);
bool Get_PARFOR(int indice, F_PARFOR_GHR_CCTRL& fiche);

// The three general records have no index, and come from the company's cache.
bool Get_PARFOR(F_PARFOR_PG& fiche);
bool Get_PARFOR(F_PARFOR_GHR_PGEN& fiche);
bool Get_PARFOR(F_PARFOR_GCC& fiche);

// Replaces the data of an existing sheet. False when there is none or the write is refused.
[[nodiscard]] bool Set_PARFOR(int indice, const F_PARFOR_GHR_TST& fiche);
[[nodiscard]] bool Set_PARFOR(int indice, const F_PARFOR_GHR_PHS& fiche);
[[nodiscard]] bool Set_PARFOR(int indice, const F_PARFOR_GHR_PRC& fiche);
[[nodiscard]] bool Set_PARFOR(int indice, const F_PARFOR_GHR_CCTRL& fiche);

} // namespace ravo
