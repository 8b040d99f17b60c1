#include "core/payroll/calculation/salary_kept_before.h"

#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <array>
#include <map>
#include <ranges>

namespace ravo {
namespace {

constexpr double negligible = 0.005;

double total(std::span<const BulletinPaye> bulletins, int rubrique, Element element)
{
    double sum = 0;
    for (const BulletinPaye& paye : bulletins) {
        if (const LignePayee* ligne = paye.ligne(rubrique))
            sum += ligne->valeurs[std::size_t(element)];
    }
    return sum;
}

double totalDe(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletins,
               const char* constante, Element element)
{
    double sum = 0;
    for (const F_CST_RUBRIQUE& each : donnees.rubriquesSommees(constante))
        sum += total(bulletins, each.CRB_CodeRubrique, element);
    return sum;
}

// A day of a stoppage, as a closed payslip withheld it.
struct JourRetenu {
    F_GHRSAL evenement;
    double heures = 0;
    double reste = 0;     // of them, those that no payslip gave back
    double rendue = 0;    // the part of the day that the open one gives back
    bool reprise = false; // and withholds again
};

using JoursRetenus = std::map<DayNumber, JourRetenu>;

JoursRetenus joursRetenusParJour(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& retenus)
{
    JoursRetenus jours;
    for (const F_GHRSAL& e : retenus) {
        for (const auto& [jour, absence] :
             retenuParJour(contexte, {e}, {e.EV_PeriodeDebut, e.EV_PeriodeFin}))
            jours.try_emplace(jour, e, absence.heures, absence.heures);
    }
    return jours;
}

// Its hours are those of the last days up to its own that are left of its stoppage. Days of rest
// among them go with them.
void rend(const F_GHRSAL& rendu, bool ici, JoursRetenus& jours)
{
    const bool anyNature = arretRegularise(rendu) != 0;
    const Periode siens = joursComptes(rendu);
    double heures = -valeurEvenement(rendu);
    double restantes = 0;
    for (const auto& [jour, retenu] : jours)
        restantes += contient(siens, jour) ? retenu.reste : 0;
    const bool areAll = heures > restantes - negligible;
    for (auto& [jour, retenu] : jours | std::views::reverse) {
        if (jour > siens.fin ||
            !(anyNature || retenu.evenement.NE_CodeNature == rendu.NE_CodeNature))
            continue;
        const bool named = (!anyNature || areAll) && contient(siens, jour);
        if (heures < negligible && !named)
            return;
        const double part = std::min(retenu.reste, heures);
        if (ici)
            retenu.rendue += retenu.heures > 0 ? part / retenu.heures : 1;
        retenu.reste -= part;
        heures -= part;
    }
}

struct Part {
    double rendue = 0, entiere = 0;

    void add(double valeur, double part)
    {
        rendue += valeur * part;
        entiere += valeur;
    }
    double value() const { return entiere > 0 ? rendue / entiere : 0; }
};

double prixMoyen(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletin)
{
    const double heures = totalDe(donnees, bulletin, "CP_ARRETS", Element::Nombre);
    return heures > 0 ? totalDe(donnees, bulletin, "CP_ARRETS", Element::MontantSalarial) / heures
                      : 1;
}

// Of what that payslip kept, the share of these days: the law keeps nothing for the first ones, and
// not the same part for all the others.
MaintienRendu renduDe(ContexteEvaluation& contexte, const BulletinPaye& paye,
                      const JoursRetenus& jours, const std::vector<F_GHRSAL>& retenus)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const std::span<const BulletinPaye> bulletin(&paye, 1);
    const auto ofThatPayslip = [&](const F_GHRSAL& e) {
        return contient({paye.affectation.HA_DebutPaiement, paye.affectation.HA_FinPaiement},
                        e.EV_DateValidite);
    };
    std::vector<F_GHRSAL> siens = retenus;
    std::erase_if(siens, std::not_fn(ofThatPayslip));
    if (siens.empty())
        return {};
    const bool isWhole = salaireMaintenu(donnees, bulletin) == Maintenu::EnEntier;
    const auto maintenues = isWhole
                                ? std::map<DayNumber, double>()
                                : maintienParJour(contexte, siens, prixMoyen(donnees, bulletin));
    Part salaire, indemnites;
    bool staysWhole = false;
    for (const auto& [jour, retenu] : jours) {
        if (!ofThatPayslip(retenu.evenement))
            continue;
        const auto maintenue = maintenues.find(jour);
        staysWhole |= isWhole && retenu.reprise;
        if (maintenues.empty())
            salaire.add(retenu.heures, isWhole && retenu.reprise ? 0 : retenu.rendue);
        else if (maintenue != maintenues.end())
            salaire.add(maintenue->second, retenu.rendue);
        if (maintenues.empty() || maintenue != maintenues.end())
            indemnites.add(1, retenu.rendue);
    }
    return {total(bulletin, rubriqueDuMaintien(donnees)->RU_Rubrique, Element::MontantSalarial) *
                salaire.value(),
            total(bulletin, Rubrique::IndemnitesBrutesEnPartie, Element::MontantSalarial) *
                indemnites.value(),
            staysWhole};
}

// The stoppages that closed payslips withheld, and what they gave back of them.
std::vector<F_GHRSAL> arretsDejaPayes(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    std::vector<F_GHRSAL> evenements =
        evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {PremierJour, contexte.finPeriode});
    const EvenementsPris pris(donnees, *contexte.fiche, contexte.finPeriode);
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return !nature || nature->NE_ArretsDeTravail == 0 || pris.prise(e) != Prise::DejaPayee;
    });
    return evenements;
}

} // namespace

Maintenu salaireMaintenu(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletins)
{
    constexpr Element montant = Element::MontantSalarial;
    constexpr double nearlyAll = 0.99; // of what they took, less what was given back of it
    const F_RUB* rubrique = rubriqueDuMaintien(donnees);
    const double kept = rubrique ? total(bulletins, rubrique->RU_Rubrique, montant) : 0;
    if (kept <= 0)
        return Maintenu::Non;
    const double lost = nearlyAll * (totalDe(donnees, bulletins, "CP_ARRETS", montant) -
                                     totalDe(donnees, bulletins, "CP_REGUL", montant));
    // With his premiums, a part may be more than the salary that he lost.
    return kept < lost || total(bulletins, Rubrique::IndemnitesBrutesEnPartie, montant) != 0
               ? Maintenu::EnPartie
               : Maintenu::EnEntier;
}

namespace {

// What the payslips of these days kept of what stoppages took from them.
Maintenu gardeEntre(ContexteEvaluation& contexte, Periode jours)
{
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, jours);
    return salaireMaintenu(*contexte.donnees, paie.bulletins());
}

// What the first payslip from that day on that kept anything kept: the stoppage may have gone on
// with some hours of work a day, or been learnt late.
Maintenu premierGardeDepuis(ContexteEvaluation& contexte, DayNumber jour)
{
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {jour, addDays(contexte.debutPeriode, -1)});
    for (const BulletinPaye& paye : paie.bulletins()) {
        const Maintenu kept = salaireMaintenu(*contexte.donnees, {&paye, 1});
        if (kept != Maintenu::Non)
            return kept;
    }
    return Maintenu::Non;
}

// How much of a stoppage the open payslip withholds: one may go on from days that closed payslips
// had, or be learnt now.
enum class Retenu { Rien, LaSuite, Tout };

Retenu retenuDe(const std::vector<F_GHRSAL>& retenus, const Periode& arret)
{
    DayNumber premier = DateSansFin;
    for (const F_GHRSAL& e : retenus) {
        if (valeurEvenement(e) >= 0 &&
            contient({arret.debut, arret.fin == 0 ? DateSansFin : arret.fin}, e.EV_PeriodeDebut))
            premier = std::min(premier, e.EV_PeriodeDebut.get());
    }
    return premier == DateSansFin  ? Retenu::Rien
           : premier > arret.debut ? Retenu::LaSuite
                                   : Retenu::Tout;
}

// The law has no salary kept after a birth: only what another one had tells what it has.
bool estUneNaissance(ContexteEvaluation& contexte)
{
    return std::ranges::all_of(std::array{"H_MAL_ORD", "H_ACCIDENT", "H_TRAJET"},
                               [&](const char* code) { return valueOrZero(contexte, code) <= 0; });
}

} // namespace

DayNumber dernierJourMaintenu(FileOwner& salarie, const BulletinPaye& paye)
{
    constexpr double roundings = 1.01;
    ContexteEvaluation contexte(salarie);
    DonneesDePaie& donnees = *contexte.donnees;
    const Periode jours{paye.affectation.HA_DebutPaiement, paye.affectation.HA_FinPaiement};
    EVT_InitContexteEvaluation(contexte, jours.fin, jours);
    std::vector<F_GHRSAL> retenus = evenementsDeLaPeriode(
        donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, {PremierJour, jours.fin});
    std::erase_if(retenus, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return !nature || nature->NE_ArretsDeTravail == 0 || valeurEvenement(e) < 0 ||
               !contient(jours, e.EV_DateValidite);
    });
    const F_RUB* rubrique = rubriqueDuMaintien(donnees);
    if (!rubrique || retenus.empty())
        return 0;
    const std::span<const BulletinPaye> bulletin(&paye, 1);
    const auto maintenus = maintienParJour(contexte, retenus, prixMoyen(donnees, bulletin));
    double due = 0;
    for (const double salaire : std::views::values(maintenus))
        due += salaire;
    const double kept = total(bulletin, rubrique->RU_Rubrique, Element::MontantSalarial);
    return maintenus.empty() || kept > due * roundings ? DayNumber(0) : maintenus.rbegin()->first;
}

SalaireDejaMaintenu salaireDejaMaintenu(ContexteEvaluation& contexte)
{
    const DayNumber debut = contexte.debutPeriode;
    const std::vector<F_GHRSAL> retenus = arretsDuBulletin(contexte);
    const bool ofABirth = estUneNaissance(contexte);
    bool isFirst = true;
    for (const ArretConnu& arret : arretsConnus(contexte.fichiers) | std::views::reverse) {
        const Periode& jours = arret.jours;
        const bool goesOn = jours.fin == 0 || jours.fin >= debut;
        const Retenu ici = retenuDe(retenus, jours);
        if (jours.debut >= debut || ici == Retenu::Tout)
            continue;
        if (goesOn)
            return {gardeEntre(contexte, {AjouteMois(debut, -1), addDays(debut, -1)})};
        if (jours.fin < AjouteMois(debut, -12))
            break;
        isFirst = false;
        if (travailleEnPartie(contexte, jours.debut) ||
            (ofABirth && causeDeLArret(*contexte.donnees, arret.motif) != CauseDArret::Naissance))
            continue;
        const Maintenu kept = premierGardeDepuis(contexte, DonneDebutDeMois(jours.debut));
        if (ici == Retenu::LaSuite)
            return {kept};
        if (kept == Maintenu::EnEntier)
            return {kept, jours.debut};
        if (kept == Maintenu::EnPartie) // what the law asks for, which each stoppage has its own of
            break;
    }
    return {.premierArret = isFirst};
}

namespace {

bool isGivenBack(const F_GHRSAL& e)
{
    return valeurEvenement(e) < 0;
}

} // namespace

bool aUnArretReclasse(ContexteEvaluation& contexte)
{
    if (!aDesArrets(contexte))
        return false;
    std::vector<F_GHRSAL> retenus = arretsDuBulletin(contexte);
    const auto rendus = std::ranges::stable_partition(retenus, std::not_fn(isGivenBack));
    return std::ranges::any_of(rendus, [&](const F_GHRSAL& rendu) {
        const Periode jours = joursComptes(rendu);
        return std::any_of(retenus.begin(), rendus.begin(), [&](const F_GHRSAL& e) {
            return e.EV_PeriodeDebut <= jours.fin && e.EV_PeriodeFin >= jours.debut;
        });
    });
}

bool recompteLaSuite(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    const auto suite = suiteDejaPayee(contexte, arret);
    const DayNumber ouvert = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    if (!suite || arret.ARR_DateDeFin >= ouvert ||
        gardeEntre(contexte, {DonneDebutDeMois(suite->ARR_DateDeDebut), addDays(ouvert, -1)}) ==
            Maintenu::EnEntier)
        return true;
    const DayNumber initial = arret.ARR_TypeDeFiche == Prolongation
                                  ? arret.ARR_DateDeDebutArretInitial.get()
                                  : DayNumber(0);
    return recompteArret(contexte, *suite, initial != 0 ? initial : arret.ARR_DateDeDebut.get());
}

double indemnitesReclassees(ContexteEvaluation& contexte, int rubrique)
{
    return aUnArretReclasse(contexte) && maintienRendu(contexte).enEntier
               ? indemnitesEstimees(contexte, rubrique)
               : 0;
}

MaintienRendu maintienRendu(ContexteEvaluation& contexte)
{
    if (!aDesArrets(contexte) || !rubriqueDuMaintien(*contexte.donnees))
        return {};
    const std::vector<F_GHRSAL> ici = arretsDuBulletin(contexte);
    if (std::ranges::none_of(ici, isGivenBack))
        return {};
    std::vector<F_GHRSAL> retenus = arretsDejaPayes(contexte);
    const auto rendus = std::ranges::stable_partition(retenus, std::not_fn(isGivenBack));
    const std::vector<F_GHRSAL> avant(rendus.begin(), rendus.end());
    retenus.erase(rendus.begin(), rendus.end());
    JoursRetenus jours = joursRetenusParJour(contexte, retenus);
    for (const F_GHRSAL& e : avant)
        rend(e, false, jours);
    for (const F_GHRSAL& e : ici | std::views::filter(isGivenBack))
        rend(e, true, jours);
    for (auto& [jour, retenu] : jours) {
        retenu.reprise =
            retenu.rendue > 0 && std::ranges::any_of(ici, [&](const F_GHRSAL& e) {
                return !isGivenBack(e) && contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour);
            });
    }

    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {PremierJour, contexte.finPeriode});
    MaintienRendu rendu;
    for (const BulletinPaye& paye : paie.bulletins()) {
        if (salaireMaintenu(*contexte.donnees, {&paye, 1}) == Maintenu::Non)
            continue;
        const MaintienRendu sien = renduDe(contexte, paye, jours, retenus);
        rendu.salaire += sien.salaire;
        rendu.indemnites += sien.indemnites;
        rendu.enEntier |= sien.enEntier;
    }
    const int decimals = contexte.decimales.montant;
    // The real allowances of the month before say it all, once they are typed.
    const bool areReal = valueOrZero(contexte, "IJ_REELLES") != 0;
    return {ArrondiDecimales(decimals, rendu.salaire),
            areReal ? 0 : ArrondiDecimales(decimals, rendu.indemnites), rendu.enEntier};
}

} // namespace ravo
