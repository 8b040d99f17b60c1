// Tells the other users of the company that an employee changed, so that their lists follow.
#pragma once

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_MAILRES.h"

namespace ravo {

// Values of MR_Traitement. MR_Infos is the matricule, or the number of a deleted employee.
namespace AvisSalarie {
constexpr Byte Cree = 'q';
constexpr Byte Modifie = 'r';
constexpr Byte Supprime = 's';
} // namespace AvisSalarie

// One notice for each other user who has the company open; none for a user who is alone.
[[nodiscard]] bool SignaleModificationSalarieReseau(const File<F_MAILRES>& courrier,
                                                    const F_SAL& salarie,
                                                    ChangementSalarie changement);

// Deletes the current user's notices, and answers whether he had any.
bool takeAvisSalaries(const File<F_MAILRES>& courrier);

} // namespace ravo
