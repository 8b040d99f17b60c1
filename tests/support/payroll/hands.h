// What a user does for one employee, through the rules that the screens use.
#pragma once

#include "core/datamodel/records/THorairesJour.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/staff/employee_edit.h"

namespace ravo::test {

void lookAtEmployee(const QString& matricule, const std::function<void(SaisieSalarie&)>& look);
// `from` is the first day of what it changes, when that was typed with the change.
void editEmployee(const QString& matricule, const std::function<void(SaisieSalarie&)>& change,
                  DayNumber from = 0);
void enterPayslip(const QString& matricule, const std::function<void(BulletinEnSaisie&)>& change);
void onTime(const QString& matricule, const TravailDeTemps& work);
// By default for as much as its nature says.
void isAbsent(const QString& matricule, const char* nature, Periode jours,
              std::optional<double> nombre, bool demiJournee = false);
// On a time clock, in minutes after midnight; one that ends before it starts goes on the next day.
struct ClockedLine {
    DayNumber day;
    int start, end;
};
// All that a file has of him. The sheet of who is on call may have his call-outs alone.
bool bringsClock(ContexteEvaluation& contexte, const std::vector<ClockedLine>& lines,
                 bool isOnCall = false);
// Calculated in payslip entry, printed, and closed alone: on the last day of its period for 0, or
// earlier.
void closesAloneOn(const QString& matricule, DayNumber date);

F_RUB itemOf(int code);

// A weekly model and the planning that repeats it, of the same number; a day without work has no
// times.
void createWeekPlanning(int numero, const std::array<THorairesJour, 7>& depuisLundi,
                        bool surLesFeries, const QString& libelle = {});

// In Valeurs des constantes.
void constantIs(const char* code, double value);
// Contributions have their last rates in all months: of two tellings, one may pay in June what the
// other pays in July.
void forgetDatesOfRates();

// --- The same for a story that is told later

using Geste = std::function<void(const QString& matricule)>;

// Without a rate of income tax he has the default scale.
Geste hired(DayNumber date, std::optional<double> impot = 5, double salaire = 2500);
Geste edited(const std::function<void(SaisieSalarie&)>& change, DayNumber from = 0);
Geste hireDateIs(DayNumber date);
Geste clocked(const std::vector<ClockedLine>& lines, bool isOnCall = false);
// 0 takes it back.
Geste leavesOn(DayNumber date, const char* motif = "DEM");
Geste furtherPayslip(bool open);
Geste salaryIs(double salaire);
Geste hoursAre(double horaire, double salaire);
Geste fixedTermUntil(DayNumber fin);
Geste typed(int item, Element element, double value);
// Among the variables of the month.
Geste typed(int cumul, double value);
// Gives his payslip that period.
Geste periodIs(Periode periode);

// Each life is told of two people: in time, and late.
template <typename Lives, typename Tell>
void forEachPair(const Lives& lives, const Tell& tell)
{
    int numero = 10;
    for (const auto& life : lives) {
        tell(life, QString::number(numero), QString::number(numero + 1));
        numero += 2;
    }
}

} // namespace ravo::test
