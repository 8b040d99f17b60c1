// Codes of an employee that were deleted, in another window or elsewhere, after he was given them.
#pragma once

namespace ravo {

class TMDIChildDeBase;
struct F_RENSSAL;

// Among those that have changed since `before`. False once the user is told of one.
bool codesExist(const F_RENSSAL& fiche, const F_RENSSAL& before, TMDIChildDeBase& ecran);

} // namespace ravo
