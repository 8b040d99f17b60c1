// The posts that an employee has held, the latest first, or what he was paid in each.
#pragma once

#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_HST_POSTE.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int HistoriqueDesPostes = 40;
}

class TObjetHistoriqueDesPostes : public TObjetEditionRien {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void AvantColonneSalarie(Colonne& colonne) override;
    bool FicheSuivante(bool premiere) override;

private:
    enum class Mode : Byte { Postes, Remunerations };

    std::vector<F_HST_POSTE> postesDe(const F_RENSSAL& personne);
    void readPoste();
    void readEntretien();
    QString superieur();
    // The monthly salary of the first or the last payslip that he had in the post; 0 without one.
    double salaire(bool premier);

    Mode mode_ = Mode::Postes;
    bool detail_ = false;
    bool entretiens_ = true;
    // As records of the history; the one that he holds now has no end.
    std::vector<F_HST_POSTE> postes_;
    std::size_t rang_ = 0;
    F_HST_POSTE occupe_;
    File<F_POSTE> poste_ = files().add<F_POSTE>();
    File<F_ENTREVAL> entretien_ = files().add<F_ENTREVAL>();
    TBaseF apart_;
};

} // namespace ravo
