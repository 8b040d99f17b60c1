// The screens that create a company, and those that fill one from a template.
#pragma once

#include "core/maintenance/company/company_creation.h"

#include <optional>

namespace ravo {

// Asks for the name, the file and the template of a new company or user plan.
std::optional<CreationSociete> askCreation();

// Fills the open company from another one, which the user picks.
void SOC_T_InitialiseDepuisSociete();

// For an open company whose state says that it must be filled again. False when it was not.
bool refaitSociete();

// The template screen alone; it completes `creation`.
bool SOC_T_EcranModele(CreationSociete& creation);

// What to copy into a company that has, or has not, employees.
std::optional<GenreCopie> askGenreCopie(bool sansSalarie);
bool SOC_T_SaisieCompte(CopieModele& copie);

} // namespace ravo
