// Compares the month, quarter and year totals of an employee with the history of his closed
// payslips, and rebuilds them from it. An item or a cumul that has no history at all keeps its
// totals: they were typed or imported.
#pragma once

#include <QString>

#include <functional>
#include <vector>

namespace ravo {

class SalarieEnPaie;
struct F_RENSSAL;

struct EcartDeCumul {
    QString libelle; // the item or the cumul, its column and the period
    double enregistre;
    double historique;
};

// Both work in memory, on an employee who has been read.
std::vector<EcartDeCumul> VERIFCUM_ChercheEcarts(SalarieEnPaie& salarie);
// A calculated payslip that rested on wrong totals is to be calculated again. False when his
// payslip has no room for a line that the history needs.
[[nodiscard]] bool VERIFCUM_RegulariseSalarie(SalarieEnPaie& salarie);

// His record has changed since `avant`: the totals of the year gain or lose what was paid by the
// employer whose contract goes on here, as it now says. False when his payslip has no room.
[[nodiscard]] bool suitSonAncienEmployeur(SalarieEnPaie& salarie, const F_RENSSAL& avant);

// Gives the items and the cumuls whose closing mode `concerne` accepts the totals that their
// history comes to in the pay month; without a history, 0.
void recompteTotaux(SalarieEnPaie& salarie, const std::function<bool(int mode)>& concerne);

} // namespace ravo
