// An establishment's copy of a social fund's data. The keys and the establishment's own fields are
// no part of it.
#pragma once

namespace ravo {

struct F_ETC;
struct F_KES;

void CopieCaisseVersAdresseOrganisme(const F_KES& caisse, F_ETC& organisme);
bool AdresseOrganismeIdentiqueCaisse(const F_ETC& organisme, const F_KES& caisse);

} // namespace ravo
