// What the declarations say of a category of employees follows from its conventional type.
#pragma once

namespace ravo {

struct F_ORG;

// OR_CategorielConvention
namespace TypeCategorie {
enum : int { Artisan, AgentPublic, CadreDirigeant, AutreCadre, Intermediaire, Employe, Ouvrier };
} // namespace TypeCategorie

void fixeTypeDeCategorie(F_ORG& categorie, int type);

} // namespace ravo
