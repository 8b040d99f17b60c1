#include "core/payroll/events/bad_weather.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <limits>

namespace ravo {
namespace {

double heuresDues(const std::map<DayNumber, AbsenceDuJour>& perdues)
{
    constexpr double carence = 1, parJour = 9, parSemaine = 45;
    std::map<DayNumber, double> semaines;
    std::map<DayNumber, double> attentes;
    for (const auto& [jour, absence] : perdues) {
        const DayNumber lundi = DonneLundiDeLaSemaine(jour);
        const double heures = std::max(0.0, absence.heures);
        double& attente = attentes.try_emplace(lundi, carence).first->second;
        const double impayees = std::min(attente, heures);
        attente -= impayees;
        semaines[lundi] += std::min(heures - impayees, parJour);
    }
    double dues = 0;
    for (const auto& [lundi, heures] : semaines)
        dues += std::min(heures, parSemaine);
    return dues;
}

} // namespace

bool laisseLesFetes(DonneesDePaie& donnees, const F_GHRSAL& absence)
{
    const F_GHR* nature = donnees.nature(absence.NE_CodeNature);
    return estChomee(donnees, absence) || (nature && estPayeParLaCaisse(donnees, *nature));
}

double heuresDIntemperies(ContexteEvaluation& contexte, const F_GHRSAL& arret)
{
    // What is paid already comes first, and what isn't stored yet comes last.
    const auto rang = [](const F_GHRSAL& e) {
        return std::tuple(e.EV_DateValidite.get(), e.EV_PeriodeDebut.get(),
                          e.IdGHrSal == 0 ? std::numeric_limits<int>::max() : e.IdGHrSal.get());
    };
    const Periode semaines{DonneLundiDeLaSemaine(arret.EV_PeriodeDebut),
                           DonneDimancheDeLaSemaine(arret.EV_PeriodeFin)};
    std::vector<F_GHRSAL> arrets = evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                         contexte.salarie->SA_No_Salarie, semaines);
    std::erase_if(arrets, [&](const F_GHRSAL& e) {
        return e.NE_CodeNature != arret.NE_CodeNature || rang(e) >= rang(arret);
    });
    const QScopedValueRollback ofOtherEvents(contexte.evaluees, {});
    const double avant = heuresDues(absencesParJour(contexte, arrets, semaines));
    arrets.push_back(arret);
    return heuresDues(absencesParJour(contexte, arrets, semaines)) - avant;
}

} // namespace ravo
