#include "core/payroll/events/unclocked_days.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace ravo {

int joursSansPointage(ContexteEvaluation& contexte, Periode jours)
{
    if (jours.debut == 0 || jours.fin < jours.debut)
        return 0;
    std::map<DayNumber, double> heures;
    for (const Poste& poste : postesTravailles(contexte, jours))
        heures[poste.jour] += poste.heures;
    const HeuresPrevues prevues(contexte, jours);
    const auto absences =
        absencesParJour(contexte, evenementsConnus(contexte, jours, PostesConnus::Aujourdhui),
                        jours, PostesConnus::Aujourdhui);
    return int(std::ranges::count_if(joursDe(jours), [&](DayNumber jour) {
        const double duJour = prevues(jour);
        return duJour > 0 && !absences.contains(jour) && heures[jour] <= duJour / 2;
    }));
}

namespace {

// The hours of rest that he takes in the open month are typed without their dates.
double reposPris(const ContexteEvaluation& contexte)
{
    const F_CUMSAL* repos = cumulNomme(contexte, "RC_PRIS");
    return repos && repos->VB_.ElementCum.isTyped() ? repos->VB_.ElementCum.value() : 0;
}

constexpr int fourWeeks = 28;

// What somebody told of these days: an absence, or work that may differ from his planning.
std::vector<F_GHRSAL> joursDits(ContexteEvaluation& contexte, Periode jours)
{
    std::vector<F_GHRSAL> dits = evenementsConnus(contexte, jours, PostesConnus::Aujourdhui);
    std::erase_if(dits, [&](const F_GHRSAL& e) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        const bool tells = countsAsWork(contexte, e)
                               ? !estCommePrevu(e)
                               : estUneAbsence(*contexte.donnees, e) ||
                                     (nature && estPayeeCommeTravail(*contexte.donnees, *nature));
        return isCancelled(e) || estUneIntervention(e) || !tells;
    });
    return dits;
}

// Those that his clock knows, and those of which nothing is told.
struct JoursPrevus {
    std::set<DayNumber> pointes, manquants;
    double heures = 0; // of the latter
};
JoursPrevus joursPrevus(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& dits,
                        Periode jours)
{
    const HeuresPrevues prevues(contexte, jours);
    JoursPrevus siens;
    for (const DayNumber jour : joursDe(jours)) {
        const double duJour = prevues.employe(jour);
        if (duJour <= 0)
            continue;
        const bool isClocked = std::ranges::any_of(dits, [&](const F_GHRSAL& e) {
            return e.EV_PeriodeDebut == jour && estUnJourPointe(e);
        });
        const bool isTold = std::ranges::any_of(dits, [=](const F_GHRSAL& e) {
            return contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour);
        });
        if (isClocked)
            siens.pointes.insert(jour);
        if (isTold)
            continue;
        siens.manquants.insert(jour);
        siens.heures += duJour;
    }
    return siens;
}

// Whether he clocks the days that go as planned as well, up to the last one that his clock knows:
// it may have broken down since. Whoever clocks what differs from his planning has none of these.
bool pointaitCommePrevu(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& dits,
                        const JoursPrevus& siens)
{
    constexpr double negligible = 0.25; // in hours
    if (siens.pointes.empty())
        return false;
    const Periode jours{*siens.pointes.begin(), *siens.pointes.rbegin()};
    const HeuresPrevues prevues(contexte, jours);
    const auto commePrevu = std::ranges::count_if(siens.pointes, [&](DayNumber jour) {
        double heures = 0;
        for (const F_GHRSAL& e : dits)
            heures += e.EV_PeriodeDebut == jour && estUnJourPointe(e) ? e.EV_Valeur.get() : 0;
        return std::abs(heures - prevues.employe(jour)) < negligible;
    });
    const auto manquants =
        std::ranges::count_if(siens.manquants, [=](DayNumber jour) { return jour <= jours.fin; });
    return commePrevu > manquants && 2 * commePrevu > std::ssize(siens.pointes);
}

// A certificate that is late follows weeks of absence, in which no clock could know him.
bool pointaitSesDerniersJours(ContexteEvaluation& contexte, DayNumber avant)
{
    const DayNumber dernier =
        dernierJourPointe(contexte.donnees->file<F_GHRSAL>(), contexte.fiche->SA_No_Salarie, avant);
    if (dernier == 0)
        return false;
    const Periode jours{addDays(dernier, 1 - fourWeeks), addDays(avant, -1)};
    const JoursPrevus siens = joursPrevus(contexte, joursDits(contexte, jours), jours);
    return siens.pointes.size() > siens.manquants.size();
}

// A fixed term that nobody has ended yet is over on its date, unless he came later.
Periode jusquASonTerme(const F_RENSSAL& fiche, const std::vector<F_GHRSAL>& travail, Periode jours)
{
    const DayNumber terme = fiche.FP_Contrat_.DateFint;
    if (terme == 0 || terme < fiche.FP_Societe_.DateDEmbauche ||
        fiche.FP_Societe_.DateDepart != 0 || !isFixedTerm(fiche) ||
        std::ranges::any_of(travail, [=](const F_GHRSAL& e) { return e.EV_PeriodeDebut > terme; }))
        return jours;
    return {jours.debut, std::min(jours.fin, terme)};
}

} // namespace

bool estUnJourPointe(const F_GHRSAL& e)
{
    return e.EV_FlagsControl.test(EtatEvenement::Importe) && isGenerated(e) && !isCancelled(e) &&
           e.EV_Valeur > 0;
}

DayNumber dernierJourPointe(const File<F_GHRSAL>& evenements, int salarie, DayNumber avant)
{
    constexpr int year = 366, parentalLeave = 3 * year; // article L1225-48
    for (const int back : {fourWeeks, year, parentalLeave}) {
        const std::vector<F_GHRSAL> siens =
            evenementsDeLaPeriode(evenements, salarie, {addDays(avant, -back), addDays(avant, -1)});
        DayNumber dernier = 0;
        for (const F_GHRSAL& e : siens) {
            if (estUnJourPointe(e))
                dernier = std::max(dernier, e.EV_PeriodeDebut.get());
        }
        if (dernier != 0 || std::ranges::all_of(siens, isGenerated)) // no absence to look behind
            return dernier;
    }
    return 0;
}

std::set<DayNumber> joursPayesSansPointage(ContexteEvaluation& contexte, Periode jours)
{
    constexpr double rounding = 0.01;
    const Periode avant{addDays(jours.debut, -fourWeeks), addDays(jours.debut, -1)};
    const std::vector<F_GHRSAL> dits = joursDits(contexte, {avant.debut, jours.fin});
    std::vector<F_GHRSAL> travail;
    std::ranges::copy_if(dits, std::back_inserter(travail),
                         [&](const F_GHRSAL& e) { return countsAsWork(contexte, e); });
    jours = jusquASonTerme(*contexte.fiche, travail, jours);
    if (jours.fin < jours.debut)
        return {};
    JoursPrevus siens = joursPrevus(contexte, dits, jours);
    const JoursALHeure aLHeure(contexte, travail, jours);
    std::erase_if(siens.manquants, [&](DayNumber jour) { return aLHeure.seulementDits(jour); });
    if (siens.manquants.empty() || siens.heures <= reposPris(contexte) + rounding)
        return {};
    // Some exceptions of a few weeks are no clock. One that is new has none of the weeks before.
    const JoursPrevus avantEux = joursPrevus(contexte, dits, avant);
    const std::size_t pointes = siens.pointes.size() + avantEux.pointes.size();
    const std::size_t manquants =
        siens.manquants.size() + (avantEux.pointes.empty() ? 0 : avantEux.manquants.size());
    const bool pointeLesAutres = manquants < pointes || pointaitCommePrevu(contexte, dits, siens) ||
                                 pointaitSesDerniersJours(contexte, jours.debut);
    return pointeLesAutres ? siens.manquants : std::set<DayNumber>();
}

namespace {

// Of a week of whoever has no planning: what his contract has, and what was told.
struct SemaineDuContrat {
    Periode jours;                 // those to pay
    double prevue = 0, faites = 0; // of the whole week
    double aPayer = 0, payees = 0; // of those days
    bool estDite = false, estAbsent = false;
};

SemaineDuContrat semaineDuContrat(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                                  const std::vector<F_GHRSAL>& dits, DayNumber lundi, Periode jours)
{
    const Periode toute{lundi, DonneDimancheDeLaSemaine(lundi)};
    SemaineDuContrat semaine{{std::max(toute.debut, jours.debut), std::min(toute.fin, jours.fin)}};
    for (const DayNumber jour : joursDe(toute)) {
        const double duJour = prevues.employe(jour);
        semaine.prevue += duJour;
        semaine.aPayer += contient(semaine.jours, jour) ? duJour : 0;
    }
    for (const F_GHRSAL& e : dits) {
        const bool isHere =
            e.EV_PeriodeDebut <= semaine.jours.fin && e.EV_PeriodeFin >= semaine.jours.debut;
        const bool isWork = countsAsWork(contexte, e);
        const double heures = isWork && contient(toute, e.EV_PeriodeDebut) ? valeurEvenement(e) : 0;
        semaine.estDite |= isHere;
        semaine.estAbsent |= isHere && !isWork;
        semaine.faites += heures;
        semaine.payees += isHere ? heures : 0;
    }
    return semaine;
}

} // namespace

std::vector<Periode> semainesImpayeesSansPointage(ContexteEvaluation& contexte, Periode jours)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    if (!fiche.FP_GHR_CodePAM.isBlank() || estIntermittent(fiche) ||
        estUnExtra(*contexte.donnees, fiche))
        return {};
    const DayNumber premierLundi = DonneLundiDeLaSemaine(jours.debut);
    const Periode semaines{premierLundi, DonneDimancheDeLaSemaine(jours.fin)};
    const std::vector<F_GHRSAL> dits = joursDits(contexte, semaines);
    jours = jusquASonTerme(
        fiche, dits, {std::max(jours.debut, fiche.FP_Societe_.DateDEmbauche.get()), jours.fin});
    const HeuresPrevues prevues(contexte, semaines);
    constexpr double most = 0.8;
    std::vector<Periode> muettes;
    double manquantes = 0, enPlus = 0;
    int autres = 0, entieres = 0;
    for (DayNumber lundi = premierLundi; lundi <= jours.fin; lundi = addDays(lundi, DaysInAWeek)) {
        const SemaineDuContrat semaine = semaineDuContrat(contexte, prevues, dits, lundi, jours);
        // Of the two months that a week may have, the one with its middle tells it.
        const bool isOfThese = contient(semaine.jours, addDays(lundi, 2));
        if (semaine.estDite) {
            enPlus += std::max(0.0, semaine.payees - semaine.aPayer);
            autres += !semaine.estAbsent;
            entieres += !semaine.estAbsent && semaine.payees >= most * semaine.aPayer;
        } else if (isOfThese && semaine.aPayer > 0 && semaine.faites < semaine.prevue / 2 &&
                   postesTravailles(contexte, semaine.jours).empty()) {
            manquantes += semaine.aPayer;
            muettes.push_back(semaine.jours);
        }
    }
    const bool comesEachWeek = 2 * entieres >= autres && enPlus < manquantes / 2;
    return comesEachWeek ? muettes : std::vector<Periode>();
}

} // namespace ravo
