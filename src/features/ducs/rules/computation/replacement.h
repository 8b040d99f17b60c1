// Second step of a computation, once it is known what is due: the declarations as they will stand,
// with what they pay, those of the year that follow from them, and what they leave of the earlier
// ones. All is a register and a report: to ask what would be declared, make one and drop it.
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
