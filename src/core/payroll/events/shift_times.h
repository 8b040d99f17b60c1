// When somebody works in a day, before its break and after it.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"

#include <vector>

namespace ravo {

struct Poste;

// In minutes after the midnight of that day: those of the next one go on beyond 1440.
struct Travail {
    int debut, pause, reprise, fin;
};

Travail travailDe(const THorairesJour& horaires);
// The break of a shift lasts as long as its hours say. It is the one that was clocked, else that of
// the model, or in the middle.
Travail travailDuPoste(const Poste& poste, const Travail& modele);
// Of hours that have times.
Travail travailDe(const F_GHRSAL& pointage, const Travail& modele);

int minutesCommunes(const F_GHRSAL& pointage, const Travail& travail);
// What is left of it before this work, after it and in its break.
std::vector<F_GHRSAL> horsDe(const F_GHRSAL& pointage, const Travail& travail);
// The rest of it, which must be some.
F_GHRSAL partieDans(const F_GHRSAL& pointage, const Travail& travail);

} // namespace ravo
