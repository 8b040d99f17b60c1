// Changing the form of the codes of posts, skills or profiles: those that exist are filled to their
// new length, wherever they are named.
#pragma once

#include "core/datamodel/records/TMasqueCode.h"

namespace ravo {

enum class CodesCarriere { Postes, Competences, Profils };

// Whether the codes that exist fit that form.
bool formeAcceptable(CodesCarriere codes, const TMasqueCode& masque);
[[nodiscard]] bool recodeCarriere(CodesCarriere codes, const TMasqueCode& masque);

} // namespace ravo
