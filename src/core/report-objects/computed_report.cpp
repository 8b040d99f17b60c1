#include "core/report-objects/computed_report.h"

#include "core/runtime/standard_messages.h"

namespace ravo {

void TObjetEditionCalculee::CreeEnvironnement()
{
    TObjetEditionGA::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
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

void TObjetEditionCalculee::ajouteRang(int bloc, std::function<void()> montre, bool surNouvellePage)
{
    rangs_.push_back({bloc, std::move(montre), surNouvellePage});
}

bool TObjetEditionCalculee::DebutImpression()
{
    rangs_.clear();
    if (!composeRangs())
        return false;
    if (rangs_.empty()) {
        tell(MessageStandard::RienAImprimer);
        return false;
    }
    lignes.clear(); // the employees are in the rows
    return true;
}

int TObjetEditionCalculee::LectureFicheImpression(DemandeFiche demande)
{
    if (demande == DemandeFiche::NouvellePage) {
        pageDuGroupe_ = rangs_[courant_].surNouvellePage ? 1 : pageDuGroupe_ + 1;
        return ReponseFiche::Prete;
    }
    if (demande == DemandeFiche::Premiere)
        pageDuGroupe_ = 1;
    courant_ = demande == DemandeFiche::Premiere ? 0 : courant_ + 1;
    if (courant_ >= rangs_.size()) {
        courant_ = rangs_.size() - 1; // its blocks may still be asked for
        return ReponseFiche::Fin;
    }
    const Rang& rang = rangs_[courant_];
    if (rang.montre)
        rang.montre();
    return rang.surNouvellePage && demande == DemandeFiche::Suivante ? ReponseFiche::SurNouvellePage
                                                                     : ReponseFiche::Prete;
}

void TObjetEditionCalculee::SupprimeFichiersTravail()
{
    TObjetEditionGA::SupprimeFichiersTravail();
    rangs_.clear();
}

} // namespace ravo
