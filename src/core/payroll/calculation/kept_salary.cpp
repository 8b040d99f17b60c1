#include "core/payroll/calculation/kept_salary.h"

#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <map>
#include <ranges>

namespace ravo {
namespace {

constexpr int monthsOfAYear = 12, weeksOfAYear = 52;

// The whole years that he had been there when he stopped working.
int anciennete(const F_RENSSAL& fiche, DayNumber arret)
{
    const auto& presence = fiche.FP_Societe_;
    const DayNumber debut =
        presence.DateAnciennete != 0 ? presence.DateAnciennete : presence.DateDEmbauche;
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

int attenteDe(CauseDArret cause)
{
    return cause == CauseDArret::AccidentDuTravail ? 0 : 7;
}

// The days of each stoppage that a payslip withheld by these events. Hours that were typed have
// none: they are of its period or, learnt once their month was closed, of the last stoppage before.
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

// Days in a row of one stoppage, that the same part of his salary is due for.
struct JoursMaintenus {
    ArretConnu arret;
    Periode jours;
    double part = 0;
    bool enPartie = false; // he works some hours of each day
    HeuresMaintenues parJour = {};

    int nombre() const { return daysBetween(jours.debut, jours.fin) + 1; }
};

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

std::vector<JoursMaintenus> joursMaintenus(ContexteEvaluation& contexte,
                                           const std::vector<F_GHRSAL>& evenements, Periode periode,
                                           DelaiDeMaintien attente)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const std::vector<ArretConnu> arrets = arretsConnus(contexte.fichiers);
    // Maternity and paternity have benefits alone.
    const auto isForABirth = [&](const ArretConnu& arret) {
        return causeDeLArret(donnees, arret.motif) == CauseDArret::Naissance;
    };
    // The days that those of the last twelve months were due (article D1226-4)
    const auto before = [&](DayNumber premier) {
        const DayNumber since = AjouteMois(premier, -monthsOfAYear);
        int days = 0;
        for (const ArretConnu& arret : arrets) {
            const auto [debut, fin] = arret.jours;
            const int wait = attenteDe(causeDeLArret(donnees, arret.motif));
            if (debut < premier && fin >= since && !isForABirth(arret) &&
                joursDus(anciennete(*contexte.fiche, debut)) > 0)
                days += std::max(0, daysBetween(std::max(debut, since), fin) + 1 - wait);
        }
        return days;
    };
    // A birth may follow an illness, as one stoppage.
    const bool illForAWeek =
        valueOrZero(contexte, "H_MAL_ORD") >
        CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat) * monthsOfAYear / weeksOfAYear;
    const int wait = attente == DelaiDeMaintien::Aucune ? 0 : attenteDe(CauseDArret::Maladie);

    std::vector<JoursMaintenus> maintenus;
    for (const auto& [arret, retenus] : arretsRetenus(arrets, evenements, periode)) {
        const DayNumber premier = arret.jours.debut;
        const int due = joursDus(anciennete(*contexte.fiche, premier));
        const int since = before(premier) - wait;
        const DayNumber debut = std::max(retenus.debut, addDays(premier, wait));
        const DayNumber fin = std::min(retenus.fin, addDays(premier, 2 * due - since - 1));
        if (due == 0 || debut > fin || (!illForAWeek && isForABirth(arret)) ||
            travailleEnPartie(contexte, premier))
            continue;
        const HeuresPrevues prevues(contexte, {debut, fin});
        const auto absences = absencesParJour(contexte, evenements, {debut, fin});
        JoursMaintenus* jours = nullptr;
        for (const DayNumber jour : joursDe({debut, fin})) {
            const double part = daysBetween(premier, jour) + since < due
                                    ? Loi::partMaintenue
                                    : Loi::partMaintenueEnsuite;
            const bool enPartie = (jours && jours->enPartie) || travailleEnPartie(contexte, jour);
            if (!jours || jours->part != part || jours->enPartie != enPartie)
                jours = &maintenus.emplace_back(arret, Periode{jour, jour}, part, enPartie);
            jours->jours.fin = jour;
            const double heures = prevues(jour, HeuresPrevues::CommeLesAutresJours);
            const double sienne = part * partPerdue(absences, jour, heures);
            jours->parJour[jour] = {heures * sienne,
                                    majorationsPrevues(contexte, {jour, jour}) * sienne};
        }
    }
    return maintenus;
}

std::optional<double> indemnitesDe(ContexteEvaluation& contexte, const JoursMaintenus& jours)
{
    if (jours.enPartie) // they depend on what he earns
        return 0;
    return indemnitesJournalieres(contexte, causeDeLArret(*contexte.donnees, jours.arret.motif),
                                  jours.arret.jours.debut, jours.jours);
}

std::optional<double> indemnitesDe(ContexteEvaluation& contexte,
                                   const std::vector<JoursMaintenus>& maintenus)
{
    double total = 0;
    for (const JoursMaintenus& each : maintenus) {
        const auto siennes = indemnitesDe(contexte, each);
        if (!siennes)
            return std::nullopt;
        total += *siennes;
    }
    return total;
}

// The allowances may pay more than what is due for some days, which takes nothing from the others.
// Both are compared as a whole week has them: a few days may be all of rest.
bool areAboveTheirAllowances(ContexteEvaluation& contexte, const JoursMaintenus& each,
                             double prixDeLHeure)
{
    constexpr double daysOfAYear = 365;
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const auto indemnites = indemnitesDe(contexte, each);
    if (contrat <= 0 || !indemnites || *indemnites <= 0)
        return true;
    double salaire =
        each.nombre() * each.part * prixDeLHeure * contrat * monthsOfAYear / daysOfAYear;
    for (const JourMaintenu& jour : std::views::values(each.parJour))
        salaire += jour.majorations;
    return salaire > *indemnites;
}

void removePaidByAllowances(ContexteEvaluation& contexte, std::vector<JoursMaintenus>& maintenus,
                            double prixDeLHeure)
{
    std::erase_if(maintenus, [&](const JoursMaintenus& each) {
        return !areAboveTheirAllowances(contexte, each, prixDeLHeure);
    });
}

} // namespace

double majorationsPrevues(ContexteEvaluation& contexte, Periode jours)
{
    constexpr struct {
        int ponderation;
        const char* compte;
        const char* taux;
    } majorations[] = {{101, "DIM_COMPTE", "TX_DIMANCH"},
                       {102, "FER_COMPTE", "TX_FERIE"},
                       {103, "NUI_COMPTE", "TX_NUIT"}};
    double heures = 0;
    for (const auto& [ponderation, compte, taux] : majorations) {
        if (valueOf(contexte, compte).value_or(0) != 0)
            heures += heuresPeseesPrevues(contexte, ponderation, jours) *
                      valueOf(contexte, taux).value_or(0) / 100;
    }
    return heures == 0 ? 0 : heures * valueOf(contexte, "TAUX_HOR").value_or(0);
}

MaintienLegal maintienLegal(ContexteEvaluation& contexte, Periode periode, DelaiDeMaintien attente)
{
    const double retenues = valueOrZero(contexte, "H_MALADIE");
    if (retenues == 0)
        return {};
    // It may give back more than it withholds; hours that are typed below 0 withhold nothing.
    const std::vector<F_GHRSAL> evenements = arretsDuBulletin(contexte);
    if (retenues < 0 && evenements.empty())
        return {};
    std::vector<JoursMaintenus> maintenus = joursMaintenus(contexte, evenements, periode, attente);
    const std::optional<double> perdu = valueOf(contexte, "MAINT_PERD");
    if (perdu)
        removePaidByAllowances(contexte, maintenus, *perdu / retenues);
    if (maintenus.empty())
        return {};
    MaintienLegal maintien{.arret = maintenus.front().arret.jours.debut};
    double heures = 0, majorations = 0;
    for (const JoursMaintenus& each : maintenus) {
        maintien.jours += each.nombre();
        maintien.enPartie |= each.enPartie;
        for (const JourMaintenu& jour : std::views::values(each.parJour)) {
            heures += jour.heures;
            majorations += jour.majorations;
        }
    }
    maintien.salaire = ArrondiDecimales(contexte.decimales.montant,
                                        perdu.value_or(0) * heures / retenues + majorations);
    if (perdu)
        maintien.indemnites = indemnitesDe(contexte, maintenus);
    return maintien;
}

HeuresMaintenues heuresMaintenues(ContexteEvaluation& contexte,
                                  const std::vector<F_GHRSAL>& evenements, DelaiDeMaintien attente,
                                  double prixDeLHeure)
{
    std::vector<JoursMaintenus> maintenus =
        joursMaintenus(contexte, evenements, {PremierJour, contexte.finPeriode}, attente);
    removePaidByAllowances(contexte, maintenus, prixDeLHeure);
    HeuresMaintenues heures;
    for (const JoursMaintenus& each : maintenus)
        heures.insert(each.parJour.begin(), each.parJour.end());
    return heures;
}

DayNumber debutDuMaintienLegal(ContexteEvaluation& contexte, const ArretConnu& arret)
{
    const CauseDArret cause = causeDeLArret(*contexte.donnees, arret.motif);
    const DayNumber debut = arret.jours.debut;
    return cause == CauseDArret::Naissance || joursDus(anciennete(*contexte.fiche, debut)) == 0
               ? DayNumber(0)
               : addDays(debut, attenteDe(cause));
}

const F_RUB* rubriqueDuMaintien(DonneesDePaie& donnees)
{
    const auto& maintien = donnees.rubriquesSommees("ABS_MAINTI");
    return maintien.empty() ? nullptr : donnees.rubrique(maintien[0].CRB_CodeRubrique);
}

namespace {

DelaiDeMaintien attenteDuBulletin(ContexteEvaluation& contexte)
{
    return valueOrZero(contexte, "H_ACCIDENT") > 0 ? DelaiDeMaintien::Aucune
                                                   : DelaiDeMaintien::UneSemaine;
}

MaintienLegal maintienDuBulletin(ContexteEvaluation& contexte)
{
    return maintienLegal(contexte, {contexte.debutPeriode, contexte.finPeriode},
                         attenteDuBulletin(contexte));
}

// The payslip has the line of allowances that go with a part of the salary.
bool estGardeEnPartie(ContexteEvaluation& contexte)
{
    const F_RUB* enPartie = contexte.donnees->rubrique(Rubrique::IndemnitesBrutesEnPartie);
    return enPartie && LigneBulletin(*contexte.bulletin, *enPartie).estActive();
}

} // namespace

double maintienDeLaLoi(ContexteEvaluation& contexte)
{
    const double rendu = maintienRendu(contexte).salaire;
    if (!estGardeEnPartie(contexte))
        return -rendu;
    const MaintienLegal du = maintienDuBulletin(contexte);
    return (du.complement() > 0 ? du.salaire : 0) - rendu;
}

double maintienPropose(ContexteEvaluation& contexte)
{
    return estGardeEnPartie(contexte) ? maintienDeLaLoi(contexte)
                                      : valueOrZero(contexte, "MAINT_PERD");
}

double indemnitesDuMaintien(ContexteEvaluation& contexte, int rubrique)
{
    const F_RUB* salaire = rubriqueDuMaintien(*contexte.donnees);
    if (!salaire)
        return 0;
    const LigneBulletin ligne(*contexte.bulletin, *salaire);
    if (!ligne.estActive())
        return 0;
    constexpr Element montant = Element::MontantSalarial;
    const Operand& saisie = ligne.operande(montant);
    const Operand& tape = saisie.isEntered() ? saisie : operandeDeRubrique(*salaire, montant);
    const auto rendues = [&] { return maintienRendu(contexte).indemnites; };
    if (tape.isCode()) {
        const MaintienLegal du = maintienDuBulletin(contexte);
        return (du.complement() > 0 ? du.indemnites.value_or(0) : 0) - rendues();
    }
    if (!tape.isTyped() || tape.value() == 0)
        return 0;
    const std::vector<JoursMaintenus> maintenus =
        joursMaintenus(contexte, arretsDuBulletin(contexte),
                       {contexte.debutPeriode, contexte.finPeriode}, attenteDuBulletin(contexte));
    if (!maintenus.empty()) {
        // Who keeps more than the law asks for keeps it for all these days.
        const MaintienLegal du = maintienDuBulletin(contexte);
        const bool isTheLaws = du.complement() > 0 && tape.value() <= du.salaire;
        return (isTheLaws ? du.indemnites : indemnitesDe(contexte, maintenus)).value_or(0) -
               rendues();
    }
    const double reprises = rendues();
    return reprises != 0 ? -reprises : indemnitesEstimees(contexte, rubrique);
}

} // namespace ravo
