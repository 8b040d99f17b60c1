// The training that employees have asked for, with what became of each wish.
#pragma once

#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"
#include "core/payroll/constants/code_range.h"
#include "core/report-objects/computed_report.h"

namespace ravo {

class TObjetSouhaits : public TObjetEditionCalculee {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;
    bool EvenementCommande(int commande) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool composeRangs() override;

private:
    // The codes that a wish, or its latest status, may have.
    enum Intervalle { Stages, Themes, Domaines, Actions, Classes, Motifs, Cadres, Financements };

    struct Ligne {
        F_SOUHAIT souhait;
        F_SOUHAITHISTOSTATUTS statut;
        QString identite, stage, domaine, theme, intituleStatut, motif, cadre, financement;
        QString objectif, typeAction, classification, report;
        QString entretien, session;
        QString nature;
        double budget = 0;
        double deductible = 0;
        int nombre = 0;
    };

    void followPeriode();
    std::vector<F_SOUHAIT> souhaitsDe(const F_SAL& candidat) const;
    bool keep(const F_SOUHAIT& souhait) const;
    Ligne ligneDe(const F_SOUHAIT& souhait, const F_SAL& candidat) const;
    void add(const Ligne& ligne);

    std::array<IntervalleCodes, 8> codes_;
    int premierePriorite_ = 0;
    int dernierePriorite_ = 99;
    std::array<bool, 3> types_{true, true, true};
    bool avecParticipation_ = true;
    bool sansParticipation_ = true;
    Periode suivie_; // the one that the assignment days were taken from
    Day affectationDu_, affectationAu_, delaiDu_, delaiAu_;
    bool avecCouts_ = false;
    bool avecHistorique_ = false;
    Ligne ligne_;
};

} // namespace ravo
