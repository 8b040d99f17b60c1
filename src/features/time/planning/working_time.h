// The screens of working time: the weekly grid, the time sheet, the calendars, the plannings of the
// employees and the input grids.
#pragma once

#include "toolkit/common/employee_actions.h"

#include <memory>

namespace ravo {

class ContexteEcran;
struct F_GHR;

enum class GrilleDuTemps { Reelle, Planning };
void OuvreGrilleHebdomadaireGHR(const DemandeSalarie& demande, GrilleDuTemps grille);
void showGenerateur(); // its question alone
void generateHeuresDesMarques(const DemandeSalarie& demande, GrilleDuTemps grille);

// With a day, on its month.
void GHR_LanceFeuilleTemps(const DemandeSalarie& demande, bool absences = false,
                           DayNumber jour = 0);
void enterForMarked(const DemandeSalarie& demande, bool absences);
// Controls the events of one employee. The batches of working time fill it.
extern std::function<void(const F_SAL&)> ControleSesEvenements;
// Whether it is typed as an absence.
bool isAbsence(const F_GHR& nature);

void OuvrePlanningAnnuelSalarie(const DemandeSalarie& demande);
void changeLePlanningDesMarques(const DemandeSalarie& demande);

void GHR_LanceCalendrierSociete();
void GHRCAL_OuvreCalendrierSalarie(const DemandeSalarie& demande);
// The same as a page of the employee's record.
std::shared_ptr<ContexteEcran> createCalendrierSalarie(const DemandeSalarie& demande);
void Calend_MenuCalendrier();

// The input grid that the user has put at that place of his menu.
void GRS_G_Entree(int place);

void registerWorkingTime();

} // namespace ravo
