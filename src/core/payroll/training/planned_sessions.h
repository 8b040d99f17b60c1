// The sessions that a course (stage, ST_) plans in its record, and what a session takes from the
// course that is chosen for it.
#pragma once

#include "core/datamodel/records/F_STAGE.h"
#include "core/payroll/training/sessions.h"

namespace ravo {

F_STAGE stageDe(const ShortString<10>& code); // blank when there is none

// Of the ten sessions that a course plans, from 1, the one with the dates of this session, and the
// first that no session of the exercise has taken; 0 for none.
int sessionPrevue(const F_STAGE& stage, const F_FORMATION& session);
int sessionPrevueLibre(const F_STAGE& stage, const F_FORMATION& session);
// The number of this session among those of its course and exercise.
int numeroDeSession(const F_FORMATION& session);
// Another session of the same course and exercise on the same dates; blank for none.
F_FORMATION sessionAuxMemesDates(const F_FORMATION& session);
// What a session takes from the course that is chosen for it: its description, its duration, the
// budget of its costs, and the dates that are planned unless others were typed.
void takeStage(SessionDeFormation& session, const F_STAGE& stage);

} // namespace ravo
