// What the record sheet says of an employee, section by section: the values that are filled in,
// under their titles.
#pragma once

#include "core/datamodel/histories/histories.h"
#include "core/payroll/documents/employee_dossier.h"

#include <optional>
#include <vector>

namespace ravo {

// In the order of choice list 6211; the last one is for construction firms alone. Some have no
// values, only lines (record_lines.h).
enum class SectionDeFiche {
    EtatCivil,
    Coordonnees,
    Famille,
    Presence,
    Poste,
    Salaire,
    Banque,
    Conges,
    Sante,
    Employeurs,
    Formation,
    Prevoyance,
    Competences,
    Questionnaire,
    Declarations,
    RetraitePublique,
    Batiment,
    Nombre,
};

struct ValeurDeFiche {
    QString titre;
    QString valeur;
};

// `salaire`: what he earned at the date of the sheet, when that has changed since.
std::vector<ValeurDeFiche> valeursDeFiche(SectionDeFiche section, DossierSalarie& dossier,
                                          const std::optional<ValeursSalaire>& salaire);

} // namespace ravo
