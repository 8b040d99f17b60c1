#include "core/payroll/calculation/kept_days.h"

#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/seniority.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace ravo {
namespace {

constexpr int monthsOfAYear = 12;

// The whole years that he had been there when he stopped working.
int anciennete(const F_RENSSAL& fiche, DayNumber arret)
{
    const DayNumber debut = debutDeLAnciennete(fiche);
    int annees = 0;
    while (debut != 0 && AjouteMois(debut, monthsOfAYear * (annees + 1)) <= arret)
        ++annees;
    // Whoever came back has the months of his stays, and not those since the first of them.
    const int mois = int(fiche.FP_Conges_.AncienneteSociete) + 1;
    return std::min(annees, mois / monthsOfAYear);
}

// The days at 90 % of the salary, which as many at two thirds follow.
int joursDus(int annees)
{
    return annees < 1 ? 0
                      : std::min(Loi::joursMaintenusAuPlus,
                                 Loi::joursMaintenus + Loi::joursMaintenusEnPlus *
                                                           ((annees - 1) / Loi::anneesPourEnPlus));
}

// Of the hours of that day, the part that the stoppages of the payslip took: a doctor may let him
// work the others. Those that were typed have no dates.
double partPerdue(const std::map<DayNumber, AbsenceDuJour>& absences, DayNumber jour,
                  double prevues)
{
    const auto absence = absences.find(jour);
    return prevues <= 0 || absence == absences.end()
               ? 1
               : std::clamp(absence->second.heures / prevues, 0.0, 1.0);
}

// Stoppages that follow each other are one, whatever their causes, with the days of rest between.
std::optional<ShortString<10>> motifDuJour(DonneesDePaie& donnees, const ArretConnu& arret,
                                           const std::vector<F_GHRSAL>& evenements, DayNumber jour)
{
    if (evenements.empty())
        return arret.motif;
    for (const F_GHRSAL& e : evenements) {
        if (valeurEvenement(e) >= 0 && contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour))
            return motifDeLArret(donnees, e);
    }
    return std::nullopt;
}

} // namespace

std::vector<ArretConnu> separeDesNaissances(const std::vector<ArretConnu>& arrets)
{
    std::vector<ArretConnu> separes;
    for (const ArretConnu& arret : arrets) {
        const DayNumber malade = arret.apresNaissance;
        if (malade == 0) {
            separes.push_back(arret);
            continue;
        }
        separes.push_back({{arret.jours.debut, addDays(malade, -1)}, arret.motifNaissance});
        separes.push_back({{malade, arret.jours.fin}, arret.motif});
    }
    return separes;
}

std::vector<ArretConnu> arretsAMaintenir(ContexteEvaluation& contexte)
{
    return separeDesNaissances(arretsConnus(contexte.fichiers));
}

// Seasonal and intermittent workers have no right to it (article L1226-1), however many seasons add
// up. His contract of that day decides.
int joursDus(const F_RENSSAL& fiche, DayNumber arret)
{
    const int jours = joursDus(anciennete(fiche, arret));
    const F_RENSSAL alors = jours == 0 ? fiche : ficheAuJour(fiche, arret);
    return estSaisonnier(alors) || estIntermittent(alors) ? 0 : jours;
}

int attenteDe(DonneesDePaie& donnees, const ShortString<10>& motif)
{
    constexpr const char* onTheWay = "4";
    const F_TAB* entree = donnees.entreeDeTable(TypeTable::MotifAbsence, motif);
    return causeDeLArret(donnees, motif) == CauseDArret::AccidentDuTravail &&
                   entree->TA_CodeBilanSocial != onTheWay
               ? 0
               : joursDAttente;
}

std::vector<std::pair<ArretConnu, Periode>> arretsRetenus(const std::vector<ArretConnu>& arrets,
                                                          std::vector<F_GHRSAL> evenements,
                                                          Periode periode)
{
    const bool isTyped = evenements.empty();
    std::erase_if(evenements, [](const F_GHRSAL& e) { return valeurEvenement(e) < 0; });
    std::vector<std::pair<ArretConnu, Periode>> retenus;
    const ArretConnu* passe = nullptr;
    for (const ArretConnu& arret : arrets) {
        const DayNumber fin = arret.jours.fin == 0 ? DateSansFin : arret.jours.fin;
        Periode jours{std::max(arret.jours.debut, periode.debut), std::min(fin, periode.fin)};
        if (!evenements.empty()) {
            jours = {DateSansFin, PremierJour};
            for (const F_GHRSAL& e : evenements) {
                if (!contient({arret.jours.debut, fin}, e.EV_PeriodeDebut))
                    continue;
                jours.debut = std::min(jours.debut, e.EV_PeriodeDebut.get());
                jours.fin = std::max(jours.fin, e.EV_PeriodeFin.get());
            }
        }
        if (jours.debut <= jours.fin)
            retenus.emplace_back(arret, jours);
        else if (fin < periode.debut)
            passe = &arret;
    }
    if (retenus.empty() && isTyped && passe)
        retenus.emplace_back(*passe, passe->jours);
    return retenus;
}

// Hours that were typed only tell whether some are those of an accident.
int attenteDe(ContexteEvaluation& contexte, const ArretConnu& arret,
              const std::vector<F_GHRSAL>& evenements)
{
    if (evenements.empty())
        return valueOrZero(contexte, "H_ACCIDENT") > 0 ? 0 : joursDAttente;
    const DayNumber fin = arret.jours.fin == 0 ? DateSansFin : arret.jours.fin;
    int days = joursDAttente;
    for (const F_GHRSAL& e : evenements) {
        if (valeurEvenement(e) >= 0 && contient({arret.jours.debut, fin}, e.EV_PeriodeDebut))
            days =
                std::min(days, attenteDe(*contexte.donnees, motifDeLArret(*contexte.donnees, e)));
    }
    return days;
}

double ventesParHeure(ContexteEvaluation& contexte, DayNumber jour)
{
    // Days that are learnt late have those of the year before their own month, as leave has.
    const DayNumber mois = jour < contexte.debutPeriode ? DonneDebutDeMois(jour) : DayNumber(0);
    const QScopedValueRollback then(contexte.moisDesConges,
                                    std::optional(ContexteEvaluation::MoisDesConges{mois}));
    const QScopedValueRollback known(contexte.evaluees, {});
    const double duMois = valueOf(contexte, "MAINT_VENT").value_or(0);
    const double heures = duMois == 0 ? 0 : heuresDuSalaire(contexte, jour);
    return duMois == 0 ? 0 : duMois / (heures > 0 ? heures : contratConvenu(contexte, jour).heures);
}

bool isForABirth(ContexteEvaluation& contexte, const ArretConnu& arret)
{
    return causeDeLArret(*contexte.donnees, arret.motif) == CauseDArret::Naissance;
}

DroitAuMaintien droitAuMaintien(ContexteEvaluation& contexte, const std::vector<ArretConnu>& arrets,
                                DayNumber premier, int wait)
{
    const DayNumber aYearBefore = AjouteMois(premier, -monthsOfAYear);
    DroitAuMaintien droit{.due = joursDus(*contexte.fiche, premier), .since = -wait};
    for (const ArretConnu& arret : arrets) {
        const auto [debut, fin] = arret.jours;
        const int itsWait = attenteDe(*contexte.donnees, arret.motif);
        if (debut < premier && fin >= aYearBefore && !isForABirth(contexte, arret) &&
            joursDus(*contexte.fiche, debut) > 0)
            droit.since +=
                std::max(0, daysBetween(std::max(debut, aYearBefore), fin) + 1 - itsWait);
    }
    droit.fin = addDays(premier, 2 * droit.due - droit.since - 1);
    return droit;
}

namespace {

// What he was to have in an hour of that month beside its price and its premiums: the firm goes on
// working the overtime that these stoppages take (article D1226-7).
double autresGainsParHeure(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
                           DayNumber jour)
{
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    double perdues = 0, heures = 0;
    for (const F_GHRSAL& e : evenements)
        perdues += heuresSupPerdues(contexte, e, mois);
    if (perdues != 0) {
        for (const AbsenceDuJour& absence :
             std::views::values(retenuParJour(contexte, evenements, mois)))
            heures += absence.heures;
    }
    return ventesParHeure(contexte, jour) + (heures > 0 ? perdues / heures : 0);
}

// What gives back the hours of a closed payslip takes none from those that count in their place.
std::vector<F_GHRSAL> sansLesCorrigees(std::vector<F_GHRSAL> evenements)
{
    std::erase_if(evenements,
                  [](const F_GHRSAL& e) { return estUneCorrection(e) && valeurEvenement(e) < 0; });
    return evenements;
}

// Adds the days of that stoppage that these are due for. Events tell what each of them withheld.
void addJours(ContexteEvaluation& contexte, const std::vector<ArretConnu>& arrets,
              const ArretConnu& arret, const Periode& retenus, int wait,
              const std::vector<F_GHRSAL>& evenements, std::vector<JoursMaintenus>& maintenus)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const DayNumber premier = arret.jours.debut;
    const DroitAuMaintien droit = droitAuMaintien(contexte, arrets, premier, wait);
    const DayNumber debut = std::max(retenus.debut, addDays(premier, wait));
    const DayNumber fin = std::min(retenus.fin, droit.fin);
    if (droit.due == 0 || debut > fin || (evenements.empty() && isForABirth(contexte, arret)) ||
        travailleEnPartie(contexte, premier))
        return;
    const DayNumber connue = arret.jours.fin == 0 ? droit.fin : arret.jours.fin;
    const Periode tous{addDays(premier, wait), std::min(connue, droit.fin)};
    const HeuresPrevues prevues(contexte, {debut, fin});
    const auto absences = retenuParJour(contexte, sansLesCorrigees(evenements), {debut, fin});
    JoursMaintenus* jours = nullptr;
    double autres = 0;
    for (const DayNumber jour : joursDe({debut, fin})) {
        const auto motif = motifDuJour(donnees, arret, evenements, jour);
        const CauseDArret cause = motif ? causeDeLArret(donnees, *motif) : CauseDArret::Naissance;
        // An accident doesn't have the days of an illness beside it kept before the eighth.
        const bool waits =
            motif && !evenements.empty() && daysBetween(premier, jour) < attenteDe(donnees, *motif);
        if (waits || cause == CauseDArret::Naissance) {
            jours = nullptr;
            continue;
        }
        const double part = daysBetween(premier, jour) + droit.since < droit.due
                                ? Loi::partMaintenue
                                : Loi::partMaintenueEnsuite;
        const bool enPartie = (jours && jours->enPartie) || travailleEnPartie(contexte, jour);
        const bool paysMore = cause == CauseDArret::AccidentDuTravail &&
                              jour == addDays(premier, Loi::joursDeLaPremierePart);
        if (!jours || jours->part != part || jours->enPartie != enPartie || jours->cause != cause ||
            paysMore)
            jours =
                &maintenus.emplace_back(arret, cause, Periode{jour, jour}, part, enPartie, tous);
        jours->jours.fin = jour;
        if (jour == debut || jour == DonneDebutDeMois(jour))
            autres = autresGainsParHeure(contexte, evenements, jour);
        const double heures = heuresDuPrix(prevues(jour, HeuresPrevues::CommeLesAutresJours));
        const double sienne = part * partPerdue(absences, jour, heures);
        jours->parJour[jour] = {heures * sienne,
                                (majorationsPrevues(contexte, {jour, jour}) + heures * autres) *
                                    sienne};
    }
}

} // namespace

std::vector<JoursMaintenus> joursMaintenus(ContexteEvaluation& contexte,
                                           const std::vector<ArretConnu>& arrets,
                                           const std::vector<F_GHRSAL>& evenements, Periode periode)
{
    std::vector<JoursMaintenus> maintenus;
    for (const auto& [arret, retenus] : arretsRetenus(arrets, evenements, periode))
        addJours(contexte, arrets, arret, retenus, attenteDe(contexte, arret, evenements),
                 evenements, maintenus);
    return maintenus;
}

std::vector<JoursMaintenus> joursMaintenus(ContexteEvaluation& contexte, const ArretConnu& arret)
{
    const ArretConnu dernier = separeDesNaissances({arret}).back();
    const auto [debut, fin] = dernier.jours;
    std::vector<JoursMaintenus> maintenus;
    addJours(contexte, arretsAMaintenir(contexte), dernier, {debut, fin == 0 ? DateSansFin : fin},
             attenteDe(*contexte.donnees, dernier.motif), {}, maintenus);
    return maintenus;
}

} // namespace ravo
