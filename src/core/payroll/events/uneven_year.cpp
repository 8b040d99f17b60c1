#include "core/payroll/events/uneven_year.h"

#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <ranges>
#include <vector>

namespace ravo {
namespace {

constexpr int longestRotation = 4; // in weeks

// Calls `test` for the ranks that no rotation could have kept apart, until it answers true.
template <typename Test>
bool anyCourse(std::span<const int> ranks, const Test& test)
{
    for (auto first = ranks.begin(); first != ranks.end();) {
        const auto next = std::adjacent_find(first, ranks.end(),
                                             [](int a, int b) { return b - a > longestRotation; });
        const auto after = next == ranks.end() ? next : std::next(next);
        const int last = *std::prev(after);
        const bool atOnce = last - *first + 1 == after - first;
        if (test(*first, last, atOnce))
            return true;
        first = after;
    }
    return false;
}

// A summer may have two weeks of work in its middle, where a rotation has no end.
bool aDesSemainesLibres(std::span<const int> free, int weeks)
{
    return anyCourse(free, [=](int first, int last, bool atOnce) {
        return atOnce || (first >= longestRotation && weeks - last > longestRotation);
    });
}

// What the weeks have more or fewer than the contract of their first day. A month that another
// program paid has that of the first one here.
std::vector<double> ecartsDuContrat(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                                    DayNumber premier, int weeks)
{
    std::vector<double> ecarts;
    const DayNumber connu = premierJourRegleIci(*contexte.fiche);
    ContratDuJour contrat{.jours = {DateSansFin, 0}};
    for (int week = 0; week < weeks; ++week) {
        const DayNumber lundi = addDays(premier, week * DaysInAWeek);
        if (const DayNumber jour = std::max(lundi, connu); !contient(contrat.jours, jour))
            contrat = contratConvenu(contexte, jour);
        ecarts.push_back(prevues.somme({lundi, addDays(lundi, DaysInAWeek - 1)},
                                       HeuresPrevues::CommeLesAutresJours) -
                         heuresParSemaine(contrat.heures));
    }
    return ecarts;
}

// Those that somebody gave him, or the planning that he follows.
std::vector<F_GHRCAL> semainesDonnees(ContexteEvaluation& contexte, Periode jours)
{
    const QString modele = contexte.fiche->FP_GHR_CodePAM.text();
    std::vector<F_GHRCAL> semaines = semainesSaisies(contexte, TypeCalendrier::PlanningSalarie,
                                                     contexte.fiche->SA_No_Salarie, jours);
    if (!modele.isEmpty())
        std::ranges::copy(
            semainesSaisies(contexte, TypeCalendrier::PlanningModele, modele.toInt(), jours),
            std::back_inserter(semaines));
    return semaines;
}

// Nothing when nobody has planned that year: it has no weeks of its own.
std::optional<bool> estDecoupee(ContexteEvaluation& contexte, int annee)
{
    // He may come after the summer without hours, or leave before it.
    const DayNumber debut = JourDepuisDate(1, 1, annee), fin = JourDepuisDate(31, 12, annee);
    const DayNumber premier = DonneLundiDeLaSemaine(addDays(debut, DaysInAWeek - 1));
    if (semainesDonnees(contexte, {premier, fin}).empty())
        return std::nullopt;

    const HeuresPrevues prevues(contexte, {debut, addDays(fin, DaysInAWeek)});
    std::vector<int> free; // the ranks of the weeks without hours
    int weeks = 0;
    for (; addDays(premier, weeks * DaysInAWeek) <= fin; ++weeks) {
        if (estSansHeures(prevues, addDays(premier, weeks * DaysInAWeek)))
            free.push_back(weeks);
    }
    if (int(free.size()) == weeks)
        return false;
    return aDesSemainesLibres(free, weeks) ||
           ontDesSemainesBasses(ecartsDuContrat(contexte, prevues, premier, weeks));
}

} // namespace

bool ontDesSemainesBasses(std::span<const double> ecarts)
{
    constexpr double negligible = 0.25;
    std::vector<int> basses;
    int hautes = 0;
    for (int week = 0; week < int(ecarts.size()); ++week) {
        if (ecarts[week] < -negligible)
            basses.push_back(week);
        hautes += ecarts[week] > negligible;
    }
    return 2 * hautes > int(ecarts.size() - basses.size()) &&
           anyCourse(basses,
                     [](int first, int last, bool atOnce) { return atOnce && last > first; });
}

double partDesJoursDeSemaine(Periode jours)
{
    const auto nombre = [](Periode siens) {
        return std::ranges::count_if(joursDe(siens), [](DayNumber jour) {
            const JourSemaine day = JourDeLaSemaine(jour);
            return day != Samedi && day != Dimanche;
        });
    };
    return double(nombre(jours)) /
           nombre({DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.debut)});
}

bool aUneSemaineLibre(ContexteEvaluation& contexte, Periode jours)
{
    const HeuresPrevues prevues(
        contexte, {DonneLundiDeLaSemaine(jours.debut), DonneDimancheDeLaSemaine(jours.fin)});
    const bool isNever =
        chaqueJourDeSemaine(jours, [&](DayNumber jour) { return !estSansHeures(prevues, jour); });
    return !isNever && aUneAnneeDecoupee(contexte, jours.debut);
}

bool aUneAnneeDecoupee(ContexteEvaluation& contexte, DayNumber jour)
{
    const int annee = DateDepuisJour(jour).annee;
    const std::optional<bool> decoupee = estDecoupee(contexte, annee);
    return decoupee ? *decoupee : estDecoupee(contexte, annee - 1).value_or(false);
}

double heuresDeSaSemaine(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                         const Periode& semaine, double contrat, std::optional<double> convenues)
{
    constexpr int weeks = 12, days = 7; // any rotation comes round in these
    constexpr double rounding = 0.1;
    const double duMois = contratConvenu(contexte, semaine.debut).heures;
    if (daysBetween(semaine.debut, semaine.fin) + 1 != days || !estSousLesHeuresLegales(duMois))
        return contrat;
    const double siennes =
        convenues ? *convenues
                  : heuresDUnSeulPlanning(prevues, semaine)
                        .value_or(prevues.somme(semaine, HeuresPrevues::CommeLesAutresJours));
    if (std::abs(siennes - contrat) <= rounding)
        return contrat;
    // A planning may be known for this year alone, and a contract since the summer.
    constexpr int june = 6;
    const DayNumber avant = addDays(semaine.fin, 1 - weeks * days);
    const bool before = DateDepuisJour(semaine.debut).mois > june &&
                        contratConvenu(contexte, avant).heures == duMois;
    const DayNumber debut = before ? avant : semaine.debut;
    const Periode toutes{debut, addDays(debut, weeks * days - 1)};
    const HeuresPrevues deToutes(contexte, toutes);
    const auto estSonContrat = [=](double heures) {
        return std::abs(heures / weeks - contrat) <= rounding;
    };
    if (estSonContrat(deToutes.somme(toutes, HeuresPrevues::CommeLesAutresJours)))
        return siennes;
    double duPlan = 0; // he may have another since
    for (const DayNumber jour : joursDe(toutes))
        duPlan += deToutes.selonLePlanDu(semaine.debut, jour);
    return estSonContrat(duPlan) ||
                   (siennes < contrat && aUneAnneeDecoupee(contexte, semaine.debut))
               ? siennes
               : contrat;
}

DayNumber premiereSemaineDonnee(ContexteEvaluation& contexte, Periode jours)
{
    DayNumber premiere = DateSansFin;
    for (const F_GHRCAL& semaine : semainesDonnees(contexte, jours))
        premiere = std::min(premiere, semaine.CL_PeriodeDebut.get());
    return premiere;
}

} // namespace ravo
