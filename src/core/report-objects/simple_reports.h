// Three small bases that most reports start from.
#pragma once

#include "core/report-objects/employee_report.h"

namespace ravo {

// Block 28 for each employee, then his records: by default a single one.
class TObjetEditionRien : public TObjetEditionGA {
protected:
    void CreeEnvironnement() override;
    void BlocsEtatDebut(Blocs& blocs) override { blocs.set(BlocEdition::DebutSalarie); }
};

// One line for each employee, block 2. With `avecTotaux`, block 12 follows each group that asks for
// its totals, and block 13 ends the report.
class TObjetEditionPaiements : public TObjetEditionGA {
protected:
    bool FicheSuivante(bool premiere) override;
    void BlocsFicheVariante(Blocs& blocs) override;
};

// For those who were paid during the period.
class TObjetEditionConstanteOuRubrique : public TObjetEditionGA {
public:
    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void MemoriseChoix() override { historique |= modePeriode >= ModePeriode::Dates; }
};

} // namespace ravo
