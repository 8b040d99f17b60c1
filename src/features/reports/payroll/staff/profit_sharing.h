// The employees who have a share of the profits.
#pragma once

#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int Participation = 21, ReductionDesCotisations = 25;
}

class TObjetParticipation : public TObjetEditionPaiements {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    double ValeurCumul(const CelluleEdition& cellule) override;

private:
    TBaseF apart_;
};

// The reductions of contributions by establishment. Nobody is selected for it, and it has no form.
class TObjetReductionCBS : public TObjetEditionPaiements {
public:
    bool ValideEvenement(const F_SAL&, bool) override { return false; }
};

} // namespace ravo
