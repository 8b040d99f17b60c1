// When somebody works in a day, before its break and after it.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"

#include <vector>

namespace ravo {

struct Poste;

// In minutes after the midnight of that day: those of the next one go on beyond 1440.
struct TravailDuJour {
    int debut, pause, reprise, fin;
};

TravailDuJour travailDe(const THorairesJour& horaires);
// The break of a shift lasts as long as its hours say. It is the one that was clocked, else that of
// the model, or in the middle.
TravailDuJour travailDuPoste(const Poste& poste, const TravailDuJour& modele);
// Those of work from one of these minutes to the other, without its break.
int minutesDeTravail(const TravailDuJour& travail, int debut, int fin);
// Where its two halves part: at the break, or in the middle of the work when there is none.
int midiDe(const TravailDuJour& travail);
// When that many minutes of work end that begin then, with the break among them.
int finDuTravail(const TravailDuJour& travail, int debut, int minutes);
// Of hours that have times.
TravailDuJour travailDe(const F_GHRSAL& pointage, const TravailDuJour& modele);

int minutesCommunes(const F_GHRSAL& pointage, const TravailDuJour& travail);
// What is left of it before this work, after it and in its break.
std::vector<F_GHRSAL> horsDe(const F_GHRSAL& pointage, const TravailDuJour& travail);

// The known hours are those before or after a break, and these, which are told again.
bool ditUnePartieDe(const F_GHRSAL& connue, const F_GHRSAL& pointage);

} // namespace ravo
