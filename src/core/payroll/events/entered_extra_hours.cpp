#include "core/payroll/events/entered_extra_hours.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/dated_extra_hours.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/period_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <ranges>
#include <set>

namespace ravo {

HeuresParJour heuresEnPlusDesAutresJours(ContexteEvaluation& contexte, Periode jours,
                                         PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    HeuresParJour heures;
    for (const F_GHRSAL& e :
         heuresEnPlusDatees(*contexte.donnees, evenementsConnus(contexte, jours, connus))) {
        if (contient(jours, e.EV_PeriodeDebut))
            heures[e.EV_PeriodeDebut] += valeurEvenement(e);
    }
    return heures;
}

namespace {

bool isBeyondAPartTime(const ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    const F_CUMSAL* complementaires = cumulNomme(contexte, "H_COMPL");
    return complementaires && alimente(*contexte.donnees, e, complementaires->VB_Numero);
}

Periode periodeDu(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber jour)
{
    const DescripteurPeriodicite periodicite = periodiciteDe(groupe.heuresSup);
    if (periodicite.periodicite == Periodicite::Semaine)
        return periodeReglee(fiche, groupe, jour).jours;
    const DayNumber debut = EVT_DebutDePeriode(periodicite.periodicite, jour);
    return {debut, endOfPeriod(debut, periodicite, DonneFinDeMois(jour))};
}

// The overtime of these hours that no run has counted yet.
double heuresSupDuPointage(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                           Periode periode, std::vector<F_GHRSAL> evenements)
{
    const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
    if (!worked)
        return 0;
    double heures = 0;
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        heures -= isOfARun(e) ? e.EV_Valeur.get() : 0;
        return isOfThresholds(heuresSup, e);
    });
    const HeuresDues dues =
        heuresDues(contexte, heuresSup, *worked, deSesSejours(contexte, evenements));
    for (const double sienne : std::views::values(dues.parSeuil))
        heures += sienne;
    return std::max(0.0, heures);
}

} // namespace

HeuresParJour heuresSupHorsDuPointage(ContexteEvaluation& contexte, Periode jours,
                                      PostesConnus connus)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const auto saisiesParmi = [&](const std::vector<F_GHRSAL>& evenements) {
        HeuresParJour saisies;
        for (const F_GHRSAL& e : evenements) {
            if (estSaisieEnPlus(donnees, e) && estDansLeTravailNote(donnees, evenements, e) &&
                !isBeyondAPartTime(contexte, e)) // his clock always has these
                saisies[e.EV_PeriodeFin] += valeurEvenement(e);
        }
        return saisies;
    };
    HeuresParJour heures;
    const HeuresParJour saisies = saisiesParmi(evenementsConnus(contexte, jours, connus));
    if (saisies.empty())
        return heures;
    const ParametresHeuresSup groupe = parametresHeuresSup(donnees, *contexte.fiche);
    std::set<DayNumber> debuts;
    for (const DayNumber jour : std::views::keys(saisies))
        debuts.insert(periodeDu(*contexte.fiche, groupe, jour).debut);
    for (const DayNumber debut : debuts) {
        const auto visit = [&](Periode periode, Events, const F_PARFOR_GHR_PHS& heuresSup) {
            std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, periode, connus);
            std::erase_if(evenements, [&](const F_GHRSAL& e) {
                return isCancelled(e) || !contient(periode, e.EV_PeriodeFin);
            });
            double pointees = heuresSupDuPointage(contexte, heuresSup, periode, evenements);
            for (const auto& [jour, saisie] : saisiesParmi(evenements)) {
                const double dedans = std::clamp(saisie, 0.0, pointees);
                pointees -= dedans;
                if (contient(jours, jour))
                    heures[jour] += std::max(0.0, saisie - dedans);
            }
        };
        forEachOvertimePeriod(contexte, groupe, periodeDu(*contexte.fiche, groupe, debut), visit);
    }
    return heures;
}

double heuresComplementairesDatees(ContexteEvaluation& contexte, Periode mois, PostesConnus connus)
{
    double heures = 0;
    for (const F_GHRSAL& e :
         heuresEnPlusDatees(*contexte.donnees, evenementsConnus(contexte, mois, connus))) {
        if (contient(mois, e.EV_PeriodeDebut) && isBeyondAPartTime(contexte, e))
            heures += valeurEvenement(e);
    }
    return heures;
}

double heuresSupSaisies(ContexteEvaluation& contexte, Periode mois)
{
    constexpr PostesConnus connus = PostesConnus::Aujourdhui;
    if (const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart; depart != 0)
        mois.fin = std::min(mois.fin, depart);
    return mois.fin < mois.debut ? 0
                                 : somme(heuresEnPlusDesAutresJours(contexte, mois, connus)) +
                                       somme(heuresSupHorsDuPointage(contexte, mois, connus)) -
                                       heuresComplementairesDatees(contexte, mois, connus);
}

double heuresEnPlusTardives(ContexteEvaluation& contexte, const HistoriqueDePaie& paie,
                            Periode mois)
{
    std::vector<F_GHRSAL> tardives;
    double heures = 0;
    for (const F_GHRSAL& e : evenementsValides(contexte.donnees->file<F_GHRSAL>(),
                                               contexte.salarie->SA_No_Salarie, mois.debut)) {
        if (isCancelled(e) || e.EV_DateValidite > mois.fin || e.EV_PeriodeFin >= mois.debut)
            continue;
        if (isOfARun(e))
            heures += e.EV_Valeur;
        else
            tardives.push_back(e);
    }
    // No event keeps those that his clock gives a part-timer.
    const F_CUMSAL* complementaires = cumulNomme(contexte, "H_COMPL");
    const double payees = complementaires ? paie.cumul(complementaires->VB_Numero, mois) : 0;
    if (payees != 0 && std::ranges::any_of(tardives, estUnPointage))
        return payees;
    for (const F_GHRSAL& e : heuresEnPlusDatees(*contexte.donnees, tardives))
        heures += e.EV_Valeur;
    return heures;
}

} // namespace ravo
