// Hires a monthly-paid employee on the standard plan with no screen: for payroll-run and fixtures.
#pragma once

#include "payroll/plan/standard_plan.h"

namespace ravo {

class TBaseF;

struct Embauche {
    QString matricule;
    QString nom;
    int modele = ModeleNonCadre;
    double salaire = 0;
};

// Full time, in the main establishment, from the first day of the current pay month. The set is
// left on the new employee.
[[nodiscard]] bool embaucheSalarie(TBaseF& set, const Embauche& embauche);

} // namespace ravo
