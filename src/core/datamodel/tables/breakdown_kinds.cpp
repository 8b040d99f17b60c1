#include "core/datamodel/tables/breakdown_kinds.h"

#include "core/datamodel/events/week_calendar.h"

namespace ravo {

bool planConvient(const F_PLAN& plan, int genre, int table)
{
    const int critere = plan.PLAN_Critere;
    if (plan.PLAN_Code == 0 || critere == CriterePlan::Libre)
        return true;
    switch (genre) {
    case GenreVentilation::Departement:
    case GenreVentilation::Service:
    case GenreVentilation::Unite:
    case GenreVentilation::Categorie:
    case GenreVentilation::Etablissement:
        return critere < std::ssize(genresDesCriteres) && genresDesCriteres[critere] == genre;
    // By a key, his own shares stand for those of the assignments and natures.
    case GenreVentilation::Salarie:
        return critere >= CriterePlan::Salarie && critere <= CriterePlan::Nature;
    case GenreVentilation::Affectation:
        return critere == CriterePlan::Affectation + table % TableTemps::SecondeSerie;
    case GenreVentilation::Nature:
        return critere == CriterePlan::Nature;
    default:
        return true;
    }
}

} // namespace ravo
