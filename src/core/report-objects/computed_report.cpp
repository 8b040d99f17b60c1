#include "core/report-objects/computed_report.h"

namespace ravo {

void TObjetEditionCalculee::CreeEnvironnement()
{
    TObjetEditionGA::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
    enRangs = true;
}

bool TObjetEditionCalculee::parcourt(const std::function<void(const LigneSelection&)>& traite)
{
    bool stopped = false;
    const auto work = [&] {
        for (const LigneSelection& ligne : lignes) {
            traite(ligne);
            stopped = fenetre.avance && !fenetre.avance(ligne.salarie, int(lignes.size()));
            if (stopped)
                return;
        }
    };
    if (fenetre.sousProgression)
        fenetre.sousProgression(work, ecranPreparation);
    else
        work();
    return !stopped;
}

} // namespace ravo
