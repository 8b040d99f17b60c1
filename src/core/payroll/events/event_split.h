// An absence that goes on after the end of a payslip is one absence in parts: each payslip takes
// its own days, however it was entered. What the user sees and changes is the whole, as far as it
// is not paid yet.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;

// Cuts these stored events of the context's employee after the last day of his open payslip, which
// is that of his departure when he leaves, and before the first one that this company pays him for.
// What comes after is an event of its own, which joins the
// first again if that day is corrected. A number that was typed is shared. Answers whether any
// event has changed.
bool decoupeLesAbsences(ContexteEvaluation& contexte, std::vector<F_GHRSAL> evenements);

// Each absence with its parts, in the order of their days. An event that was never cut is the only
// part of its own.
using PartiesDAbsence = std::vector<F_GHRSAL>;
std::vector<PartiesDAbsence> rassembleLesParties(std::vector<F_GHRSAL> evenements);
// Those of a stored event that no closed payslip has taken; the event alone once it is paid.
PartiesDAbsence partiesOuvertes(ContexteEvaluation& contexte, const F_GHRSAL& partie);
// As one event, which is the first with the days, the hours and the number of all.
F_GHRSAL absenceEntiere(DonneesDePaie& donnees, const PartiesDAbsence& parties);

// Those of the same absence before this one, in the order of their days.
PartiesDAbsence partiesDAvant(ContexteEvaluation& contexte, const F_GHRSAL& partie);

// The days that the number of a leave counts, when it goes on over two payslips: the days off
// between them go with the first part.
Periode joursComptes(ContexteEvaluation& contexte, const F_GHRSAL& conge);

// The days just before this event that closed payslips have taken of the same absence. They stay
// as they are, whatever becomes of the rest. Both days are 0 when there are none.
Periode joursDejaPayes(ContexteEvaluation& contexte, const F_GHRSAL& partie);

// The constant of the planned hours of an event's dates.
constexpr char HeuresDesDates[] = "ARR_HEURES";
// Gives an absence without a number the planned hours of its dates, which follow them.
void prendLesHeuresDeSesDates(ContexteEvaluation& contexte, F_GHRSAL& absence);

// For new dates of an absence: a number that was the program's own share is shared again. One that
// was typed for these days stays.
void partageSelonLesDates(ContexteEvaluation& contexte, const F_GHRSAL& avant, F_GHRSAL& apres);

} // namespace ravo
