// The reports that list reference data: the cumuls of the plan with what each employee has of them,
// and the tables of loans.
#pragma once

#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int Constantes = 2, TablesDesPrets = 26;
}

// A line for each constant that is a cumul, in the order of their codes.
class TObjetEditionConstantes : public TObjetEditionConstanteOuRubrique {
protected:
    void CreeEnvironnement() override;
    void PrepareSelection() override;
    bool FicheSuivante(bool premiere) override;
    double ValeurCumul(const CelluleEdition& cellule) override;
    bool sAdditionne(const CelluleEdition& cellule) const override;

private:
    bool isShown(std::size_t ligne);

    File<F_CST> constante_ = files().add<F_CST>();
    std::vector<F_CST> constantes_;
    std::size_t ligne_ = 0;
};

// The types of loan, or what loans are for. It has no employee.
class TObjetEditionPrets : public TObjetEditionGA {
protected:
    void CreeEnvironnement() override;
    bool FicheSuivante(bool premiere) override;

private:
    File<F_TABGRH> code_ = files().add<F_TABGRH>();
    Byte objets_ = 0;
};

} // namespace ravo
