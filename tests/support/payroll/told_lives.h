// A company whose user tells what happens to each employee, month by month.
#pragma once

#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {

struct Fait {
    int mois; // in which the user does it, before the payslips are calculated
    Geste geste;
    bool apresLeCalcul = false; // and so they are calculated again
};
constexpr bool apresLeCalcul = true;
using Recit = std::vector<Fait>;

struct Employe {
    QString matricule;
    const Recit& recit;
    QStringList remarques = {}; // of all his calculations
};

class ToldLives : public MonthCompany {
public:
    // Months count from the first one, which is January 2026 unless the company opens later.
    static constexpr int lastMonth = 14;

    using MonthCompany::MonthCompany;

    void play(std::vector<Employe>& employes, int months = lastMonth);

protected:
    // What the user does for all of them at once: after he has told the month, and once it is
    // closed.
    virtual void endTelling(int /*mois*/) {}
    virtual void endClosing(int /*mois*/) {}

private:
    void calculate(std::vector<Employe>& employes, const OptionsCalcul& options = {});

    RecordedInteraction user_;
};

} // namespace ravo::test
