// Payslip entry: the window in which an employee's pay of the month is entered and calculated.
#pragma once

#include "core/database/record_file.h"

#include <functional>

namespace ravo {

struct F_SAL;

namespace EcranBulletin {
constexpr int Saisie = 226;
constexpr int Variables = 169; // for a company that enters pay variables first
} // namespace EcranBulletin

struct DemandeBulletin {
    RecordNumber salarie = 0;
    int ecran = EcranBulletin::Saisie; // any other number than Variables is this one
    bool consultation = false;
    // Whether "previous" and "next" may stop on an employee.
    std::function<bool(const F_SAL&)> accepte = {};
};

// Checks the user's right and the pay state, and says why it refuses.
void BSAL_G_SaisitBulletin(const DemandeBulletin& demande);

} // namespace ravo
