#include "core/payroll/events/suspended_days.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

namespace {

// By his last payslip, as those closed days are that the first week of a month has.
bool sontPayes(const F_RENSSAL& fiche, Periode jours)
{
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    return cloture != 0 && jours.debut >= DonneDebutDeMois(cloture) && jours.fin <= cloture;
}

} // namespace

const std::vector<Periode>& JoursSuspendus::tous() const
{
    if (!jours_)
        jours_ = joursSuspendus(fiche_);
    return *jours_;
}

bool JoursSuspendus::operator()(DayNumber jour) const
{
    return premier({jour, jour}) != 0;
}

DayNumber JoursSuspendus::premier(Periode jours) const
{
    jours.fin =
        std::min(jours.fin, addDays(SocieteCourante->DonnePAI().DonneMoisDePaie().debut, -1));
    if (jours.fin < jours.debut || sontPayes(fiche_, jours))
        return 0;
    DayNumber premier = 0;
    for (const Periode& suspendus : tous()) {
        const DayNumber debut = std::max(suspendus.debut, jours.debut);
        if (debut <= std::min(suspendus.fin, jours.fin) && (premier == 0 || debut < premier))
            premier = debut;
    }
    return premier;
}

} // namespace ravo
