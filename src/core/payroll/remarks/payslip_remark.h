// What each remark on a payslip is told, and those remarks that stand in files of their own. The
// table of all is in payslip_remarks.cpp.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/runtime/texts.h"

#include <optional>
#include <vector>

namespace ravo {

// The days of the payslip whose remarks ask for constants.
void situeLeBulletin(ContexteEvaluation& contexte, Periode periode);

// Whether a net below 0 is taken back by itself. The plan of an older company leaves it to the
// user, and so does a payslip without the line.
bool reprendLeNetNegatif(const ContexteEvaluation& contexte);

// The items of the salary that have a line on this payslip.
std::vector<const F_RUB*> rubriquesDeSalaire(const ContexteEvaluation& contexte);
// Whether it pays a salary, and whether that is worked out: somebody may have typed it.
bool isSalaryPaid(const ContexteEvaluation& contexte);
bool isSalaryWorkedOut(const ContexteEvaluation& contexte);
// The days that he is there, when this payslip pays them all.
std::optional<Periode> wholeStay(const BulletinCalcule& bulletin);

// Seasonal workers, and those who are hired by the day or for their holidays.
bool estOccasionnel(const BulletinCalcule& bulletin);

bool aUnApprentissage(const BulletinCalcule& bulletin);
// What somebody young has on a day of the minimum wage.
double partDuSmic(const BulletinCalcule& bulletin, DayNumber jour);
bool estMandataire(const BulletinCalcule& bulletin);

// The hours of rest that he has earned and not taken; when he leaves, with those that don't make a
// day yet.
double reposDu(const BulletinCalcule& bulletin);

// Absences, and what they do to the pay: absence_remarks.cpp
void remarkAbsenceNotWithheld(const BulletinCalcule& bulletin);
void remarkHoursTakenBack(const BulletinCalcule& bulletin);
void remarkSalaryKeptElsewhere(const BulletinCalcule& bulletin);
void remarkSalaryNotKept(const BulletinCalcule& bulletin);
void remarkSalaryKeptTooLate(const BulletinCalcule& bulletin);
void remarkAllowancesOfAHalfTime(const BulletinCalcule& bulletin);
void remarkSalaryKeptForDaysWorked(const BulletinCalcule& bulletin);
void remarkLeaveOfAbsence(const BulletinCalcule& bulletin);
void remarkLeaveOfASwappedPost(const BulletinCalcule& bulletin);
void remarkLeaveOfLastYear(const BulletinCalcule& bulletin);
void remarkUnpaidStandstill(const BulletinCalcule& bulletin);
void remarkBenefitsOfTheStoppages(const BulletinCalcule& bulletin);
void remarkSplitLeave(const BulletinCalcule& bulletin);

// What is paid by the month, of one that he was there for in part: partial_month_remarks.cpp
void remarkBenefitOfTheArrival(const BulletinCalcule& bulletin);
void remarkWholeBonuses(const BulletinCalcule& bulletin);

// Lines that his payslip lacks, or that are switched off: missing_line_remarks.cpp
void remarkVariablesWithoutLine(const BulletinCalcule& bulletin);
void remarkExtraHoursWithoutLine(const BulletinCalcule& bulletin);
void remarkLeaveNotWithheld(const BulletinCalcule& bulletin);
void remarkUnusedPass(const BulletinCalcule& bulletin);
void remarkStillSwitchedOff(const BulletinCalcule& bulletin);

// Departures: departure_remarks.cpp
void remarkLeaveAfterDeparture(const BulletinCalcule& bulletin);
void remarkLeaveAfterHisReturn(const BulletinCalcule& bulletin);
void remarkLeaveGivenBackInPart(const BulletinCalcule& bulletin);
void remarkEndedContract(const BulletinCalcule& bulletin);
void remarkMissingIndemnity(const BulletinCalcule& bulletin);
void remarkDeparture(const BulletinCalcule& bulletin);
void remarkDepartureSums(const BulletinCalcule& bulletin);
void remarkSettledLeaveTakenBack(const BulletinCalcule& bulletin);
void remarkNotice(const BulletinCalcule& bulletin);

// Advances, loans and garnishments: deduction_remarks.cpp
void remarkOwedNet(const BulletinCalcule& bulletin);
// Whether his last payslip leaves him owing: no other takes that back, and the remark above says
// it.
bool partEnDevant(const BulletinCalcule& bulletin);
void remarkInstalment(const BulletinCalcule& bulletin);
void remarkSeizure(const BulletinCalcule& bulletin);
void remarkExemptSums(const BulletinCalcule& bulletin);
void remarkLoans(const BulletinCalcule& bulletin);
void remarkStoppedLoans(const BulletinCalcule& bulletin);
void remarkLostAdvance(const BulletinCalcule& bulletin);
void remarkPendingAdvance(const BulletinCalcule& bulletin);

// Hours, planned and worked: hours_remarks.cpp
void remarkForgottenOvertime(const BulletinCalcule& bulletin);
void remarkUnearnedRest(const BulletinCalcule& bulletin);
void remarkUnrecordedEvents(const BulletinCalcule& bulletin);

// Beyond his contract, whether full or part time: extra_hours_remarks.cpp
void remarkKindOfExtraHours(const BulletinCalcule& bulletin);
void remarkBonusOfPaidOvertime(const BulletinCalcule& bulletin);
void remarkExtraHoursOfAnAmendment(const BulletinCalcule& bulletin);
void remarkEndedAmendment(const BulletinCalcule& bulletin);
// Answers whether the typed hours of the period are all those of his clock, which also pays some of
// them with their premium.
bool remarkOvertimeOfTheClock(const BulletinCalcule& bulletin, double tapees);
// Or of whoever is paid by his clock, when these are others.
void remarkHoursBesideTheClock(const BulletinCalcule& bulletin, double tapees);
// Of whoever isn't, when some of them are missing.
void remarkFewerHoursThanTheClock(const BulletinCalcule& bulletin, double tapees);
// What this payslip, and others of its month, pay on that line of arrears.
double payeEnRappel(const BulletinCalcule& bulletin, const F_RUB& rappel);

// Weeks that go together, of which he works only some: cut_period_remarks.cpp
// Without an agreement, each of his weeks is then paid by itself: 35 hours at least, and those
// beyond are overtime (article D3121-28). What this payslip lacks of it.
struct RappelDePeriodes {
    double montant = 0;
    double siAccord = 0; // of it, if an agreement counts them otherwise: what he worked beyond his
                         // planning, and no run pays
    QStringList dates = {};
    int semaines = 0; // that go together
};
RappelDePeriodes rappelDesPeriodesCoupees(const BulletinCalcule& bulletin);
void remarkPartOfAPeriod(const BulletinCalcule& bulletin);

// Beside his planning, or public holidays: planning_remarks.cpp
void remarkUnplannedStay(const BulletinCalcule& bulletin);
void remarkUnplannedArrival(const BulletinCalcule& bulletin);
void remarkFirstOfMay(const BulletinCalcule& bulletin);
void remarkUnpaidHolidays(const BulletinCalcule& bulletin);
void remarkMovedHolidays(const BulletinCalcule& bulletin);
void remarkPlannedDaysInOvertime(const BulletinCalcule& bulletin);
void remarkWeeksWithoutHours(const BulletinCalcule& bulletin);
void remarkPlanningBesideContract(const BulletinCalcule& bulletin);
void remarkPlannedOvertime(const BulletinCalcule& bulletin);
void remarkWinterTime(const BulletinCalcule& bulletin);
void remarkOvertimeOfAMinor(const BulletinCalcule& bulletin);

// Another kind of contract than that of his closed payslips: contract_remarks.cpp
// Whether his last month was closed with that item, for days since then.
bool wasClosedWith(const BulletinCalcule& bulletin, const F_RUB& rubrique, DayNumber since = 0);
void remarkFormerOfficer(const BulletinCalcule& bulletin, const F_RUB& chomage);
void remarkFormerEmployee(const BulletinCalcule& bulletin, const F_RUB& chomage);
void remarkMissedExemption(const BulletinCalcule& bulletin, const F_RUB& exoneration);
void remarkLateSalary(const BulletinCalcule& bulletin);
// Whether the line of arrears, which has `paye`, pays that amount besides those of a late raise.
bool estPayeEnRappel(const BulletinCalcule& bulletin, double paye, double montant);

// What an hour is worth: wage_remarks.cpp
void remarkApprenticeship(const BulletinCalcule& bulletin);
void remarkOfficer(const BulletinCalcule& bulletin);
void remarkUntypedHours(const BulletinCalcule& bulletin);
void remarkNoSalary(const BulletinCalcule& bulletin);
void remarkDailyWage(const BulletinCalcule& bulletin);
void remarkMinimumWage(const BulletinCalcule& bulletin);
void remarkHugeSalary(const BulletinCalcule& bulletin);
void remarkHugePriceOfLeave(const BulletinCalcule& bulletin);

} // namespace ravo
