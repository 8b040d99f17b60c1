// The columns of the yearly declaration of training that count employees by category.
#pragma once

#include "core/datamodel/records/F_CERFA2483.h"
#include "core/datamodel/records/F_RENSSAL.h"

#include <array>

namespace ravo::Declaration2483 {

using F = F_CERFA2483;

// By category: workers, employees, supervisors, executives.
constexpr int categories = 4;
using Effectifs = std::array<Int16 F::*, categories>;
using Heures = std::array<Real F::*, categories>;

inline constexpr Effectifs hommes{&F::CER_Sa_hommes_ouvriers, &F::CER_Sa_hommes_employes,
                                  &F::CER_Sa_hommes_agents, &F::CER_Sa_hommes_cadres};
inline constexpr Effectifs femmes{&F::CER_Sa_femmes_ouvriers, &F::CER_Sa_femmes_employes,
                                  &F::CER_Sa_femmes_agents, &F::CER_Sa_femmes_cadres};
inline constexpr Effectifs hommesFormes{
    &F::CER_Sa_hommes_ouvriersHorsCIF, &F::CER_Sa_hommes_employesHorsCIF,
    &F::CER_Sa_hommes_agentsHorsCIF, &F::CER_Sa_hommes_cadresHorsCIF};
inline constexpr Effectifs femmesFormees{
    &F::CER_Sa_femmes_ouvriersHorsCIF, &F::CER_Sa_femmes_employesHorsCIF,
    &F::CER_Sa_femmes_agentsHorsCIF, &F::CER_Sa_femmes_cadresHorsCIF};
inline constexpr Effectifs salariesDIF{&F::CER_NbSalariesouvriersDIF, &F::CER_NbSalariesemployesDIF,
                                       &F::CER_NbSalariesagentsDIF, &F::CER_NbSalariescadresDIF};
inline constexpr Heures heures{&F::CER_NbHeuresouvriers, &F::CER_NbHeuresemployes,
                               &F::CER_NbHeuresagents, &F::CER_NbHeurescadres};
inline constexpr Heures heuresDIF{&F::CER_NbHeuresouvriersDIF, &F::CER_NbHeuresemployesDIF,
                                  &F::CER_NbHeuresagentsDIF, &F::CER_NbHeurescadresDIF};
inline constexpr Heures heuresOuvertes{&F::CER_NbHeuresOuvOuvriersDIF,
                                       &F::CER_NbHeuresOuvEmployesDIF, &F::CER_NbHeuresOuvAgentsDIF,
                                       &F::CER_NbHeuresOuvCadresDIF};

// The category that was chosen for him, else that of his status in the agreement: workers,
// employees, technicians, executives.
inline int categorie(int declaree, const F_RENSSAL& fiche)
{
    if (declaree >= 1 && declaree <= categories)
        return declaree - 1;
    constexpr std::array parStatut{0, 1, 3, 3, 2, 1, 0}; // by TypeCategorie
    const std::size_t statut = fiche.FP_CategorielConvention;
    return statut < parStatut.size() ? parStatut[statut] : 0;
}

} // namespace ravo::Declaration2483
