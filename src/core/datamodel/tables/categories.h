// What the declarations say of a category of employees follows from its conventional type, and what
// they say of an employee from his category and from his working time.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct F_ORG;
struct F_RENSSAL;

// OR_CategorielConvention
namespace TypeCategorie {
enum : int { Artisan, AgentPublic, CadreDirigeant, AutreCadre, Intermediaire, Employe, Ouvrier };
} // namespace TypeCategorie

void setTypeDeCategorie(F_ORG& categorie, int type);
// What an employee is by his category.
void takeCategorie(F_RENSSAL& fiche, const F_ORG& categorie);
// The statuses that he has, as a category would give them.
F_ORG statutsDe(const F_RENSSAL& fiche);

// Two declarations name his working time in their own ways: the second follows the first, until it
// is typed apart.
void changeExerciceDuTravail(F_RENSSAL& fiche, Byte exercice);

// Whether he is paid for so much work a year, whatever his hours.
bool estAuForfait(const F_RENSSAL& fiche);

// Whether a contract has fewer hours a month than the legal ones.
bool estATempsPartiel(double heures);
// Full or part time, as these hours of his contract make it. Other kinds of work stay.
void proposeExerciceDuTravail(F_RENSSAL& fiche, double heures);

} // namespace ravo
