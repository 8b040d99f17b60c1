#include "core/payroll/events/typed_weeks.h"

#include "core/datamodel/events/open_days.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/week_grid.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace ravo {

std::vector<DayNumber> semainesAAccorder(ContexteEvaluation& contexte, Periode jours)
{
    constexpr double negligible = 0.005;
    const ShortString<4>& travail = parametresTemps().NatureHTrav;
    const F_GHR* nature = contexte.donnees->nature(travail);
    jours.fin = DonneDimancheDeLaSemaine(jours.fin);
    std::vector<F_GHRSAL> heures =
        evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {DonneLundiDeLaSemaine(jours.debut), jours.fin});
    std::erase_if(heures, [&](const F_GHRSAL& e) { return e.NE_CodeNature != travail; });
    if (!nature || std::ranges::all_of(heures, estCommePrevu))
        return {};

    // His first week may have begun before the first month here.
    const DayNumber ouvert =
        contexte.fiche->FP_Salaire_.DateDeCloture == 0
            ? DonneLundiDeLaSemaine(jours.debut)
            : std::max(jours.debut, premierJourOuvert(nature, *contexte.fiche));
    std::optional<HeuresPrevues> prevues;
    std::vector<DayNumber> lundis;
    for (DayNumber lundi = DonneLundiDeLaSemaine(ouvert); lundi <= jours.fin;
         lundi = addDays(lundi, DaysInAWeek)) {
        const Periode semaine{lundi, DonneDimancheDeLaSemaine(lundi)};
        const auto has = [&](const auto& test) {
            return std::ranges::any_of(heures, [&](const F_GHRSAL& e) {
                return contient(semaine, e.EV_PeriodeDebut) && test(e);
            });
        };
        if (!has(std::not_fn(estCommePrevu)))
            continue;
        if (!prevues)
            prevues.emplace(contexte, Periode{ouvert, jours.fin});
        // Elsewhere a day of which nothing is kept went as planned.
        const bool isClocked = has([](const F_GHRSAL& e) {
            return e.EV_FlagsControl.test(EtatEvenement::Importe) && !estUneIntervention(e);
        });
        const auto isOutdated = [&](DayNumber jour) {
            const auto sienne = std::ranges::find_if(heures, [=](const F_GHRSAL& e) {
                return e.EV_PeriodeDebut == jour && !estUneIntervention(e);
            });
            const bool isKept = sienne != heures.end();
            const double gardees = isKept ? sienne->EV_Valeur.get() : 0;
            return (isKept ? estCommePrevu(*sienne) : isClocked) &&
                   std::abs(gardees - prevues->employe(jour)) > negligible;
        };
        const bool isOwnWork = has([&](const F_GHRSAL& e) {
            return estUneIntervention(e) && e.EV_PeriodeDebut >= ouvert &&
                   estSaJournee(*prevues, e);
        });
        if (isOwnWork ||
            std::ranges::any_of(joursDe(Periode{std::max(lundi, ouvert), semaine.fin}), isOutdated))
            lundis.push_back(lundi);
    }
    return lundis;
}

bool accordeLesSemaines(ContexteEvaluation& contexte, const std::vector<DayNumber>& lundis)
{
    return std::ranges::all_of(lundis, [&](DayNumber lundi) {
        const Periode jours{lundi, DonneDimancheDeLaSemaine(lundi)};
        const HeuresPrevues prevues(contexte, jours);
        if (!std::ranges::all_of(joursDe(jours), [&](DayNumber jour) {
                return rendsALaJournee(contexte, prevues, jour);
            }))
            return false;
        GrilleHebdomadaire semaine(GrilleHebdomadaire::Reelle);
        semaine.load(contexte, lundi);
        return semaine.save(contexte);
    });
}

} // namespace ravo
