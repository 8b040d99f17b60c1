// What an employee's dates mean for the payroll: his state, his pay period, his seniority.
#pragma once

#include "runtime/stored_types.h"

namespace ravo {

struct F_RENSSAL;

// The state that his hiring and departure dates give him in the current pay month: out of the
// payroll, gone, or to be calculated.
Byte etatDePaieAttendu(const F_RENSSAL& fiche);

// Gives him the current pay month when he has no period yet, and cuts the period at his dates.
void FixePeriodeDePaieSalarie(F_RENSSAL& fiche);

// Before that, after an edit: a period that was cut at a date which has since changed goes back to
// the bound of the month.
void rouvrePeriodeDePaie(const F_RENSSAL& avant, F_RENSSAL& fiche);

// From the month of that date to the current pay month; 0 for no date or a later one.
int ancienneteEnMois(DayNumber date);

} // namespace ravo
