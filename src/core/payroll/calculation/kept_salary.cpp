#include "core/payroll/calculation/kept_salary.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/kept_hours_price.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/seniority.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/planned_hours.h"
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

// Seasonal and intermittent workers have no right to it (article L1226-1), however many seasons add
// up. His contract of that day decides.
int joursDus(const F_RENSSAL& fiche, DayNumber arret)
{
    const int jours = joursDus(anciennete(fiche, arret));
    const F_RENSSAL alors = jours == 0 ? fiche : ficheAuJour(fiche, arret);
    return estSaisonnier(alors) || estIntermittent(alors) ? 0 : jours;
}

constexpr int aWeek = 7;

// Before the salary is kept, in days. An accident on the way to work has those of an illness.
int attenteDe(DonneesDePaie& donnees, const ShortString<10>& motif)
{
    constexpr const char* onTheWay = "4";
    const F_TAB* entree = donnees.entreeDeTable(TypeTable::MotifAbsence, motif);
    return causeDeLArret(donnees, motif) == CauseDArret::AccidentDuTravail &&
                   entree->TA_CodeBilanSocial != onTheWay
               ? 0
               : aWeek;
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

// What the law has the employer pay of a day.
struct JourMaintenu {
    double heures = 0;
    double majorations = 0; // in euros
};

// Days in a row of one stoppage, that the same part of his salary is due for.
struct JoursMaintenus {
    ArretConnu arret;
    CauseDArret cause; // of these days: an illness may go on as a maternity
    Periode jours;
    double part = 0;
    bool enPartie = false;   // he works some hours of each day
    bool uneSemaine = false; // or more, with those of other payslips
    std::map<DayNumber, JourMaintenu> parJour = {};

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

// An accident is kept from its first day, though an illness may stand on the same payslip. Hours
// that were typed only tell whether some are those of an accident.
int attenteDe(ContexteEvaluation& contexte, const ArretConnu& arret,
              const std::vector<F_GHRSAL>& evenements)
{
    if (evenements.empty())
        return valueOrZero(contexte, "H_ACCIDENT") > 0 ? 0 : aWeek;
    const DayNumber fin = arret.jours.fin == 0 ? DateSansFin : arret.jours.fin;
    int days = aWeek;
    for (const F_GHRSAL& e : evenements) {
        if (valeurEvenement(e) >= 0 && contient({arret.jours.debut, fin}, e.EV_PeriodeDebut))
            days =
                std::min(days, attenteDe(*contexte.donnees, motifDeLArret(*contexte.donnees, e)));
    }
    return days;
}

// What the commissions of the year before come to in an hour of that month: nobody sells while he
// is ill. His leave has the same.
double ventesParHeure(ContexteEvaluation& contexte, DayNumber jour)
{
    const double duMois = valueOf(contexte, "MAINT_VENT").value_or(0);
    const double heures = duMois == 0 ? 0 : heuresDuSalaire(contexte, jour);
    return duMois == 0 ? 0 : duMois / (heures > 0 ? heures : contratConvenu(contexte, jour).heures);
}

// Maternity and paternity have benefits alone.
bool isForABirth(ContexteEvaluation& contexte, const ArretConnu& arret)
{
    return causeDeLArret(*contexte.donnees, arret.motif) == CauseDArret::Naissance;
}

// How long the law has the employer keep the salary of a stoppage.
struct DroitAuMaintien {
    int due = 0;       // days at the first part, and as many at the second
    int since = 0;     // of them, those that were over on the first day, less the days to wait
    DayNumber fin = 0; // the last day
};

// The days that those of the last twelve months were due come off (article D1226-4).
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

// Stoppages that follow each other are one, whatever their causes, with the days of rest between.
std::optional<CauseDArret> causeDuJour(DonneesDePaie& donnees, const ArretConnu& arret,
                                       const std::vector<F_GHRSAL>& evenements, DayNumber jour)
{
    if (evenements.empty())
        return causeDeLArret(donnees, arret.motif);
    for (const F_GHRSAL& e : evenements) {
        if (valeurEvenement(e) >= 0 && contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour))
            return causeDeLArret(donnees, motifDeLArret(donnees, e));
    }
    return std::nullopt;
}

std::vector<JoursMaintenus> joursMaintenus(ContexteEvaluation& contexte,
                                           const std::vector<ArretConnu>& arrets,
                                           const std::vector<F_GHRSAL>& evenements, Periode periode)
{
    std::vector<JoursMaintenus> maintenus;
    for (const auto& [arret, retenus] : arretsRetenus(arrets, evenements, periode)) {
        const DayNumber premier = arret.jours.debut;
        const int wait = attenteDe(contexte, arret, evenements);
        const DroitAuMaintien droit = droitAuMaintien(contexte, arrets, premier, wait);
        const DayNumber debut = std::max(retenus.debut, addDays(premier, wait));
        const DayNumber fin = std::min(retenus.fin, droit.fin);
        if (droit.due == 0 || debut > fin || (evenements.empty() && isForABirth(contexte, arret)) ||
            travailleEnPartie(contexte, premier))
            continue;
        const DayNumber connue = arret.jours.fin == 0 ? droit.fin : arret.jours.fin;
        const bool uneSemaine =
            daysBetween(addDays(premier, wait), std::min(connue, droit.fin)) + 1 >= aWeek;
        const HeuresPrevues prevues(contexte, {debut, fin});
        const auto absences = retenuParJour(contexte, evenements, {debut, fin});
        JoursMaintenus* jours = nullptr;
        double ventes = 0;
        for (const DayNumber jour : joursDe({debut, fin})) {
            const auto cause = causeDuJour(*contexte.donnees, arret, evenements, jour);
            if (!cause || cause == CauseDArret::Naissance) {
                jours = nullptr;
                continue;
            }
            const double part = daysBetween(premier, jour) + droit.since < droit.due
                                    ? Loi::partMaintenue
                                    : Loi::partMaintenueEnsuite;
            const bool enPartie = (jours && jours->enPartie) || travailleEnPartie(contexte, jour);
            if (!jours || jours->part != part || jours->enPartie != enPartie ||
                jours->cause != cause)
                jours = &maintenus.emplace_back(arret, *cause, Periode{jour, jour}, part, enPartie,
                                                uneSemaine);
            jours->jours.fin = jour;
            if (jour == debut || jour == DonneDebutDeMois(jour))
                ventes = ventesParHeure(contexte, jour);
            const double heures = heuresDuPrix(prevues(jour, HeuresPrevues::CommeLesAutresJours));
            const double sienne = part * partPerdue(absences, jour, heures);
            jours->parJour[jour] = {heures * sienne,
                                    (majorationsPrevues(contexte, {jour, jour}) + heures * ventes) *
                                        sienne};
        }
    }
    return maintenus;
}

std::optional<double> indemnitesDe(ContexteEvaluation& contexte, const JoursMaintenus& jours)
{
    if (jours.enPartie) // they depend on what he earns
        return 0;
    return indemnitesJournalieres(contexte, jours.cause, jours.arret.jours.debut, jours.jours);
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

bool hasLine(ContexteEvaluation& contexte, int item)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(item);
    return rubrique && LigneBulletin(*contexte.bulletin, *rubrique).estActive();
}

// Monthly bonuses follow the salary, what is kept of it too: the allowances, which count them, are
// compared with both. Their lines come after that of the kept salary, so what they pay isn't known.
double primesParEuro(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const double salaire = valueOrZero(contexte, "ABS_SALAIR");
    if (salaire <= 0)
        return 0;
    double primes = 0;
    for (const F_CST_RUBRIQUE& each : donnees.rubriquesSommees("PRIME_BASE")) {
        const F_RUB* rubrique = donnees.rubrique(each.CRB_CodeRubrique);
        if (!rubrique || !hasLine(contexte, rubrique->RU_Rubrique))
            continue;
        const Operand& own = LigneBulletin(*contexte.bulletin, *rubrique).operande(Element::Base);
        primes += CALCCST_CalculUneConstante(
            contexte, own.isEntered()
                          ? own
                          : operandeParDefaut(donnees, contexte.fiche->FP_Salaire_.BulletinModele,
                                              *rubrique, Element::Base));
    }
    return std::max(0.0, primes) * valueOrZero(contexte, "PART_OUVRE") / salaire;
}

// The allowances may pay more than what is due for some days, which takes nothing from the others.
// Both are compared as a whole week has them: a few days may be all of rest.
bool areAboveTheirAllowances(ContexteEvaluation& contexte, const JoursMaintenus& each,
                             const PrixDesHeures& prix, double primes)
{
    constexpr double daysOfAYear = 365;
    const double contrat = contratConvenu(contexte, each.jours.debut).heures;
    const auto indemnites = indemnitesDe(contexte, each);
    if (contrat <= 0 || !indemnites || *indemnites <= 0)
        return true;
    double salaire = each.nombre() * each.part * prix(each.jours.debut) * contrat * monthsOfAYear /
                     daysOfAYear * (1 + primes);
    for (const JourMaintenu& jour : std::views::values(each.parJour))
        salaire += jour.majorations;
    return salaire > *indemnites;
}

void removePaidByAllowances(ContexteEvaluation& contexte, std::vector<JoursMaintenus>& maintenus,
                            const PrixDesHeures& prix)
{
    const double primes = maintenus.empty() ? 0 : primesParEuro(contexte);
    std::erase_if(maintenus, [&](const JoursMaintenus& each) {
        return !areAboveTheirAllowances(contexte, each, prix, primes);
    });
}

} // namespace

MaintienLegal maintienLegal(ContexteEvaluation& contexte, Periode periode)
{
    if (!aDesArrets(contexte))
        return {};
    const double retenues = valueOrZero(contexte, "H_MALADIE");
    // It may give back more than it withholds; hours that are typed below 0 withhold nothing.
    const std::vector<F_GHRSAL> evenements = arretsDuBulletin(contexte);
    if (retenues <= 0 && evenements.empty())
        return {};
    std::vector<JoursMaintenus> maintenus =
        joursMaintenus(contexte, arretsConnus(contexte.fichiers), evenements, periode);
    const std::optional<double> perdu = valueOf(contexte, "MAINT_PERD");
    const PrixDesHeures prix(contexte, evenements, perdu && retenues > 0 ? *perdu / retenues : 0);
    if (perdu)
        removePaidByAllowances(contexte, maintenus, prix);
    if (maintenus.empty())
        return {};
    MaintienLegal maintien{.arret = maintenus.front().arret.jours.debut};
    double salaire = 0;
    for (const JoursMaintenus& each : maintenus) {
        maintien.jours += each.nombre();
        maintien.enPartie |= each.enPartie;
        maintien.uneSemaine |= each.uneSemaine;
        maintien.desLePremierJour |= attenteDe(*contexte.donnees, each.arret.motif) == 0;
        for (const auto& [jour, maintenu] : each.parJour) {
            salaire += maintenu.heures * prix(jour) + maintenu.majorations;
            maintien.majorations += maintenu.majorations;
        }
    }
    // Days of rest go with those before them.
    maintien.uneSemaine |= salaire == 0 && salaireDejaMaintenu(contexte).combien != Maintenu::Non;
    maintien.oublie = maintienOublie(contexte);
    maintien.salaire =
        ArrondiDecimales(contexte.decimales.montant, salaire) + maintien.oublie.salaire;
    maintien.primesParEuro = primesParEuro(contexte);
    if (perdu)
        maintien.indemnites = indemnitesDe(contexte, maintenus);
    if (maintien.indemnites)
        *maintien.indemnites += maintien.oublie.indemnites;
    return maintien;
}

std::map<DayNumber, double> maintienParJour(ContexteEvaluation& contexte,
                                            const std::vector<F_GHRSAL>& evenements,
                                            double prixMoyen)
{
    std::vector<JoursMaintenus> maintenus =
        joursMaintenus(contexte, arretsDAlors(contexte, evenements), evenements,
                       {PremierJour, contexte.finPeriode});
    const PrixDesHeures prix(contexte, evenements, prixMoyen);
    removePaidByAllowances(contexte, maintenus, prix);
    std::map<DayNumber, double> parJour;
    for (const JoursMaintenus& each : maintenus) {
        for (const auto& [jour, maintenu] : each.parJour)
            parJour[jour] = maintenu.heures * prix(jour) + maintenu.majorations;
    }
    return parJour;
}

DayNumber debutDuMaintienLegal(ContexteEvaluation& contexte, const ArretConnu& arret)
{
    const CauseDArret cause = causeDeLArret(*contexte.donnees, arret.motif);
    const DayNumber debut = arret.jours.debut;
    return cause == CauseDArret::Naissance || joursDus(*contexte.fiche, debut) == 0
               ? DayNumber(0)
               : addDays(debut, attenteDe(*contexte.donnees, arret.motif));
}

const F_RUB* rubriqueDuMaintien(DonneesDePaie& donnees)
{
    const auto& maintien = donnees.rubriquesSommees("ABS_MAINTI");
    return maintien.empty() ? nullptr : donnees.rubrique(maintien[0].CRB_CodeRubrique);
}

namespace {

MaintienLegal maintienDuBulletin(ContexteEvaluation& contexte)
{
    return maintienLegal(contexte, {contexte.debutPeriode, contexte.finPeriode});
}

// The payslip has the line of allowances that go with a part of the salary.
bool estGardeEnPartie(ContexteEvaluation& contexte)
{
    return hasLine(contexte, Rubrique::IndemnitesBrutesEnPartie);
}

// With an older plan the salary has what somebody types beside what he lost of it, and on the
// payslips that follow the first.
bool isTypedBeyondTheLoss(ContexteEvaluation& contexte)
{
    return !contexte.donnees->BSEL_D_LitConstante("MAINT_VENT");
}

// Beside his salary, what he would have had for Sundays, public holidays and nights, and for his
// sales.
double autresGainsPerdus(ContexteEvaluation& contexte)
{
    if (isTypedBeyondTheLoss(contexte))
        return 0;
    double gains = 0;
    for (const F_GHRSAL& e : arretsDuBulletin(contexte)) {
        const double heures = valeurEvenement(e); // below 0: he worked, and has them on their lines
        const Periode jours = joursComptes(e);
        const HeuresPrevues parJour(contexte, jours);
        double prevues = 0;
        for (const DayNumber jour : joursDe(jours))
            prevues += heuresDuPrix(parJour(jour, HeuresPrevues::CommeLesAutresJours));
        gains += heures * ventesParHeure(contexte, jours.debut) +
                 (prevues > 0 ? majorationsPrevues(contexte, jours) *
                                    std::clamp(heures / prevues, -1.0, 1.0)
                              : 0);
    }
    return gains;
}

double salaireEntier(ContexteEvaluation& contexte)
{
    return valueOrZero(contexte, "MAINT_PERD") + autresGainsPerdus(contexte);
}

// His salary was kept whole so far, or he had the lines of a whole one before he was ever ill, and
// the law asks for a part of it on each day of the payslip, or he is on leave for a birth, whose
// end is known. Later on somebody has to say what is due.
bool resteEntier(ContexteEvaluation& contexte)
{
    if (isTypedBeyondTheLoss(contexte) || !hasLine(contexte, Rubrique::IndemnitesBrutes))
        return false;
    if (!maintienRendu(contexte).enEntier) {
        if (valueOrZero(contexte, "H_MALADIE") <= 0 && !aDesReposSeuls(contexte))
            return false;
        const SalaireDejaMaintenu avant = salaireDejaMaintenu(contexte);
        if (avant.combien != Maintenu::EnEntier && !avant.premierArret)
            return false;
    }
    const std::vector<F_GHRSAL> evenements = arretsDuBulletin(contexte);
    const std::vector<ArretConnu> arrets = arretsConnus(contexte.fichiers);
    const auto retenus =
        arretsRetenus(arrets, evenements, {contexte.debutPeriode, contexte.finPeriode});
    return !retenus.empty() && std::ranges::all_of(retenus, [&](const auto& each) {
        const auto& [arret, jours] = each;
        const DroitAuMaintien droit = droitAuMaintien(contexte, arrets, arret.jours.debut,
                                                      attenteDe(contexte, arret, evenements));
        return isForABirth(contexte, arret) || (droit.due > 0 && jours.fin <= droit.fin);
    });
}

} // namespace

double maintienDeLaLoi(ContexteEvaluation& contexte)
{
    if (!aDesArrets(contexte))
        return 0;
    const bool enPartie = estGardeEnPartie(contexte);
    if (!enPartie && resteEntier(contexte))
        return salaireEntier(contexte);
    const double rendu = maintienRendu(contexte).salaire;
    if (!enPartie)
        return -rendu;
    const MaintienLegal du = maintienDuBulletin(contexte);
    return (du.estDu() ? du.salaire : 0) - rendu;
}

double indemnitesSansPerte(ContexteEvaluation& contexte, int rubrique)
{
    const bool areDue = (aUnArretReclasse(contexte) && maintienRendu(contexte).enEntier) ||
                        (aDesArrets(contexte) && aDesReposSeuls(contexte) &&
                         !estGardeEnPartie(contexte) && resteEntier(contexte));
    return areDue ? indemnitesDesArrets(contexte, rubrique) : 0;
}

double maintienPropose(ContexteEvaluation& contexte)
{
    return estGardeEnPartie(contexte) ? maintienDeLaLoi(contexte) : salaireEntier(contexte);
}

namespace {

// What the line of the kept salary has: an amount, or the constant that proposes it. Nothing when
// the payslip has no such line.
std::optional<Operand> maintienSaisi(ContexteEvaluation& contexte)
{
    const F_RUB* rubrique = rubriqueDuMaintien(*contexte.donnees);
    if (!rubrique)
        return std::nullopt;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    if (!ligne.estActive())
        return std::nullopt;
    constexpr Element montant = Element::MontantSalarial;
    const Operand& saisie = ligne.operande(montant);
    return saisie.isEntered() ? saisie : operandeDeRubrique(*rubrique, montant);
}

} // namespace

double majorationsMaintenues(ContexteEvaluation& contexte)
{
    const std::optional<Operand> saisi = maintienSaisi(contexte);
    if (!saisi || !saisi->isCode() || !aDesArrets(contexte))
        return 0;
    if (!estGardeEnPartie(contexte))
        return autresGainsPerdus(contexte);
    const MaintienLegal du = maintienDuBulletin(contexte);
    return (du.estDu() ? du.majorations : 0) - maintienRendu(contexte).majorations;
}

double indemnitesDuMaintien(ContexteEvaluation& contexte, int rubrique)
{
    const std::optional<Operand> saisi = maintienSaisi(contexte);
    if (!saisi)
        return 0;
    const Operand& tape = *saisi;
    const auto rendues = [&] { return maintienRendu(contexte).indemnites; };
    if (tape.isCode()) {
        if (!contexte.donnees->BSEL_D_LitConstante("MAINT_DU")) // that plan proposes all of it
            return 0;
        const MaintienLegal du = maintienDuBulletin(contexte);
        return (du.estDu() ? du.indemnites.value_or(0) : 0) - rendues();
    }
    if (!tape.isTyped() || tape.value() == 0)
        return 0;
    const std::vector<JoursMaintenus> maintenus =
        joursMaintenus(contexte, arretsConnus(contexte.fichiers), arretsDuBulletin(contexte),
                       {contexte.debutPeriode, contexte.finPeriode});
    int jours = 0;
    for (const JoursMaintenus& each : maintenus)
        jours += each.nombre();
    if (joursTapes(contexte).value_or(jours) != jours)
        return indemnitesEstimees(contexte, rubrique) - rendues();
    if (!maintenus.empty()) {
        // Who keeps more than the law asks for keeps it for all these days.
        const MaintienLegal du = maintienDuBulletin(contexte);
        const bool isTheLaws = du.estDu() && tape.value() <= du.salaire;
        return (isTheLaws ? du.indemnites : indemnitesDe(contexte, maintenus)).value_or(0) -
               rendues();
    }
    const double reprises = rendues();
    return reprises != 0 ? -reprises : indemnitesEstimees(contexte, rubrique);
}

} // namespace ravo
