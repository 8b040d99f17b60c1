// What an employee is due each month by the French law, from January 2026 on: a model that is short
// enough to be checked against the articles, and that knows nothing of the program or of its plan.
// Article numbers without a name are those of the Code du travail, CSS is the Code de la sécurité
// sociale.
#pragma once

#include "law/calendar.h"

namespace ravo::law {

constexpr double legalHours = 151.67; // a month (L3121-27)

struct Due {
    double salary = 0;  // without the hours of absence and of leave
    double leave = 0;   // paid leave that was taken
    double extras = 0;  // bonuses, premiums, benefits in kind
    double untaken = 0; // leave that a departure pays, or takes back
    double endOfContract = 0;

    double hours = 0;        // worked, and public holidays: those typed for who is paid by the hour
    double earned = 0;       // days of leave
    double earnedBefore = 0; // of these, for the leave years before: what is learnt late of them
    double taken = 0;
    double left = 0; // that a departure pays, or takes back

    double employed = 0;    // part of the month's days
    double ceiling = 0;     // part of the month's
    double more = 0;        // hours beyond the contract
    double paidHours = 0;   // with these, and with leave
    double overtime = 0;    // of these hours
    double overtimePay = 0; // of the salary
    double lateSalary = 0;  // what is learnt of the year before
    double lateCeiling = 0; // likewise, and no part of the month's
    double equivalent = 0;  // hours of a lorry driver that are paid more, and no overtime

    double employee = 0;  // contributions
    double employer = 0;  // likewise, before the general reduction
    double reduction = 0; // the general one

    double gross() const { return salary + leave + extras + untaken + endOfContract; }
    // Before tax, and with the benefits in kind.
    double net() const { return gross() - employee; }
};

// For so many hours to whoever is paid by the hour, those beyond 35 a week with their premium.
double paidFor(const Terms& terms, double hours);

// Of a month's pay after contributions and income tax: the most that what he owes may take.
double seizable(double money, double inKind, Month month);

// From January 2026 on.
std::vector<Due> due(const Life& life, Month last = 14);

} // namespace ravo::law
