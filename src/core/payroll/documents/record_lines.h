// What hangs on an employee, as lines of a few texts for his record sheet: children, other
// employers, licences...
#pragma once

#include "core/payroll/documents/employee_dossier.h"

#include <array>

namespace ravo {

enum class ListeDeFiche {
    Enfants,
    Employeurs,
    Permis,
    Langues,
    Diplomes,
    Prevoyance,
    Competences,
    Reponses,
    Manques, // what the annual declaration needs and his record lacks
    RetraitePublique,
};

using LigneDeFiche = std::array<QString, 4>;

std::vector<LigneDeFiche> lignesDuSalarie(ListeDeFiche liste, DossierSalarie& dossier);

// How well he knows a language: "lu, écrit, parlé"
QString TextePratiqueLangue(int pratique);

} // namespace ravo
