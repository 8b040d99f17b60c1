#include "core/report-objects/counted_payslips.h"

#include "core/datamodel/company/company.h"
#include "core/runtime/dates.h"

namespace ravo {

DemandeCumul askRapport(const Periode& periode)
{
    const DayNumber monthEnd = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    return {.periode = periode,
            .sansBulletinEnCours =
                isBefore(periode.fin, monthEnd) || isBefore(monthEnd, periode.debut)};
}

} // namespace ravo
