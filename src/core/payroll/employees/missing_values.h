// What a hire still lacks, told when he is saved rather than on the day that it is needed.
#pragma once

#include <QStringList>

namespace ravo {

struct F_RENSSAL;

// What he needs to be paid and declared, each with its page.
QStringList manqueALaFiche(const F_RENSSAL& fiche);

} // namespace ravo
