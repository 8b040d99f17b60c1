// The items that a departure brings: which they are, and whether his reason and his contract give
// right to one. What they pay belongs on the last payslip of the contract, or on a later one.
#pragma once

namespace ravo {

struct F_RENSSAL;
struct F_RUB;

// His notice that is not worked, or what ends the contract.
bool indemniseUnDepart(const F_RUB& rubrique);
bool paieLePreavis(const F_RUB& rubrique);
bool paieLesCongesNonPris(const F_RUB& rubrique);
// One or the other.
bool estPayeeAuDepart(const F_RUB& rubrique);

// The item of the indemnity that the law gives for his reason and his seniority, which is typed. 0
// when there is none.
int indemniteLegale(const F_RENSSAL& fiche);

// Dismissed, unfit after a work accident or an occupational illness: the law gives twice the
// indemnity, and what a notice would have paid, which earns no leave (article L1226-14).
bool estInapteParAccident(const F_RENSSAL& fiche);

// A reason of the company's own, or none yet, gives right to anything.
bool peutEtreDue(int rubrique, const F_RENSSAL& fiche);

} // namespace ravo
