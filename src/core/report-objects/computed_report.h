// The base of the reports that work everything out before they print. Their lines are then rows,
// each with the mask's block that prints it.
#pragma once

#include "core/report-objects/generator_report.h"

namespace ravo {

class TObjetEditionCalculee : public TObjetEditionGA {
protected:
    // Fills the rows from the selected employees. False, once the user is told why, prints nothing.
    virtual bool composeRangs() = 0;

    // Each selected employee in turn, under the progress screen. False when the user stops it.
    bool parcourt(const std::function<void(const LigneSelection&)>& traite);
    // `montre` puts the row's values where the mask reads them.
    void ajouteRang(int bloc, std::function<void()> montre = {}, bool surNouvellePage = false);
    bool sansRang() const { return rangs_.empty(); }
    // The current page, from 1 at each row that starts one.
    int pageDuGroupe_ = 0;

    void CreeEnvironnement() override;
    bool DebutImpression() override;
    int LectureFicheImpression(DemandeFiche demande) override;
    Blocs ChoixBlocs() override { return {rangs_[courant_].bloc}; }
    void SupprimeFichiersTravail() override;

private:
    struct Rang {
        int bloc;
        std::function<void()> montre;
        bool surNouvellePage;
    };

    std::vector<Rang> rangs_;
    std::size_t courant_ = 0;
};

} // namespace ravo
