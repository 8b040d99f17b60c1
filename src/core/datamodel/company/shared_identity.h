// What the company's parameters say is typed once: its establishments start with it, the main one
// with all of it.
#pragma once

#include <QString>

namespace ravo {

struct F_ETA;
struct F_PSC;
struct F_RIB;

// Fills what the establishment leaves empty.
void completeEtablissement(F_ETA& etablissement, const F_PSC& societe);

// The activity code that screens and papers show: the former one of four characters only where no
// other is known.
QString codeAPE(const F_ETA& etablissement);
QString codeAPE(const F_PSC& societe);

// After the parameters are saved: the stored establishments are completed, and what they had from
// the parameters before follows the correction.
[[nodiscard]] bool carryToEtablissements(const F_PSC& avant, const F_PSC& societe);

// After a collective agreement is saved: the only one is that of every establishment without any.
[[nodiscard]] bool carryConvention();

// The main establishment's account also pays at those that have none of their own, and a correction
// reaches them.
[[nodiscard]] bool carryCompte(const F_RIB& avant, const F_RIB& compte);
// To a new establishment.
[[nodiscard]] bool giveComptes(const F_ETA& etablissement);

} // namespace ravo
