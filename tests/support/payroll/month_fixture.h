// A company on the standard plan that goes from month to month.
#pragma once

#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "support/payroll/payroll_fixture.h"

namespace ravo::test {

class MonthCompany : public PayrollCompany {
public:
    using PayrollCompany::PayrollCompany;

    // Calculates everybody, and leaves these employees, or all, ready to close.
    void calculateAndPrint(const QStringList& printed = {});
    // Calculates, closes, and opens the next month.
    void runMonths(int count);

    // Types the arrears that the remarks name, and answers whose they are.
    std::map<QString, double> payNamedArrears();

    // These leave files() on the employee.
    int stateOf(const QString& matricule);
    TValeursPeriodes totalsOf(const QString& matricule, int cumul);
    void giveAdvance(const QString& matricule, int slot, double amount, int etat = 1);

    // The lines and cumuls of all closed payslips, in words.
    QStringList closedPayslips();

    // The bytes of all that closing, opening and raises write, without record numbers.
    QByteArray snapshot();
};

class MonthTest : public ::testing::Test, public MonthCompany {
protected:
    RecordedInteraction user;
};

} // namespace ravo::test
