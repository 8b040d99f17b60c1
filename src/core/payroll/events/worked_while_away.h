// What somebody worked on a day that also has an absence or a leave: it is due, and these take the
// other hours of the day.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/dates.h"

#include <map>
#include <span>

namespace ravo {

class Absence;
class DonneesDePaie;
class HeuresPrevues;
struct ContexteEvaluation;
struct F_GHR;
struct F_GHRSAL;

// What his leave takes of a day.
struct CongeDuJour {
    bool matin = false;
    bool apresMidi = false;

    bool some() const { return matin || apresMidi; }
};
CongeDuJour congeDuJour(std::span<const Absence> absences, DayNumber jour);

// Its part on leave. The hours worked have those of his leave: an illness that was told beside it
// takes none of them.
double partEnConge(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus);

// The hours of a day of leave, of which `travail` were worked: leave counts as it was planned
// (article L3121-28), and what was worked at other times comes on top.
double heuresAvecConge(const HeuresPrevues& prevues, DayNumber jour, CongeDuJour conge,
                       std::span<const F_GHRSAL> travail);

// What was typed or clocked for the times of a day.
double heuresNoteesDansLaJournee(ContexteEvaluation& contexte, DayNumber jour);
// Of them, those that an absence without a number of its own leaves, since he worked them. A whole
// day that was typed by hand may have been so before the absence was known. Payslips up to
// `connuesLe` had them.
double heuresFaitesDansLaJournee(ContexteEvaluation& contexte, DayNumber jour,
                                 DayNumber connuesLe = DateSansFin);
// That day, for those that are known now, or were when closed payslips paid these days.
DayNumber heuresConnuesLe(ContexteEvaluation& contexte, PostesConnus connus);
// Of the hours that an absence would take of the day, those that he worked.
double heuresFaitesSur(ContexteEvaluation& contexte, DayNumber jour, double prises);
// Of those of the day, what was learnt after a payslip had withheld them: it is due since.
double heuresRetenuesATort(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus);
// What an absence that is paid as work gives each of its days. A total over several goes to what
// they lack of their planned hours: first to those on which he worked, as whoever leaves half an
// hour earlier each day does.
std::map<DayNumber, double> heuresPayeesDesJours(ContexteEvaluation& contexte,
                                                 const F_GHRSAL& absence, PostesConnus connus);
// Whether an absence of that nature does so.
bool laisseLesHeuresFaites(DonneesDePaie& donnees, const F_GHR& nature);

} // namespace ravo
