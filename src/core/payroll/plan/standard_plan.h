// Loads a payroll plan from its text form (data/plan/README.md) into the open company or plan.
#pragma once

#include <QString>

namespace ravo {

struct ResultatPlan {
    QString erreur; // starts with the file and the line

    explicit operator bool() const { return erreur.isEmpty(); }
};

// The folder of the standard plan.
QString dossierDuPlanStandard();

// Constants, cumuls and their groups, items, funds, natures of events, everyday codes, and what the
// plan adds to the payroll parameters. One transaction: a mistake, or an entry that the base
// already has, loads nothing.
[[nodiscard]] ResultatPlan ChargePlanStandard(const QString& dossier = dossierDuPlanStandard());

// The payslip models that go with the plan. A company created on screen has none.
[[nodiscard]] ResultatPlan ChargeModelesStandard(const QString& dossier = dossierDuPlanStandard());

constexpr int ModeleNonCadre = 1;
constexpr int ModeleCadre = 2;
constexpr int ModeleApprenti = 3;
constexpr int ModeleDirigeant = 4;

} // namespace ravo
