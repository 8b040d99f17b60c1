// What an employee's dates mean for the payroll: his state, his pay period, his seniority.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct F_HAFF;
struct F_RENSSAL;
struct F_SAL;
class TBaseF;

// The state that his hiring and departure dates give him in that month: out of the payroll, gone,
// or to be calculated.
Byte etatDePaieAttendu(const F_RENSSAL& fiche, const Periode& mois);

// Whether he has a payslip of the open month that is still to be calculated. An individual closing
// makes room for another one, unless it has paid him until his departure.
bool attendSonBulletin(const F_SAL& salarie, const F_RENSSAL& fiche);

// An edit that takes him out of the pay run leaves there a payslip that was printed, or a payment
// that it is to account for: nothing would close it.
bool losesPrintedPayslip(const F_RENSSAL& avant, const F_RENSSAL& fiche);
// After an edit: his payslip is ready to close, and need not be calculated again.
bool peutResterEdite(const F_RENSSAL& avant, const F_RENSSAL& fiche);
// After an edit: his dates decide his state and his pay period.
void suitSesDates(const F_RENSSAL& avant, F_RENSSAL& fiche, bool recalcule);

// His period becomes the days of `mois` on which he is in the company, or one day if there is none.
void setPeriodeDuMois(F_RENSSAL& fiche, Periode mois);

// His open payslip becomes that of `mois`, to be calculated if he is then in the company.
void ouvreLeMois(F_RENSSAL& fiche, const Periode& mois);

// Notes on a payslip the days that it pays, and when it is paid.
void datePaieDuBulletin(F_HAFF& bulletin, const F_RENSSAL& fiche);

// An individual closing moves his period to the days that follow, which may be those of the next
// month or come after his departure. Another payslip before the next month opens is still one of
// the pay month, which his period becomes again.
void bringToPayMonth(F_RENSSAL& fiche);

// For a first day that the user types: one before the pay month needs his agreement, unless the
// payslip is one of an earlier month.
bool acceptDebutDePaie(DayNumber debut, DayNumber fin);

// --- The last day of a payslip's period, which is also that of its closing

// A month of the payroll year before may still be paid: see MoisDuBulletin.
enum class FinDePaie { DansLeMois, AvantLeMois, ApresLeMois, AnneePrecedente, HorsAnnee };

// "No date" is in the month.
FinDePaie situeFinDePaie(DayNumber fin);

// For a day that the user types: one outside the pay month needs his agreement, and one before the
// last payroll year or after this one is refused.
bool acceptFinDePaie(DayNumber fin);
// For the date of a closing, which has no reason to come after the month, or before the year.
bool acceptDateDeCloture(DayNumber date);

// Payslips may be paid early in the month after them.
bool acceptDateDePaie(DayNumber date);

// What a calculation has to say of a period that was not typed under this rule; or nothing.
QString remarqueFinDePaie(DayNumber fin);

// From the month of that date to the month to be paid; 0 for no date or a later one.
int ancienneteEnMois(DayNumber date);

// Makes the calculated payslip of the set's employee ready to close. It is for the printing of
// payslips to call, in the transaction that stores the duplicate.
[[nodiscard]] bool markBulletinEdite(TBaseF& set);

} // namespace ravo
