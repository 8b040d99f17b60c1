// The analytic breakdowns: what they share out, and how a plan is shared out.
#pragma once

#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_VAN.h"

#include <array>

namespace ravo {

// VA_Ventilation.
namespace GenreVentilation {
enum : int {
    Compte = 0,
    Departement = 1, // these four are the kinds of units plus 1
    Service = 2,
    Unite = 3,
    Categorie = 4,
    Etablissement = 5,
    Salarie = 6,
    Rubrique = 7, // of everybody, by its number
    Cumul = 8,    // the same
    Affectation = 9,
    Nature = 10,
    RubriqueDuSalarie = 11,
    CumulDuSalarie = 12,
};
} // namespace GenreVentilation

// In ZR_VA_FlagInfosGenerales: worked out by the program, and no entry.
constexpr Byte ventilationProvisoire = 0x40;

// Events give an employee's items and cumuls hours or amounts; a user's shares of them have their
// percentage too.
inline bool vientDesEvenements(const F_VAN& part)
{
    return part.VA_Ventilation >= GenreVentilation::RubriqueDuSalarie && part.VA_Pourcentage == 0;
}

// PLAN_Critere.
namespace CriterePlan {
enum : int {
    Salarie = 5,     // the places come before
    Affectation = 6, // the first of four
    Nature = 10,
    Libre = 11,
};
} // namespace CriterePlan

// The breakdowns that the criteria up to the employee read.
constexpr std::array<int, CriterePlan::Salarie + 1> genresDesCriteres{
    GenreVentilation::Etablissement, GenreVentilation::Departement, GenreVentilation::Service,
    GenreVentilation::Categorie,     GenreVentilation::Unite,       GenreVentilation::Salarie};

// Whether the shares of that kind are ever read for the plan; `table` is the one of an assignment.
bool planConvient(const F_PLAN& plan, int genre, int table);

} // namespace ravo
