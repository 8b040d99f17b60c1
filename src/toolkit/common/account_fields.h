// A screen that edits one bank account, and includes
//
//     company/compte.xml with Groupe="202" Pays="23" Bic="0" Format="22" Zone="20" Cle="21"
#pragma once

#include "core/payroll/employees/bank_details.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

void declareCompteBancaire(ContexteStandard& ecran, TIBANClass& compte);

} // namespace ravo
