// What closed payslips kept of his salary during stoppages, and what of it goes back when he turns
// out to have worked on some of their days, or to have been away for another reason.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/runtime/stored_types.h"

#include <span>
#include <vector>

namespace ravo {

class DonneesDePaie;
class FileOwner;
struct BulletinPaye;
struct ContexteEvaluation;
struct F_ArretDeTravail;

enum class Maintenu { Non, EnPartie, EnEntier };

// What these payslips kept of what stoppages took from them.
Maintenu salaireMaintenu(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletins);

// The last day that the law had that closed payslip keep his salary for, if it kept no more than
// that; 0 otherwise.
DayNumber dernierJourMaintenu(FileOwner& salarie, const BulletinPaye& paye);

struct SalaireDejaMaintenu {
    Maintenu combien = Maintenu::Non;
    DayNumber autreArret = 0;  // which it was for, unless it goes on
    bool premierArret = false; // closed payslips had none to keep it for
};

// What was kept last month of a stoppage that the open payslip goes on with, or else of the last
// one before that anything was kept of, whatever its cause.
SalaireDejaMaintenu salaireDejaMaintenu(ContexteEvaluation& contexte);

struct MaintienRendu {
    double salaire = 0;
    double majorations = 0;        // in it
    double indemnites = 0;         // gross, of the line that goes with a part of the salary
    double indemnitesEntieres = 0; // and of that with a whole one
    double avancees = 0;           // of both lines, whatever is typed of them since
    double imposables = 0;         // of these, what the nature that they had then has taxed
    // It was kept whole for days that the open payslip withholds again, and stays so.
    bool enEntier = false;
};

// What was kept for the days that the open payslip gives back.
MaintienRendu maintienRendu(ContexteEvaluation& contexte);

// The same for days that nothing gives back by their events, and that were none of his contract.
MaintienRendu maintienHorsContrat(ContexteEvaluation& contexte, const std::vector<Periode>& jours);

// What closed payslips kept for these days beyond their allowances, unless it goes back with them.
double complementDejaGarde(ContexteEvaluation& contexte, const Periode& jours);

// The estimated allowances of the open payslip, less what closed ones had for the days that it
// gives back.
double indemnitesDesArrets(ContexteEvaluation& contexte, int rubrique);

// Whether the open payslip withholds days again that it gives back: their stoppage was another than
// closed payslips said.
bool aUnArretReclasse(ContexteEvaluation& contexte);

// The first certificate of a stoppage may come once closed payslips have taken its prolongation,
// whose waiting days were then over earlier: it counts again.
[[nodiscard]] bool recompteLaSuite(ContexteEvaluation& contexte, const F_ArretDeTravail& arret);

} // namespace ravo
