#include "core/payroll/events/late_extra_hours.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <map>

namespace ravo {
namespace {

// What a month is owed: by its own days, and not by the payslip that pays it.
struct Heures {
    double avant = 0; // on closed payslips
    double ici = 0;
};

} // namespace

bool alimente(DonneesDePaie& donnees, const F_GHRSAL& evenement, int cumul)
{
    return std::ranges::any_of(
        donnees.accumulations(evenement.NE_CodeNature), [=](const auto& cible) {
            return cible.ACG_Type == VersCumul && cible.ACG_Constante == cumul;
        });
}

double heuresSousLeDixieme(ContexteEvaluation& contexte, int cumul)
{
    const DayNumber ceMois = DonneDebutDeMois(contexte.debutPeriode);
    std::vector<F_GHRSAL> evenements =
        evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {PremierJour, addDays(ceMois, -1)});
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        return isCancelled(e) || !alimente(*contexte.donnees, e, cumul);
    });

    const EvenementsPris pris(*contexte.donnees, *contexte.fiche, contexte.finPeriode);
    std::map<DayNumber, Heures> mois;
    for (const F_GHRSAL& e : evenements) {
        if (pris.estIci(e))
            mois[DonneDebutDeMois(e.EV_PeriodeDebut)].ici +=
                valeurEvenement(e) * partDesMoisPasses(contexte, e);
    }
    for (const F_GHRSAL& e : evenements) {
        const DayNumber sien = DonneDebutDeMois(e.EV_PeriodeDebut);
        const DayNumber paye = DonneDebutDeMois(e.EV_DateValidite);
        if (pris.prise(e) != Prise::DejaPayee || paye == sien)
            continue;
        if (const auto own = mois.find(sien); own != mois.end())
            own->second.avant += valeurEvenement(e);
        if (const auto other = mois.find(paye); other != mois.end())
            other->second.avant -= valeurEvenement(e);
    }

    double total = 0;
    HistoriqueDePaie paie;
    for (const auto& [debut, heures] : mois) {
        const Periode jours{debut, DonneFinDeMois(debut)};
        paie.read(*contexte.salarie, jours);
        const double avant = heures.avant + paie.cumul(cumul, jours);
        const auto horaire = [&](Periode siens) { return horaireATempsPartiel(contexte, siens); };
        const double dixieme = sansAvenant(contexte, jours, horaire) / 10;
        total += std::min(dixieme, avant + heures.ici) - std::min(dixieme, avant);
    }
    return total;
}

} // namespace ravo
