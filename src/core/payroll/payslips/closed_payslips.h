// An employee's closed payslips as the history screens show them, and their correction.
#pragma once

#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/periods/period_totals.h"

#include <array>

namespace ravo {

// In the order of their dates.
std::vector<F_HAFF> bulletinsClotures(DonneesDePaie& donnees, int salarie);

struct LigneCloturee {
    enum Genre { BrutOuNet, Cotisation, Cumul };

    Genre genre = Cumul;
    RecordNumber record = 0;
    int code = 0;
    QString libelle = {};
    bool retenue = false;
    // From Element::Nombre to Element::MontantPatronal; a cumul's value is its MontantSalarial.
    std::array<double, 6> valeurs{};
};

// In the order of their calculation.
std::vector<LigneCloturee> lignesDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin);
std::vector<LigneCloturee> cumulsDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin);
double cumulDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin, int cumul);

// Stores the line's values and brings the totals of the employee in step with them, all or
// nothing. Answers why not.
std::optional<QString> corrigeHistorique(SalarieEnPaie& salarie, const LigneCloturee& ligne);

} // namespace ravo
