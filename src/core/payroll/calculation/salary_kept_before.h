// What closed payslips kept of his salary during stoppages, and what of it goes back when he turns
// out to have worked on some of their days.
#pragma once

#include <span>

namespace ravo {

class DonneesDePaie;
struct BulletinPaye;
struct ContexteEvaluation;

enum class Maintenu { Non, EnPartie, EnEntier };

// What these payslips kept of what stoppages took from them.
Maintenu salaireMaintenu(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletins);

struct MaintienRendu {
    double salaire = 0;
    // Gross, of the line that goes with a part of the salary. Those of a whole salary are estimated
    // by the days alone.
    double indemnites = 0;
};

// What was kept for the days that the open payslip gives back.
MaintienRendu maintienRendu(ContexteEvaluation& contexte);

} // namespace ravo
