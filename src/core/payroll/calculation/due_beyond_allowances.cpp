#include "core/payroll/calculation/due_beyond_allowances.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/kept_hours_price.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/uneven_year.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <ranges>
#include <set>

namespace ravo {
namespace {

constexpr int monthsOfAYear = 12, aWeek = 7;

} // namespace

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

double primesParEuro(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const double salaire = valueOrZero(contexte, "ABS_SALAIR");
    if (salaire <= 0)
        return 0;
    double primes = 0;
    for (const F_CST_RUBRIQUE& each : donnees.rubriquesSommees("PRIME_BASE")) {
        const F_RUB* rubrique = donnees.rubrique(each.CRB_CodeRubrique);
        if (!rubrique || !LigneBulletin(*contexte.bulletin, *rubrique).estActive())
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

namespace {

// On average, a day's premiums for Sundays, public holidays and nights, and its sales, which the
// allowances count too: a few days may be all of rest.
double autresGainsParJour(ContexteEvaluation& contexte, const JoursMaintenus& each,
                          double heuresParJour)
{
    constexpr int untilShiftsComeRound = 12 * aWeek; // in two, three, four or six weeks
    const DayNumber debut = DonneLundiDeLaSemaine(each.arret.jours.debut);
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    Periode jours{debut, addDays(debut, untilShiftsComeRound - 1)};
    if (depart >= each.jours.fin)
        jours.fin = std::min(jours.fin, depart);
    return majorationsPrevues(contexte, jours) / (daysBetween(jours.debut, jours.fin) + 1) +
           heuresParJour * ventesParHeure(contexte, each.jours.debut);
}

// The allowances may pay more than what is due for some days, which takes nothing from the others.
// Both are compared as a whole year has them: an hour of a month with few shifts is a dear one.
bool areAboveTheirAllowances(ContexteEvaluation& contexte, const JoursMaintenus& each,
                             const PrixDesHeures& prix, double primes)
{
    constexpr double monthsOfADay = monthsOfAYear / 365.0;
    const ContratDuJour contrat = contratConvenu(contexte, each.jours.debut);
    const auto indemnites = indemnitesDe(contexte, each);
    if (contrat.heures <= 0 || !indemnites || *indemnites <= 0)
        return true;
    const double duContrat = salaireDuMois(contrat);
    // That of the payslip may have been typed.
    const double duMois = duContrat > 0 ? duContrat : prix(each.jours.debut) * contrat.heures;
    const double parJour = *indemnites / (each.nombre() * each.part);
    const double salaire = duMois * monthsOfADay * (1 + primes);
    return salaire > parJour ||
           salaire + autresGainsParJour(contexte, each, contrat.heures * monthsOfADay) > parJour;
}

} // namespace

void removePaidByAllowances(ContexteEvaluation& contexte, std::vector<JoursMaintenus>& maintenus,
                            const PrixDesHeures& prix)
{
    const double primes = maintenus.empty() ? 0 : primesParEuro(contexte);
    std::erase_if(maintenus, [&](const JoursMaintenus& each) {
        return !areAboveTheirAllowances(contexte, each, prix, primes);
    });
}

double resteDesAutresBulletins(ContexteEvaluation& contexte,
                               const std::vector<JoursMaintenus>& maintenus, double primes)
{
    double reste = 0;
    std::set<DayNumber> vus;
    for (const JoursMaintenus& each : maintenus) {
        if (!vus.insert(each.arret.jours.debut).second)
            continue;
        const auto isHere = [&](DayNumber jour) {
            return std::ranges::any_of(
                maintenus, [=](const JoursMaintenus& ici) { return contient(ici.jours, jour); });
        };
        const HeuresPrevues prevues(contexte, each.tous);
        const double indemnite = indemnitesDe(contexte, each).value_or(0) / each.nombre();
        for (const DayNumber jour : joursDe(each.tous)) {
            if (isHere(jour))
                continue;
            const double heures = heuresDuPrix(prevues(jour, HeuresPrevues::CommeLesAutresJours));
            const double salaire =
                heures == 0 ? 0 : heures * prixDeLHeure(contexte, jour) * (1 + primes);
            reste += each.part * (salaire + majorationsPrevues(contexte, {jour, jour})) - indemnite;
        }
    }
    return reste;
}

bool mayBeNotDue(ContexteEvaluation& contexte, const JoursMaintenus& jours)
{
    constexpr int twoWeeks = 2 * aWeek;
    return !jours.enPartie && (daysBetween(jours.tous.debut, jours.tous.fin) + 1 < twoWeeks ||
                               aUneSemaineLibre(contexte, jours.tous));
}

namespace {

// By how much their allowances exceed what is kept of these days; below 0, by how much they don't.
double manqueDe(ContexteEvaluation& contexte, JoursMaintenus maintenus, Periode jours,
                double primes, const std::function<double(DayNumber)>& prix)
{
    maintenus.jours = jours;
    double manque = indemnitesDe(contexte, maintenus).value_or(0);
    for (const DayNumber jour : joursDe(jours)) {
        const JourMaintenu& maintenu = maintenus.parJour.at(jour);
        manque -= maintenu.heures * prix(jour) * (1 + primes) + maintenu.majorations;
    }
    return manque;
}

// The same of the other days that this stoppage has in that month: their payslip had them.
double manqueDesAutresJours(ContexteEvaluation& contexte, const ArretConnu& arret, Periode mois,
                            const std::vector<DayNumber>& ici, double primes)
{
    const auto prix = [&](DayNumber jour) { return prixDeLHeure(contexte, jour); };
    std::vector<JoursMaintenus> tous = joursMaintenus(contexte, arret);
    removePaidByAllowances(contexte, tous, PrixDesHeures(contexte, {}, prix(mois.debut)));
    double manque = 0;
    for (const JoursMaintenus& each : tous) {
        for (const DayNumber jour : std::views::keys(each.parJour)) {
            if (contient(mois, jour) && !each.enPartie && std::ranges::count(ici, jour) == 0)
                manque += manqueDe(contexte, each, {jour, jour}, primes, prix);
        }
    }
    return manque;
}

} // namespace

std::map<DayNumber, double> manqueAuxIndemnites(ContexteEvaluation& contexte,
                                                const std::vector<JoursMaintenus>& maintenus,
                                                const PrixDesHeures& prix, bool withOthers)
{
    struct Mois {
        const JoursMaintenus* maintenus = nullptr;
        std::vector<DayNumber> jours = {};
        double manque = 0;
    };
    std::map<std::pair<DayNumber, DayNumber>, Mois> parMois; // of each stoppage
    const double primes = maintenus.empty() ? 0 : primesParEuro(contexte);
    for (const JoursMaintenus& each : maintenus) {
        for (DayNumber debut = each.jours.debut; !each.enPartie && debut <= each.jours.fin;) {
            const Periode jours{debut, std::min(each.jours.fin, DonneFinDeMois(debut))};
            Mois& mois = parMois[{each.arret.jours.debut, DonneDebutDeMois(debut)}];
            mois.maintenus = &each;
            mois.manque += manqueDe(contexte, each, jours, primes, std::cref(prix));
            std::ranges::copy(joursDe(jours), std::back_inserter(mois.jours));
            debut = addDays(jours.fin, 1);
        }
    }
    std::map<DayNumber, double> parJour;
    for (const auto& [cle, mois] : parMois) {
        const Periode duMois{cle.second, DonneFinDeMois(cle.second)};
        const Periode& tous = mois.maintenus->tous;
        const int nombre =
            daysBetween(std::max(tous.debut, duMois.debut), std::min(tous.fin, duMois.fin)) + 1;
        const double autres =
            withOthers && nombre > int(mois.jours.size())
                ? manqueDesAutresJours(contexte, mois.maintenus->arret, duMois, mois.jours, primes)
                : 0;
        const double manque = std::max(0.0, mois.manque + autres) - std::max(0.0, autres);
        for (const DayNumber jour : mois.jours)
            parJour[jour] = manque / double(mois.jours.size());
    }
    return parJour;
}

} // namespace ravo
