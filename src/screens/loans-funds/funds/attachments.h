// The numbers under which the company is attached to a fund, and the five that an employee may
// name.
#pragma once

#include "datamodel/records/F_RATTACHEMENTCAISSE.h"

#include <array>
#include <optional>
#include <span>

namespace ravo {

// Modal. Fund 0 lists those of every fund.
void RattachementCaisse_L_GereRattachements(int caisse, bool modifiable = true);
std::optional<F_RATTACHEMENTCAISSE> RattachementCaisse_L_ChoisitRattachement(int caisse,
                                                                             const QString& depart);

// An empty slot has the identifier 0.
constexpr int nbCasesRattachement = 5;
using CasesRattachement = std::array<F_RATTACHEMENTCAISSE, nbCasesRattachement>;

// For a binder: 1 to 5 are the slots' funds, 11 to 15 their numbers, 21 to 25 their labels.
ValueRef RattachementCaisse_ResoutChamp(CasesRattachement& cases, int numero);

// Lets the user fill or empty slot 1 to 5; true when it changed.
bool RattachementCaisse_ChoisitPourCase(int numero, CasesRattachement& cases);

// An attachment that was deleted leaves its slot empty.
void ChargeRattachementsCaisses(CasesRattachement& cases,
                                std::span<const Int32, nbCasesRattachement> identifiants);
// True when an identifier changed.
bool RattachementCaisse_RendIdentifiants(const CasesRattachement& cases,
                                         std::span<Int32, nbCasesRattachement> identifiants);

void declareFundAttachmentSamples();

} // namespace ravo
