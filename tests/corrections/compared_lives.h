// What the tests share that compare two employees whose lives are told in two ways.
#pragma once

#include "corrected_company.h"

#include "core/datamodel/records/F_PRET.h"
#include "core/payroll/events/day_table.h"
#include "core/runtime/time_units.h"
#include "support/payroll/told_lives.h"

#include <map>
#include <set>

namespace ravo::test {

DayNumber day(int jour, int mois, int annee = 2026);

// For the hours that his planning gives those days.
Geste awayAsPlanned(const char* nature, Periode jours);
// By its own record, which alone can give back what a payslip has taken.
Geste stopped(Periode jours);
Geste leaveGivenBack(Periode jours, double nombre);

// As a planning, which the company has under this code.
void createPlanning(int number, const std::set<int>& daysOff, JoursChomes holidays = Chomes);
Geste followsAnotherPlanning(const char* code);
// That of a team that has Sundays off, and a premium for public holidays.
constexpr const char* onHolidaysToo = "0012";
void teamsWorkOnHolidays();

std::vector<F_PRET> loansOf(const QString& matricule);

// What he has had of everything, and what he still has a right to.
using Figures = std::map<QString, double>;
Figures figuresOf(const QString& matricule);
QStringList differences(const Figures& one, const Figures& other);

} // namespace ravo::test
