// The memo codes by which the program finds an item, whatever its number: those of the standard
// plan.
#pragma once

#include <QStringView>

namespace ravo {

// Of the item that withholds the income tax, and of the one that pays the salary
constexpr QStringView memoImpot = u"IMPOT", memoSalaire = u"BASE";
// Of absences and of leave
constexpr QStringView memoAbsence = u"ABS", memoConges = u"CONGE";
// Of bonuses, of advances, of loans, of health cover, and of the journeys to work
constexpr QStringView memoPrime = u"PRIME", memoAcompte = u"ACOMP", memoPret = u"PRET";
constexpr QStringView memoSante = u"SANTE", memoTransport = u"TRANS";
// Of the amounts that a payslip shows apart
constexpr QStringView memoNetSocial = u"NETSO", memoHeuresExonerees = u"HSEXO";

} // namespace ravo
