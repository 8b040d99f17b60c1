// A social fund's defaults, and reading one by its number.
#pragma once

#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/TMasqueCode.h"

#include <optional>

namespace ravo {

struct F_ETA;
struct TDescripteurBase;

// KE_NatureOrganisme, where a rule asks for it.
namespace NatureCaisse {
enum : int { Urssaf = 0, Chomage, Retraite, Prevoyance, Mutuelle };
} // namespace NatureCaisse

// Gives a blank record the defaults of a new fund.
void initialiseCaisse(F_KES& caisse);

// Moves none of the caller's files. Null is the open company.
std::optional<F_KES> readCaisse(int code, const TDescripteurBase* bases = nullptr);

// An establishment keeps a copy of its main fund's name, address and affiliation number.
void setCaissePrincipale(F_ETA& etablissement, const F_KES& caisse);

// The form of its DUCS and break codes.
TMasqueCode masqueDesCodesDucs(const F_KES& caisse);

// The recipient of the pension contributions, in the annual declaration, of a fund that names none:
// the only complementary scheme of the company's table. Empty when it has several, or none.
QString seuleRetraiteComplementaire();

// The short name; empty for an unknown fund.
QString nomDeLaCaisse(int code, const TDescripteurBase* bases = nullptr);

} // namespace ravo
