// What a save of the employee record carries from its checks to its end.
#pragma once

#include "datamodel/lines/line_table.h"
#include "payroll/employees/situation_change.h"
#include "screens/employees/record/employee_record.h"

namespace ravo {

struct FicheSalarie::Enregistrement {
    // As the user left them, to be put back if nothing is written.
    F_RENSSAL saisie;
    F_RENSSAL stockee;
    Class_BulletinRubrique::Copy bulletin;
    Class_BulletinRubrique::Copy cumuls;

    std::optional<SuiviSituation> situation = {};
};

} // namespace ravo
