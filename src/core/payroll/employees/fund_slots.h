// The five fund attachments that an employee may name. His personnel record keeps their
// identifiers.
#pragma once

#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"

#include <array>
#include <span>
#include <vector>

namespace ravo {

struct F_RENSSAL;

// An empty slot has the identifier 0.
constexpr int nbCasesRattachement = 5;
using CasesRattachement = std::array<F_RATTACHEMENTCAISSE, nbCasesRattachement>;

// An attachment that was deleted leaves its slot empty.
void ChargeRattachementsCaisses(CasesRattachement& cases,
                                std::span<const Int32, nbCasesRattachement> identifiants);
// Those that he has.
std::vector<F_RATTACHEMENTCAISSE> rattachementsDuSalarie(const F_RENSSAL& fiche);
// True when an identifier changed.
bool RattachementCaisse_RendIdentifiants(const CasesRattachement& cases,
                                         std::span<Int32, nbCasesRattachement> identifiants);

// With its fund: two of them may give one number, and a title may be missing.
QString designationDuRattachement(const F_RATTACHEMENTCAISSE& rattachement);
// The numbers under which the company has him at its funds.
QString designationsDesRattachements(const F_RENSSAL& fiche);

} // namespace ravo
