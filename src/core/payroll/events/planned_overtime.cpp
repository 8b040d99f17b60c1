#include "core/payroll/events/planned_overtime.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <functional>
#include <tuple>

namespace ravo {
namespace {

bool estCompte(const F_GHRSAL& e)
{
    return !isCancelled(e) && hasAny(e, {EtatEvenement::Impose, EtatEvenement::CompteEnHeuresSup});
}

// Whether somebody typed or clocked all that he worked: payslips count his overtime by themselves.
bool estPointe(ContexteEvaluation& contexte, std::vector<F_GHRSAL> evenements, Periode jours)
{
    const EvenementsACompter aCompter(contexte, jours);
    std::erase_if(evenements,
                  [&](const F_GHRSAL& e) { return e.EV_Valeur == 0 || !aCompter.contains(e); });
    return !evenements.empty() && std::ranges::none_of(evenements, estCommePrevu);
}

// Of these days, without those of a former stay.
std::vector<F_GHRSAL> evenementsDuSejour(ContexteEvaluation& contexte, Periode jours)
{
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
    std::erase_if(evenements, [=](const F_GHRSAL& e) {
        return (e.EV_PeriodeFin < embauche) != (jours.fin < embauche);
    });
    return evenements;
}

// Whether a run has paid the overtime of these weeks. It leaves that of a planning alone, unless
// somebody asks for it: it may have more hours than the contract by mistake, or because rest makes
// up for them.
enum class Sont { Comptees, Laissees, Inconnues };

Sont sontComptees(ContexteEvaluation& contexte, const HeuresSupPrevues::Comptees& semaines,
                  Periode mois)
{
    std::vector<F_GHRSAL> evenements = evenementsDuSejour(contexte, semaines.jours);
    if (std::ranges::any_of(evenements, estCompte))
        return Sont::Comptees;
    const double faites =
        heuresTravaillees(contexte, deSesSejours(contexte, evenements), semaines.jours).total;
    const bool ontDesHeuresSup = faites > semaines.prevues - semaines.heuresSup + NegligibleHours;
    return ontDesHeuresSup && semaines.jours.fin <= mois.fin ? Sont::Laissees : Sont::Inconnues;
}

// The rest of a period that he has in part, or that began elsewhere, leaves each of its weeks the
// planned hours.
bool sontToutesLesSiennes(ContexteEvaluation& contexte, const PeriodeReglee& reglee)
{
    if (periodiciteDe(*reglee.heuresSup).nbSemaines <= 1)
        return true;
    const DayNumber premier = premierJourRegleIci(*contexte.fiche);
    return (premier == 0 || DonneLundiDeLaSemaine(premier) <= reglee.jours.debut) &&
           estEntiere(contexte, *reglee.heuresSup, reglee.jours);
}

// A month that he is away for tells nothing: it goes as the last one in which he worked.
bool enAvaitAvantSonAbsence(ContexteEvaluation& contexte, Periode mois)
{
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    bool estAbsent = false;
    while (mois.debut > embauche && estAbsentChaqueJour(contexte, mois)) {
        estAbsent = true;
        mois = {AjouteMois(mois.debut, -1), addDays(mois.debut, -1)};
    }
    return estAbsent && !HeuresSupPrevues(contexte, mois).semaines().empty();
}

} // namespace

HeuresSupPrevues::HeuresSupPrevues(ContexteEvaluation& contexte, Periode jours, Semaines semaines)
    : fiche_(*contexte.fiche), lesquelles_(semaines)
{
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.debut)};
    if (contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire)
        return;
    const std::vector<F_GHRSAL> evenements = evenementsDuSejour(contexte, mois);
    if (std::ranges::none_of(evenements, estCompte) && !estPointe(contexte, evenements, mois) &&
        !enAvaitAvantSonAbsence(contexte, mois))
        return;
    const auto [fiche, groupe] =
        contexte.commeConnuAlors
            ? reglesAlors(contexte)
            : ReglesConnues{fiche_, parametresHeuresSup(*contexte.donnees, fiche_)};
    const DescripteurPeriodicite periodicite = periodiciteDe(groupe.heuresSup);
    if (periodicite.periodicite != Periodicite::Semaine || estUneMoyenneSurUnAn(periodicite))
        return;
    std::vector<PeriodeReglee> reglees;
    for (DayNumber jour = mois.debut; jour <= mois.fin; jour = addDays(reglees.back().jours.fin, 1))
        reglees.push_back(periodeReglee(fiche, groupe, jour));
    prevues_ = std::make_unique<HeuresPrevues>(
        contexte, Periode{reglees.front().jours.debut, reglees.back().jours.fin});
    if (contexte.commeConnuAlors && joursReplanifies(contexte).debut != 0)
        dernierConnu_ = fiche_.FP_Salaire_.DateDeCloture;
    const QScopedValueRollback known(contexte.evaluees, {});
    std::vector<Comptees> inconnues;
    bool sontLaissees = false;
    for (const PeriodeReglee& reglee : reglees) {
        if (heuresDUnSeulPlanning(*prevues_, reglee.jours))
            deuxPlannings_.push_back(reglee.jours);
        Comptees comptees{reglee.jours};
        for (const DayNumber jour : joursDe(reglee.jours))
            comptees.prevues += prevuesLe(jour);
        if (comptees.prevues <= 0 || !sontToutesLesSiennes(contexte, reglee))
            continue;
        comptees.heuresSup =
            comptees.prevues - std::max(heuresLegales(contexte, *reglee.heuresSup),
                                        heuresDuContrat(contexte, *reglee.heuresSup, reglee.jours));
        if (comptees.heuresSup <= NegligibleHours)
            continue;
        const Sont lesquelles = sontComptees(contexte, comptees, mois);
        sontLaissees |= lesquelles == Sont::Laissees;
        if (lesquelles != Sont::Laissees)
            (lesquelles == Sont::Comptees ? comptees_ : inconnues).push_back(comptees);
    }
    // A week that isn't over, or whose absences left no overtime, goes as the others of its month.
    if (!sontLaissees)
        std::ranges::copy(inconnues, std::back_inserter(comptees_));
}

HeuresSupPrevues::~HeuresSupPrevues() = default;

double HeuresSupPrevues::prevuesLe(DayNumber jour) const
{
    const DayNumber depart = fiche_.FP_Societe_.DateDepart;
    if (dernierConnu_ != 0 && jour > dernierConnu_ && (depart == 0 || jour <= depart))
        return prevues_->selonLePlanDu(dernierConnu_, jour);
    const auto prevues = [&](HeuresPrevues::Fetes fetes) {
        return lesquelles_ == Entieres ? prevues_->selonLePlanning(jour, fetes)
                                       : prevues_->employe(jour, fetes);
    };
    const bool sontGardees = luiPaieSesFeries(fiche_, jour) &&
                             std::ranges::none_of(deuxPlannings_, [=](const Periode& jours) {
                                 return contient(jours, jour);
                             });
    const double feriees = sontGardees ? prevues(HeuresPrevues::CommeLesAutresJours) -
                                             prevues(HeuresPrevues::MemeFermee)
                                       : 0;
    return std::max(0.0, prevues(HeuresPrevues::SansHeures) + feriees);
}

double HeuresSupPrevues::somme(Periode jours) const
{
    double heures = 0;
    for (const Comptees& each : comptees_) {
        for (const DayNumber jour : joursDe(
                 {std::max(jours.debut, each.jours.debut), std::min(jours.fin, each.jours.fin)}))
            heures += prevuesLe(jour) * each.heuresSup / each.prevues;
    }
    return heures;
}

namespace {

// Hours of the days that he was to work on.
double manqueesLe(const HeuresSupPrevues& prevues, const Absence& absence, DayNumber jour)
{
    return prevues.prevuesLe(jour) > 0 ? absence.nombreDuJour(jour) : 0;
}

bool reduitLesHeuresSup(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
    return nature && !isCancelled(e) && compteEnHeures(*contexte.donnees, *nature) &&
           !compteCommeTravail(*contexte.donnees, *nature);
}

// What earlier payslips have settled, then the first days.
bool precede(const F_GHRSAL& a, const F_GHRSAL& b)
{
    const auto rang = [](const F_GHRSAL& e) {
        return std::tuple(DonneDebutDeMois(e.EV_DateValidite), e.EV_PeriodeDebut.get(), e.IdGHrSal);
    };
    return rang(a) < rang(b);
}

// Calls `step` on each day of which the absence takes some, with what his week has lost before it.
void pourChaqueManque(ContexteEvaluation& contexte, const F_GHRSAL& absence, Periode jours,
                      const std::function<void(DayNumber, const HeuresSupPrevues::Comptees& semaine,
                                               double avant, double siennes)>& step)
{
    if (!reduitLesHeuresSup(contexte, absence))
        return;
    F_GHRSAL sienne = absence;
    const Periode comptes = joursComptes(absence);
    sienne.EV_PeriodeDebut = comptes.debut;
    sienne.EV_PeriodeFin = comptes.fin;
    jours = {std::max(jours.debut, comptes.debut), std::min(jours.fin, comptes.fin)};
    for (DayNumber debut = jours.debut; debut <= jours.fin;
         debut = addDays(DonneFinDeMois(debut), 1)) {
        const Periode duMois{debut, std::min(jours.fin, DonneFinDeMois(debut))};
        const HeuresSupPrevues prevues(contexte, duMois);
        for (const HeuresSupPrevues::Comptees& semaine : prevues.semaines()) {
            double prises = 0;
            for (const F_GHRSAL& autre :
                 evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                       contexte.salarie->SA_No_Salarie, semaine.jours)) {
                if (!reduitLesHeuresSup(contexte, autre) || arretRegularise(autre) != 0 ||
                    !precede(autre, absence))
                    continue;
                const Absence avant(contexte, autre);
                for (const DayNumber jour : joursDe(semaine.jours))
                    prises += manqueesLe(prevues, avant, jour);
            }
            const Absence ici(contexte, sienne);
            for (const DayNumber jour : joursDe(semaine.jours)) {
                const double avant = std::clamp(prises, 0.0, semaine.heuresSup);
                prises += manqueesLe(prevues, ici, jour);
                const double siennes = std::clamp(prises, 0.0, semaine.heuresSup) - avant;
                if (siennes != 0 && contient(duMois, jour))
                    step(jour, semaine, avant, siennes);
            }
        }
    }
}

} // namespace

std::map<DayNumber, double> heuresSupManquees(ContexteEvaluation& contexte, const F_GHRSAL& absence,
                                              Periode jours)
{
    std::map<DayNumber, double> manquees;
    pourChaqueManque(contexte, absence, jours,
                     [&](DayNumber jour, const HeuresSupPrevues::Comptees&, double,
                         double siennes) { manquees[jour] += siennes; });
    return manquees;
}

double heuresSupMajorees(ContexteEvaluation& contexte, const F_GHRSAL& absence, Periode jours)
{
    const double a10 = valueOrZero(contexte, "HS_FIN_10"); // in hotels and restaurants
    const double a25 = Loi::heuresParSemaine + Loi::heuresAuPremierTaux;
    double heures = 0;
    pourChaqueManque(
        contexte, absence, jours,
        [&](DayNumber, const HeuresSupPrevues::Comptees& semaine, double avant, double siennes) {
            const double semaines = std::round(
                (daysBetween(semaine.jours.debut, semaine.jours.fin) + 1.0) / DaysInAWeek);
            // What all hours up to there cost beyond the legal ones.
            const auto cout = [&](double faites) {
                const auto entre = [=](double debut, double fin) {
                    return std::clamp(faites, semaines * debut, semaines * fin) - semaines * debut;
                };
                const double fin10 = std::clamp(a10, Loi::heuresParSemaine, a25);
                return (entre(Loi::heuresParSemaine, fin10) * valueOrZero(contexte, "TX_HS10") +
                        entre(fin10, a25) * valueOrZero(contexte, "TX_HS25") +
                        std::max(0.0, faites - semaines * a25) * valueOrZero(contexte, "TX_HS50")) /
                       100;
            };
            const double reste = semaine.prevues - avant;
            heures += cout(reste) - cout(reste - siennes);
        });
    return heures;
}

double heuresSupDeLAbsence(ContexteEvaluation& contexte, const F_GHRSAL& absence, Periode jours)
{
    double heures = 0;
    for (const auto& [jour, siennes] : heuresSupManquees(contexte, absence, jours))
        heures += siennes;
    return heures;
}

double heuresSupManquees(ContexteEvaluation& contexte, Periode jours)
{
    double heures = 0;
    for (const F_GHRSAL& absence : evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                         contexte.salarie->SA_No_Salarie, jours)) {
        for (const auto& [jour, siennes] : heuresSupManquees(contexte, absence, jours))
            heures += siennes;
    }
    return heures;
}

double heuresSupDesAbsencesPayees(ContexteEvaluation& contexte, Periode jours)
{
    double heures = 0;
    for (const F_GHRSAL& absence : evenementsConnus(contexte, jours, PostesConnus::QuandPayes))
        heures += heuresSupDeLAbsence(contexte, absence, jours);
    return heures;
}

std::map<DayNumber, double> heuresSupHorsDuSejour(ContexteEvaluation& contexte, Periode jours)
{
    std::map<DayNumber, double> heures;
    for (DayNumber debut = jours.debut; debut <= jours.fin;
         debut = addDays(DonneFinDeMois(debut), 1)) {
        const Periode mois{DonneDebutDeMois(debut), DonneFinDeMois(debut)};
        const HeuresSupPrevues entieres(contexte, mois, HeuresSupPrevues::Entieres);
        const HeuresSupPrevues siennes(contexte, mois);
        for (const HeuresSupPrevues::Comptees& semaine : entieres.semaines()) {
            // The rest of a week that goes on after it is of the next month's salary.
            const Periode ici{std::max(semaine.jours.debut, mois.debut),
                              std::min(semaine.jours.fin, mois.fin)};
            const auto horsDuSejour = [&](DayNumber jour) {
                return entieres.prevuesLe(jour) - siennes.prevuesLe(jour);
            };
            double dehors = 0;
            for (const DayNumber jour : joursDe(ici))
                dehors += horsDuSejour(jour);
            const double perdues = entieres.somme(ici) - siennes.somme(ici);
            for (const DayNumber jour : joursDe(ici)) {
                if (const double sien = horsDuSejour(jour); sien > 0 && contient(jours, jour))
                    heures[jour] += sien / dehors * perdues;
            }
        }
    }
    return heures;
}

} // namespace ravo
