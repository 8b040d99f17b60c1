#include "core/payroll/events/clocked_weeks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <ranges>

namespace ravo {

std::map<DayNumber, double> joursCorriges(std::span<const F_GHRSAL> evenements)
{
    constexpr double rounding = 0.01;
    std::map<DayNumber, double> prevues, restent;
    for (const F_GHRSAL& e : evenements) {
        if (isCancelled(e))
            continue;
        if (estCommePrevu(e))
            prevues[e.EV_PeriodeDebut] += e.EV_Valeur;
        else if (estUnPointage(e) && e.EV_DateValidite > e.EV_PeriodeFin &&
                 e.EV_HeureDebut != e.EV_HeureFin)
            restent[e.EV_PeriodeDebut] +=
                DureeEnHeures(e.EV_HeureDebut, e.EV_HeureFin) - e.EV_Valeur;
    }
    std::erase_if(prevues, [&](const auto& prevue) {
        const auto reste = restent.find(prevue.first);
        return reste == restent.end() || prevue.second > reste->second + rounding;
    });
    return prevues;
}

namespace {

Periode semainesDe(Periode jours)
{
    return {DonneLundiDeLaSemaine(jours.debut), DonneDimancheDeLaSemaine(jours.fin)};
}

} // namespace

std::set<DayNumber> semainesPointees(ContexteEvaluation& contexte, Periode jours,
                                     PostesConnus connus)
{
    std::set<DayNumber> semaines;
    for (const F_GHRSAL& e : evenementsConnus(contexte, semainesDe(jours), connus)) {
        if (estUnPointage(e))
            semaines.insert(DonneLundiDeLaSemaine(e.EV_PeriodeDebut));
    }
    return semaines;
}

namespace {

// What was typed or clocked of his work, by day.
std::map<DayNumber, double> heuresDites(ContexteEvaluation& contexte,
                                        std::span<const F_GHRSAL> evenements)
{
    std::map<DayNumber, double> dites = joursCorriges(evenements);
    for (const F_GHRSAL& e : evenements) {
        if (countsAsWork(contexte, e) && !isCancelled(e) && !estCommePrevu(e) &&
            !estUneIntervention(e))
            dites[e.EV_PeriodeDebut] += valeurEvenement(e);
    }
    return dites;
}

// What his contract has for a week, and what his clock has.
struct SemaineDite {
    double prevu = 0;
    double reste = 0; // without absences
    double faites = 0;
    int travailles = 0;
    std::set<int> muets; // the weekdays of his contract of which nothing is told

    // It has the hours of his contract, on days of his own: one more such day would take him
    // further from them. But a clock that has some exceptions of a week of leave hasn't the others.
    bool estFaite() const
    {
        return faites >= prevu / 2 && 2 * travailles * (reste - faites) < faites;
    }
    bool estEntiere() const { return estFaite() && reste == prevu; }
};

// By their Mondays, those that his contract alone tells.
std::map<DayNumber, SemaineDite> semainesDites(ContexteEvaluation& contexte, Periode jours,
                                               PostesConnus connus)
{
    const Periode toutes = semainesDe(jours);
    const std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, toutes, connus);
    const std::map<DayNumber, double> dites = heuresDites(contexte, evenements);
    const HeuresPrevues prevues(contexte, toutes);
    auto absences = absencesParJour(contexte, evenements, toutes, connus);
    std::map<DayNumber, SemaineDite> semaines;
    for (const DayNumber lundi : semainesPointees(contexte, jours, connus)) {
        if (!prevues.selonLeContrat(lundi))
            continue;
        SemaineDite& semaine = semaines[lundi];
        for (const DayNumber jour : joursDe({lundi, DonneDimancheDeLaSemaine(lundi)})) {
            const double duJour = prevues.employe(jour);
            const AbsenceDuJour& absent = absences[jour];
            const double reste = std::max(0.0, duJour * (1 - absent.conge) - absent.heures);
            semaine.prevu += duJour;
            semaine.reste += reste;
            if (const auto siennes = dites.find(jour);
                siennes != dites.end() && siennes->second > 0) {
                semaine.faites += siennes->second;
                ++semaine.travailles;
            } else if (siennes == dites.end() && reste > 0) {
                semaine.muets.insert(JourDeLaSemaine(jour));
            }
        }
    }
    return semaines;
}

// The weekdays that most of his whole weeks leave free. Nothing after the month tells it, so that a
// payslip made in time knows as much as a later one.
std::set<int> joursLibres(ContexteEvaluation& contexte, DayNumber lundi, PostesConnus connus)
{
    constexpr int weeks = 4;
    const Periode autour{addDays(lundi, -weeks * DaysInAWeek),
                         std::min(addDays(lundi, weeks * DaysInAWeek), DonneFinDeMois(lundi))};
    std::map<int, int> libres;
    int entieres = 0;
    for (const SemaineDite& semaine : std::views::values(semainesDites(contexte, autour, connus))) {
        if (!semaine.estEntiere())
            continue;
        ++entieres;
        for (const int weekday : semaine.muets)
            ++libres[weekday];
    }
    std::set<int> siens;
    for (const auto& [weekday, fois] : libres) {
        if (2 * fois > entieres)
            siens.insert(weekday);
    }
    return siens;
}

} // namespace

std::set<DayNumber> semainesFaites(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    std::set<DayNumber> faites;
    if (!contexte.fiche->FP_GHR_CodePAM.isBlank())
        return faites;
    for (const auto& [lundi, semaine] : semainesDites(contexte, jours, connus)) {
        if (semaine.estFaite() ||
            (semaine.travailles > 0 && !semaine.muets.empty() &&
             std::ranges::includes(joursLibres(contexte, lundi, connus), semaine.muets)))
            faites.insert(lundi);
    }
    return faites;
}

namespace {

// The last of these days on which anybody else was clocked, by the files that came before these
// days were paid if that is asked for; 0 if nobody was.
DayNumber dernierJourDesAutres(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    DayNumber dernier = 0;
    for (const F_SAL& autre : records(openFile<F_SAL>(), 1)) {
        if (autre.SA_No_Salarie == contexte.fiche->SA_No_Salarie)
            continue;
        for (const F_GHRSAL& e : evenementsDeLaPeriode(evenements, autre.SA_No_Salarie, jours)) {
            if (estUnPointage(e) && contient(jours, e.EV_PeriodeDebut) &&
                (connus != PostesConnus::QuandPayes || e.EV_DateValidite <= jours.fin))
                dernier = std::max(dernier, e.EV_PeriodeDebut.get());
        }
        if (dernier == jours.fin)
            break;
        jours.debut = std::max(jours.debut, dernier);
    }
    return dernier;
}

} // namespace

DayNumber finDuPointage(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    // The days off of two weeks may follow one another. Of his first week nobody knows them.
    constexpr int before = 5 * DaysInAWeek, daysOff = 4, ofHisFirstWeek = DaysInAWeek - 1;
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber finDuMois = DonneFinDeMois(jour);
    if (estIntermittent(fiche) || estUnExtra(*contexte.donnees, fiche))
        return finDuMois; // who doesn't come each week
    const DayNumber depart = fiche.FP_Societe_.DateDepart != 0 ? fiche.FP_Societe_.DateDepart
                                                               : fiche.FP_Contrat_.DateFint;
    const Periode jours{addDays(DonneDebutDeMois(jour), -before),
                        depart == 0 ? finDuMois : std::min(finDuMois, depart)};
    std::set<DayNumber> pointes, absents;
    for (const F_GHRSAL& e : evenementsConnus(contexte, jours, connus)) {
        if (estUnPointage(e))
            pointes.insert(e.EV_PeriodeDebut);
        else if (!isCancelled(e) && (estUneAbsence(*contexte.donnees, e) ||
                                     estPayeeCommeTravail(*contexte.donnees, e)))
            std::ranges::copy(joursDe({e.EV_PeriodeDebut, e.EV_PeriodeFin}),
                              std::inserter(absents, absents.end()));
    }
    if (pointes.empty())
        return finDuMois;
    const DayNumber premier = *pointes.begin(), dernier = *pointes.rbegin();
    const auto libres = [&](DayNumber avant, DayNumber apres) {
        int jours = 0;
        for (DayNumber libre = addDays(avant, 1); libre < apres; ++libre)
            jours += !absents.contains(libre);
        return jours;
    };
    int longest = daysBetween(premier, dernier) < DaysInAWeek ? ofHisFirstWeek : daysOff;
    for (auto pointe = pointes.begin(); *pointe != dernier; ++pointe)
        longest = std::max(longest, libres(*pointe, *std::next(pointe)));
    const auto estIncomplet = [&](DayNumber fin) {
        return libres(fin, addDays(jours.fin, 1)) > longest;
    };
    // He has been away for longer than between any two days of his, and so has everybody else.
    if (!estIncomplet(dernier))
        return finDuMois;
    const DayNumber desAutres =
        dernierJourDesAutres(contexte, {addDays(dernier, 1), finDuMois}, connus);
    const DayNumber fin = std::max(dernier, desAutres);
    return estIncomplet(fin) ? fin : finDuMois;
}

} // namespace ravo
