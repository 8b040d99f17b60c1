#include "core/payroll/calculation/kept_ceiling.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/calculation/closed_stoppages.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/kept_days.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

namespace ravo {
namespace {

constexpr double usualMonth = 30000; // thousandths of days: the plan rounds its numbers
constexpr double thousandths = 1000;
constexpr double decided = 0.001; // which the plan adds where the law decides

int joursDuMois(DayNumber jour)
{
    return daysBetween(DonneDebutDeMois(jour), DonneFinDeMois(jour)) + 1;
}

// How much of each day he was away.
using Jours = std::map<DayNumber, double>;

double surTrenteJours(const Jours& jours, Periode periode)
{
    double total = 0;
    for (const auto& [jour, part] : jours)
        total += contient(periode, jour) ? part * usualMonth / joursDuMois(jour) : 0;
    return total;
}

Periode datesDe(const F_GHRSAL& e)
{
    return {e.EV_PeriodeDebut, e.EV_PeriodeFin};
}

// One that gives back days of rest alone has no hours either.
bool retient(const F_GHRSAL& e)
{
    return !isGivenBack(e) && e.EV_TypeDeLaFicheDOrigine != OrigineEvenement::Regularisation;
}

bool estUnJourDe(const std::vector<F_GHRSAL>& evenements, DayNumber jour)
{
    return std::ranges::any_of(
        evenements, [=](const F_GHRSAL& e) { return retient(e) && contient(datesDe(e), jour); });
}

// Without those that were told again since, as another kind of stoppage. The last ones told come
// first.
std::vector<F_GHRSAL> selonLeDernierMot(const std::vector<F_GHRSAL>& evenements)
{
    std::vector<F_GHRSAL> retenus;
    for (const F_GHRSAL& e : evenements) {
        const auto isToldAgain = [&](DayNumber jour) { return estUnJourDe(retenus, jour); };
        if (retient(e) && !std::ranges::all_of(joursDe(datesDe(e)), isToldAgain))
            retenus.push_back(e);
    }
    return retenus;
}

// A doctor may let him work some hours of each day. Who went home ill was there that day.
double partAbsente(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    constexpr double almostAll = 0.9;
    const Periode jours = datesDe(e);
    const double prevues =
        HeuresPrevues(contexte, jours).somme(jours, HeuresPrevues::CommeLesAutresJours);
    const double absentes = prevues - Absence(contexte, e).heuresDesJoursFaits();
    const double part = absentes > 0 ? valeurEvenement(e) / absentes : 1;
    return part >= almostAll ? 1 : jours.debut == jours.fin ? 0 : part;
}

// Of the days of these stoppages, as they are known now, those that the law has nobody pay.
Jours joursNonPayes(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements)
{
    const std::vector<F_GHRSAL> retenus = selonLeDernierMot(evenements);
    const std::vector<ArretConnu> arrets = arretsConnus(contexte.fichiers);
    Jours jours;
    for (const F_GHRSAL& e : retenus | std::views::reverse) {
        const double part = partAbsente(contexte, e);
        for (const DayNumber jour : joursDe(datesDe(e))) {
            if (std::ranges::any_of(arrets, [=](const ArretConnu& arret) {
                    const auto [debut, fin] = arret.jours;
                    return contient({debut, fin == 0 ? DateSansFin : fin}, jour);
                }))
                jours[jour] = part;
        }
    }
    for (const JoursMaintenus& each : joursDusEnTout(contexte, retenus)) {
        for (const DayNumber jour : std::views::keys(each.parJour))
            jours.erase(jour);
    }
    return jours;
}

// The closed payslips whose stoppages the open one goes on with, or corrects, with all that they
// had: each may have settled one before it.
struct Passe {
    std::vector<F_GHRSAL> evenements = {}; // the last ones first
    double sansSalaire = 0;                // what they have taken off the ceiling
    std::set<DayNumber> gardes = {};       // the days that somebody chose to keep
};

// Of a payslip whose salary was kept otherwise than the law asks for, or not at all.
double sansSalaireAutrement(const BulletinPaye& paye,
                            const std::function<double(const char*)>& cumul)
{
    const double arrets = cumul("J_ARRETS"), tous = arrets + cumul("J_SANSOLDE");
    if (arrets == 0 || tous == 0)
        return 0;
    const double perdus =
        (tous - cumul("J_PASSES")) * usualMonth / joursDuMois(paye.affectation.HA_FinPaiement) +
        cumul("J_PAS_PLAF") * thousandths;
    return perdus * (arrets - cumul("J_MAINTIEN")) / tous;
}

Passe passeDe(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& ici, Periode annee,
              const std::vector<F_GHRSAL>& clos = {})
{
    const std::vector<ArretConnu> arrets = arretsConnus(contexte.fichiers);
    // Days of rest that turn out to be none of a stoppage have no event of their own.
    DayNumber debut = ici.empty() ? annee.debut : DateSansFin;
    const auto goesBackTo = [&](const F_GHRSAL& e) {
        debut = std::min(debut, joursComptes(e).debut);
        for (const ArretConnu& arret : arrets) {
            const DayNumber fin = arret.jours.fin == 0 ? DateSansFin : arret.jours.fin;
            if (contient({arret.jours.debut, fin}, e.EV_PeriodeDebut))
                debut = std::min(debut, arret.jours.debut);
        }
    };
    std::ranges::for_each(ici, goesBackTo);
    std::ranges::for_each(clos, goesBackTo);
    std::vector<F_GHRSAL> evenements = arretsDejaPayes(contexte);
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {annee.debut, contexte.finPeriode});
    Passe passe;
    for (const BulletinPaye& paye : paie.bulletins() | std::views::reverse) {
        const Periode payes = joursDe(paye);
        if (payes.fin < debut || isRepris(paye.affectation))
            break;
        const auto cumul = [&](const char* code) {
            const auto value = paye.cumuls.find(numeroDuCumul(contexte, code));
            return value == paye.cumuls.end() ? 0 : value->second;
        };
        std::vector<F_GHRSAL> siens;
        std::ranges::copy_if(evenements, std::back_inserter(siens),
                             [&](const F_GHRSAL& e) { return contient(payes, e.EV_DateValidite); });
        std::ranges::for_each(siens, goesBackTo);
        const double selonLaLoi = cumul("J_PLAF_SS");
        passe.sansSalaire +=
            selonLaLoi != 0 ? selonLaLoi - decided : sansSalaireAutrement(paye, cumul);
        // They are the last ones of its stoppages, or all of them.
        const double maintenus = selonLaLoi == 0 ? cumul("J_MAINTIEN") : 0;
        int reste = maintenus > 0 && maintenus == cumul("J_ARRETS") ? DateSansFin : int(maintenus);
        for (const F_GHRSAL& e : siens | std::views::reverse) {
            for (DayNumber jour = e.EV_PeriodeFin;
                 retient(e) && jour >= e.EV_PeriodeDebut && reste > 0;
                 jour = addDays(jour, -1), --reste) {
                if (!estUnJourDe(ici, jour) && !estUnJourDe(passe.evenements, jour))
                    passe.gardes.insert(jour);
            }
        }
        std::ranges::copy(siens | std::views::reverse, std::back_inserter(passe.evenements));
    }
    std::erase_if(passe.evenements,
                  [&](const F_GHRSAL& e) { return estDUnArretAnnule(*contexte.donnees, e); });
    return passe;
}

struct JoursSansSalaire {
    double duMois = 0;
    double avant = 0;
};

JoursSansSalaire chercheLesJours(ContexteEvaluation& contexte)
{
    const Periode annee = SocieteCourante->DonnePAI().DonneDatesPeriode();
    std::vector<F_GHRSAL> ici = arretsDuBulletin(contexte);
    std::ranges::reverse(ici);
    const Passe passe = passeDe(contexte, ici, annee);
    std::vector<F_GHRSAL> tous = ici;
    std::ranges::copy(passe.evenements, std::back_inserter(tous));
    Jours jours = joursNonPayes(contexte, tous);
    for (const DayNumber jour : passe.gardes)
        jours.erase(jour);
    const DayNumber mois = DonneDebutDeMois(contexte.debutPeriode);
    Jours duMois = jours;
    std::erase_if(duMois, [&](const auto& each) { return !estUnJourDe(ici, each.first); });
    const double sien = surTrenteJours(duMois, {mois, contexte.finPeriode});
    return {sien, surTrenteJours(jours, annee) - passe.sansSalaire - sien};
}

} // namespace

double joursSansSalaire(ContexteEvaluation& contexte, Arrets mois)
{
    const bool isOpen = mois == Arrets::DuMois;
    if (!contexte.garderResultats()) {
        const JoursSansSalaire jours = chercheLesJours(contexte);
        return isOpen ? jours.duMois : jours.avant;
    }
    std::optional<JoursSansSalaire> found;
    const auto kept = [&](const char* key, double JoursSansSalaire::*jours) {
        return contexte.donnees->cache.value(key, [&] {
            if (!found)
                found = chercheLesJours(contexte);
            return std::optional((*found).*jours);
        });
    };
    const double duMois = kept("unpaid days of stoppages", &JoursSansSalaire::duMois);
    const double avant = kept("unpaid days of closed months", &JoursSansSalaire::avant);
    return isOpen ? duMois : avant;
}

std::vector<Periode> joursAuPlafond(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                                    const std::vector<Periode>& payes)
{
    if (jours.empty())
        return payes;
    F_RENSSAL present = *contexte.fiche;
    present.FP_Societe_.DateDepart = 0; // after which no day has hours
    const QScopedValueRollback employed(contexte.fiche, &present);
    std::vector<F_GHRSAL> siens = arretsDejaPayes(contexte);
    std::erase_if(siens, [&](const F_GHRSAL& e) {
        return e.EV_PeriodeFin < jours.front().debut || e.EV_PeriodeDebut > jours.back().fin;
    });
    if (siens.empty())
        return payes;
    const Passe passe =
        passeDe(contexte, {}, SocieteCourante->DonnePAI().DonneDatesPeriode(), siens);
    const Jours nonPayes = joursNonPayes(contexte, passe.evenements);
    const auto has = [](const std::vector<Periode>& periodes, DayNumber jour) {
        return std::ranges::any_of(periodes,
                                   [=](const Periode& each) { return contient(each, jour); });
    };
    std::vector<Periode> avec;
    for (const Periode& each : jours) {
        const HeuresPrevues prevues(contexte, each);
        for (const DayNumber jour : joursDe(each)) {
            // The days off that follow a stoppage are none of it.
            const bool isKept =
                passe.gardes.contains(jour) ||
                (estUnJourDe(siens, jour) ? !nonPayes.contains(jour)
                                          : prevues(jour, HeuresPrevues::CommeLesAutresJours) == 0);
            if (!isKept && !has(payes, jour))
                continue;
            if (avec.empty() || addDays(avec.back().fin, 1) != jour)
                avec.push_back({jour, jour});
            avec.back().fin = jour;
        }
    }
    return avec;
}

double partSansSalaireDeLAnPasse(ContexteEvaluation& contexte)
{
    const DayNumber annee = SocieteCourante->DonnePAI().DonneDatesPeriode().debut;
    const std::vector<F_GHRSAL> ici = arretsDuBulletin(contexte);
    double tous = 0, nonPayes = 0;
    for (const F_GHRSAL& e : ici) {
        for (const DayNumber jour : joursDe(datesDe(e)))
            tous += retient(e) && jour < annee;
    }
    for (const auto& [jour, part] : joursNonPayes(contexte, ici))
        nonPayes += jour < annee ? part : 0;
    return tous == 0 ? 0 : nonPayes / tous;
}

} // namespace ravo
