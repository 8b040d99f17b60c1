// The numbered groups of working-time parameters: overtime and rest, input grids, weekly models and
// weighting tables. `type` is their TypeFiche.
#pragma once

#include "core/forms/handlers.h"
#include "toolkit/screens/standard/record_options.h"

namespace ravo {

// Changes `numero` and answers true when the user confirms a row.
bool PARGRS_L_ChoisitGroupe(int type, int& numero);
// Validates a field that holds the number of a group.
Answer saisieGroupe(FieldCall& call, int type);
// Empty when there is no such group.
QString titreDuGroupe(int type, int numero);

void PARGRS_G_OuvreGroupe(int type, const OptionsFiche& options);

// A range of groups, or one of the general sheets: of working time, of skills, or of training.
constexpr int typeFicheFormation = 1;
void PARGRS_E_ImprimeFiches(int type);

void registerGroups();
void registerSheetPrints();

} // namespace ravo
