// An employee's evaluation interviews.
#pragma once

#include "toolkit/common/employee_actions.h"

namespace ravo {

struct F_ENTREVAL;

void EntrEval_OuvreEntretiens(const DemandeSalarie& demande);

// The skills asked for at an interview that is being edited. True when it has something to settle.
bool CompDe_L_ListeCompetences(const F_ENTREVAL& entretien, const QString& salarie,
                               bool consultation);

void registerInterviews();
void declareSkillRequests();

} // namespace ravo
