// Hires a monthly-paid employee on the standard plan with no screen: for payroll-run and fixtures.
#pragma once

#include "core/payroll/plan/standard_plan.h"
#include "core/runtime/stored_types.h"

#include <functional>
#include <optional>

namespace ravo {

class TBaseF;
struct F_RENSSAL;

struct Embauche {
    QString matricule;
    QString nom;
    int modele = ModeleNonCadre;
    double salaire = 0;
    double horaire = 0; // monthly; 0 for the company's
    DayNumber date = 0; // 0 for the first day of the current pay month
    // Adds to the personnel record before it is stored.
    std::function<void(F_RENSSAL&)> complete = {};
    // His income-tax rate; without one he has the default scale.
    std::optional<double> impot = {};
};

// In the main establishment unless `complete` says another. A set that has an owner is left on the
// new employee.
[[nodiscard]] bool embaucheSalarie(TBaseF& set, const Embauche& embauche);

} // namespace ravo
