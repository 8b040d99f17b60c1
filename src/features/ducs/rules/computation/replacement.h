// What a run leaves on file, once it is known what is due: its declarations with what they pay,
// those of the year that follow from them, and the earlier ones that stay. The answer is a register
// and a report: whoever only asks what would be declared drops them.
#pragma once

#include "features/ducs/rules/computation/due.h"

namespace ravo {

// Somebody has changed or sent them since they were computed, and they stay.
struct GardeesDUCS {
    std::map<CleDUCS, F_DUCS1> declarations;
    bool vues = false; // he knows what the payslips give in their place: it isn't offered again

    bool contient(const F_DUCS1& entete) const { return declarations.contains(cleDUCS(entete)); }
};

// Those that the run would replace.
std::map<CleDUCS, F_DUCS1> declarationsTouchees(const DeclarationsDues& dues,
                                                const RegistreDUCS& registre);

struct ResultatDUCS {
    RegistreDUCS registre;
    BilanDUCS bilan;
};
ResultatDUCS remplaceDeclarations(const DeclarationsDues& dues, const RegistreDUCS& registre,
                                  const GardeesDUCS& gardees, const BilanDUCS& bilan);

} // namespace ravo
