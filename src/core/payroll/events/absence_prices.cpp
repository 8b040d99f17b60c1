#include "core/payroll/events/absence_prices.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr double negligible = 0.005;

// A part of a month is paid by its planned hours, and so is what an absence takes of it.
bool estEntame(const ContexteEvaluation& contexte, Periode mois)
{
    const auto& presence = contexte.fiche->FP_Societe_;
    const Periode payes = joursDuBulletin(contexte);
    if (payes.debut != 0 && contient(mois, payes.debut))
        return payes.fin >= payes.debut && AjouteMois(payes.debut, 1) > addDays(payes.fin, 1);
    return presence.DateDEmbauche > mois.debut ||
           (presence.DateDepart != 0 && presence.DateDepart < mois.fin);
}

} // namespace

double heuresDuSalaire(ContexteEvaluation& contexte, DayNumber jour)
{
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    const double prevues = heuresDuMois(contexte, jour);
    const bool entame = estEntame(contexte, mois);
    if ((!entame && !aDesHeuresRetenues(contexte)) || !aUneAnneeDecoupee(contexte, jour))
        return prevues;
    // It is that of any other month, whose part is that of its weekdays: a week's hours may be all
    // that this one has.
    if (entame)
        return 0;
    const double contrat = contratDuJour(contexte, jour).heures;
    // Its few hours are not all of it, unless he was away on the other days too.
    const bool absent = prevues > 0 && heuresRetenues(contexte, mois) > prevues - negligible &&
                        estAbsentChaqueJour(contexte, mois);
    return absent || contrat <= 0 ? prevues : std::max(contrat, prevues);
}

double prixDeLHeure(ContexteEvaluation& contexte, DayNumber jour)
{
    const ContratDuJour contrat = contratDuJour(contexte, jour);
    if (contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire)
        return contrat.tauxHoraire;
    const double prevues = heuresDuSalaire(contexte, jour);
    const double heures = prevues == 0 ? contrat.heures : prevues;
    return heures == 0 ? 0 : contrat.salaire / heures;
}

double heuresDesMoisPasses(ContexteEvaluation& contexte, HeuresPassees mesure)
{
    const DayNumber periode = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    if (!contexte.evenements.evenement || periode == 0)
        return 0;
    const F_GHRSAL evenement = *contexte.evenements.evenement;
    const Periode jours = joursComptes(evenement);
    const DayNumber mois = DonneDebutDeMois(periode);
    if (jours.debut >= mois)
        return 0;
    const HeuresPrevues prevues(contexte, jours);
    const double prixDuMois =
        mesure == HeuresPassees::AuPrixDuMois ? prixDeLHeure(contexte, periode) : 0;
    const auto weightOn = [&](DayNumber jour) {
        if (mesure == HeuresPassees::DuContrat) {
            const double heures = heuresDuSalaire(contexte, jour);
            return heures == 0 ? 1 : contratDuJour(contexte, jour).heures / heures;
        }
        const double prix = prixDuMois != 0 ? prixDeLHeure(contexte, jour) : 0;
        return prix != 0 ? prix / prixDuMois : 1;
    };
    double before = 0, all = 0, weight = 1;
    for (DayNumber jour = jours.debut; jour <= jours.fin; jour = addDays(jour, 1)) {
        const double hours = prevues.employe(jour, HeuresPrevues::CommeLesAutresJours);
        all += hours;
        if (jour >= mois)
            continue;
        if (jour == jours.debut || jour == DonneDebutDeMois(jour))
            weight = weightOn(jour);
        before += hours * weight;
    }
    return all == 0 ? 0 : evenement.EV_Valeur * before / all;
}

double partDesMoisPasses(const ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const DayNumber periode = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    const Periode jours = joursComptes(evenement);
    const double all = daysBetween(jours.debut, jours.fin) + 1;
    return periode == 0 || all <= 0
               ? 0
               : std::clamp(daysBetween(jours.debut, DonneDebutDeMois(periode)) / all, 0.0, 1.0);
}

} // namespace ravo
