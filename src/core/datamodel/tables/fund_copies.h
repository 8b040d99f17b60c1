// An establishment's copy of a social fund's data. The keys and the establishment's own fields are
// no part of it.
#pragma once

#include "core/datamodel/records/F_KES.h"

#include <QString>

#include <optional>

namespace ravo {

struct F_ETC;
struct TDescripteurBase;

void CopieCaisseVersAdresseOrganisme(const F_KES& caisse, F_ETC& organisme);
bool AdresseOrganismeIdentiqueCaisse(const F_ETC& organisme, const F_KES& caisse);
// Whether a change of the fund leaves the copies as they are: its name and the version of its
// declarations are its own.
bool memeCopieCaisse(const F_KES& avant, const F_KES& apres);

// The fund as a paper of that establishment names it: with the address and the affiliation number
// that the establishment has of its own there.
std::optional<F_KES> caisseDeLEtablissement(const QString& etablissement, int code);

// The number that an establishment's own record has for its URSSAF; empty for other funds.
QString numeroDeCotisant(const QString& etablissement, const F_KES& caisse);

// What a site owes to a fund that it has no copy of is declared nowhere. A new one gets a copy of
// each fund that the `modele` has; without a model, of all of them.
[[nodiscard]] bool attachToCaisses(const QString& etablissement, const QString& modele = {});
// Gives each site of a company a copy of a fund that is new there.
[[nodiscard]] bool attachSitesTo(const F_KES& caisse, const TDescripteurBase* bases);

} // namespace ravo
