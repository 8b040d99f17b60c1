// What the declarations say of a category of employees follows from its conventional type.
#pragma once

namespace ravo {

struct F_ORG;
struct F_RENSSAL;

// OR_CategorielConvention
namespace TypeCategorie {
enum : int { Artisan, AgentPublic, CadreDirigeant, AutreCadre, Intermediaire, Employe, Ouvrier };
} // namespace TypeCategorie

void setTypeDeCategorie(F_ORG& categorie, int type);
// What a new employee is by his category.
void takeCategorie(F_RENSSAL& fiche, const F_ORG& categorie);

} // namespace ravo
