// Lives as a company of the program pays them: its user tells what happens to each employee through
// the rules that the screens use, and closes month after month.
#pragma once

#include "law/law.h"
#include "support/payroll/told_lives.h"

#include <QStringList>

#include <functional>

namespace ravo::law {

// After income tax.
struct Net {
    Month month = 0;
    double paid = 0;      // below 0, he owes it
    double takenBack = 0; // of what earlier payslips left him to owe
    double inKind = 0;
};

struct PaidLife {
    std::vector<Due> payslips; // in the words of the law, from January 2026 on
    std::vector<Net> nets;     // of each payslip: a month may have several
    QStringList remarks;       // of the calculations
    QStringList reported = {}; // of the imports, when workbooks tell him
};

// How the company learns each month's absences and values.
enum class Told {
    ByHand,
    ByWorkbook,
    Twice,
    InPartsThatOverlap,
    WrongAtFirst,
    AgainAfterTheClosing,
    CorrectedAfterTheClosing, // it had ended a day too early
    MonthByMonth, // an absence that goes on is told each month, from its first day to the last
                  // known
};

// All of them side by side.
// `atTheEnd` finds their company open, after its last month; the employees are numbered from 1 on.
// `more` adds to what the user does for one of them.
std::vector<PaidLife> pay(const std::vector<Life>& lives,
                          const std::function<void()>& atTheEnd = {}, Told told = Told::ByHand,
                          const std::function<void(const Life&, test::Recit&)>& more = {});

} // namespace ravo::law
