#include "core/payroll/events/stored_weeks.h"

#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <map>

namespace ravo {

std::vector<F_GHRCAL> semainesSaisies(ContexteEvaluation& contexte, int type, int key,
                                      Periode jours)
{
    const auto calendriers = contexte.donnees->file<F_GHRCAL>();
    PrepareCleCalendrier(*calendriers, type, key, jours.debut, 0);
    std::vector<F_GHRCAL> semaines;
    for (const F_GHRCAL& semaine : recordsOf(calendriers, 1, &F_GHRCAL::CL_TypeCalendrier,
                                             &F_GHRCAL::SA_No_Salarie, &F_GHRCAL::CL_NoCritere)) {
        if (semaine.CL_PeriodeDebut > jours.fin)
            break;
        if (semaine.CL_SaisieUtilisateur != SemaineParDefaut)
            semaines.push_back(semaine);
    }
    return semaines;
}

const F_GHRCAL* semaineDu(const std::vector<F_GHRCAL>& semaines, DayNumber jour)
{
    const auto semaine = std::ranges::find_if(semaines, [=](const F_GHRCAL& s) {
        return contient({s.CL_PeriodeDebut, s.CL_PeriodeFin}, jour);
    });
    return semaine == semaines.end() ? nullptr : &*semaine;
}

std::optional<int> modeleDeLaRotation(std::span<const F_GHRCAL> semaines, DayNumber gardee,
                                      DayNumber jour)
{
    constexpr int longestRotation = 6; // in weeks
    const auto rangDe = [=](DayNumber day) {
        return daysBetween(DonneLundiDeLaSemaine(gardee), DonneLundiDeLaSemaine(day)) / DaysInAWeek;
    };
    const auto sienne = std::ranges::find_if(semaines, [=](const F_GHRCAL& semaine) {
        return contient({semaine.CL_PeriodeDebut, semaine.CL_PeriodeFin}, gardee);
    });
    std::map<int, int> modeles; // by the number of weeks since that day
    for (const F_GHRCAL& semaine : semaines) {
        const bool isOfOne = sienne == semaines.end() ||
                             semaine.CL_Critere_.FinDuPlanning == sienne->CL_Critere_.FinDuPlanning;
        if (groupeGarde(semaine) && isOfOne)
            modeles[rangDe(semaine.CL_PeriodeDebut)] = semaine.CL_Critere_.ModJournalier;
    }
    int premier = 0, dernier = 0;
    while (modeles.contains(premier - 1))
        --premier;
    while (modeles.contains(dernier + 1))
        ++dernier;
    const int rang = rangDe(jour);
    if (premier <= rang && rang <= dernier)
        return modeles[rang];
    for (int tour = 1; tour <= std::min(longestRotation, dernier - premier + 1); ++tour) {
        int each = premier;
        while (each + tour <= dernier && modeles[each] == modeles[each + tour])
            ++each;
        if (each + tour > dernier)
            return modeles[premier + ((rang - premier) % tour + tour) % tour];
    }
    return std::nullopt;
}

} // namespace ravo
