#include "core/payroll/calculation/salary_kept_before.h"

#include "core/payroll/calculation/closed_stoppages.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/kept_hours_price.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <array>
#include <map>
#include <ranges>

namespace ravo {
namespace {

constexpr double negligible = 0.005;

// A day of a stoppage, as the last closed payslip that withheld it had it.
struct JourRetenu {
    F_GHRSAL evenement;
    double heures = 0;
    double reste = 0;                   // of them, those that no payslip gave back
    double salaire = 0, indemnites = 0; // that it kept for them
    double indemnitesEntieres = 0;      // on the line of a whole salary
    double partImposable = 1;           // of both
    double partMajorations = 0;         // of its salary: nights, Sundays and public holidays
    bool entier = false;                // all of his salary
    bool rendu = false;                 // the whole day
    bool annule = false;                // its stoppage has been cancelled since
};

using JoursRetenus = std::map<DayNumber, JourRetenu>;

double partImposable(DonneesDePaie& donnees, const F_GHRSAL& arret)
{
    return causeDeLArret(donnees, motifDeLArret(donnees, arret)) == CauseDArret::AccidentDuTravail
               ? Loi::partImposableApresUnAccident
               : 1;
}

// What was kept for the days that it gives back. Its hours are those of the last days up to its own
// that are left of its stoppage. Days of rest among them go with them. Of the salary, `partRendue`
// tells what goes back of that of a day.
MaintienRendu rend(const F_GHRSAL& rendu, JoursRetenus& jours,
                   const std::function<double(DayNumber jour, bool entier)>& partRendue = {})
{
    MaintienRendu garde;
    const int arret = arretRegularise(rendu);
    const bool anyNature = arret != 0;
    const Periode siens = joursComptes(rendu);
    double heures = -valeurEvenement(rendu);
    double restantes = 0;
    for (const auto& [jour, retenu] : jours)
        restantes += contient(siens, jour) ? retenu.reste : 0;
    const bool areAll = heures > restantes - negligible;
    // Days of rest that a cancelled stoppage began with have no hours that tell them.
    const auto isTheRest = [&](const JourRetenu& jour) {
        return anyNature && jour.annule && jour.heures == 0 &&
               jour.evenement.EV_NumeroDeLaFicheDOrigine == arret;
    };
    for (auto& [jour, retenu] : jours | std::views::reverse) {
        if (jour > siens.fin || retenu.rendu ||
            !(anyNature || retenu.evenement.NE_CodeNature == rendu.NE_CodeNature))
            continue;
        const bool named = (!anyNature || areAll) && (contient(siens, jour) || isTheRest(retenu));
        if (heures < negligible && !named)
            break;
        const double his = std::min(retenu.reste, heures);
        const double part = retenu.heures > 0 ? his / retenu.heures : 1;
        retenu.reste -= his;
        retenu.rendu = retenu.reste < negligible;
        heures -= his;
        garde.enEntier |= retenu.entier;
        garde.indemnites += retenu.indemnites * part;
        garde.indemnitesEntieres += retenu.indemnitesEntieres * part;
        const double avancees = (retenu.indemnites + retenu.indemnitesEntieres) * part;
        garde.avancees += avancees;
        garde.imposables += avancees * retenu.partImposable;
        const double salaire =
            retenu.salaire * part * (partRendue ? partRendue(jour, retenu.entier) : 1);
        garde.salaire += salaire;
        garde.majorations += salaire * retenu.partMajorations;
    }
    return garde;
}

// A payslip may take back what was kept beyond the allowances of a stoppage that turns out to be
// short: its days are given back without it, should it be due again.
void reprendLeComplement(JoursRetenus& jours, double repris)
{
    const auto complement = [](const JourRetenu& jour) {
        return jour.rendu ? 0 : std::max(0.0, jour.salaire - jour.indemnites);
    };
    double tous = 0;
    for (const JourRetenu& jour : std::views::values(jours))
        tous += complement(jour);
    if (repris < negligible || tous < negligible)
        return;
    for (JourRetenu& jour : std::views::values(jours))
        jour.salaire -= complement(jour) * std::min(1.0, repris / tous);
}

// Shares what that payslip kept among the days that it withheld: the law keeps nothing for the
// first ones, and not the same part for all the others. Its lines have less what it took back
// itself.
void garde(ContexteEvaluation& contexte, const BulletinPaye& paye,
           const std::vector<F_GHRSAL>& siens, JoursRetenus& jours)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const std::span<const BulletinPaye> bulletin(&paye, 1);
    // It may give back hours that it withholds itself.
    const auto isItsOwn = [&](const F_GHRSAL& rendu) {
        return arretRegularise(rendu) == 0 && !estUneCorrection(rendu) &&
               std::ranges::any_of(siens, [&](const F_GHRSAL& e) {
                   return !isGivenBack(e) &&
                          contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, rendu.EV_PeriodeDebut);
               });
    };
    MaintienRendu repris;
    for (const F_GHRSAL& e : siens | std::views::filter(isGivenBack)) {
        if (isItsOwn(e))
            continue;
        const MaintienRendu sien = rend(e, jours);
        repris.salaire += sien.salaire;
        repris.indemnites += sien.indemnites;
        repris.indemnitesEntieres += sien.indemnitesEntieres;
        repris.enEntier |= sien.enEntier;
    }
    const double indemnites =
        montantPaye(bulletin, Rubrique::IndemnitesBrutesEnPartie, Element::MontantSalarial);
    const double salaire =
        montantPaye(bulletin, rubriqueDuMaintien(donnees)->RU_Rubrique, Element::MontantSalarial);
    // One that only counts days again has the difference alone.
    const bool compteDeNouveau =
        repris.salaire != 0 && std::abs(salairePerdu(donnees, bulletin)) < negligible;
    const bool isWhole =
        (!compteDeNouveau && salaireMaintenu(donnees, bulletin) == Maintenu::EnEntier) ||
        (repris.enEntier && indemnites == 0);
    auto maintenues =
        isWhole ? std::map<DayNumber, double>() : maintienParJour(contexte, paye, siens);
    if (std::ranges::all_of(std::views::values(maintenues), [](double due) { return due == 0; }))
        maintenues.clear();
    // A whole salary may have the premiums of each day with it.
    const double prix = prixMoyenDesArrets(donnees, bulletin);
    const PrixDesHeures prixDuJour(contexte, siens, prix);
    const bool hasPremiums = isWhole && salaire > salairePerdu(donnees, bulletin) + negligible;
    const auto partMajorations = [&](DayNumber jour, double heures) {
        const double majorations =
            isWhole && !hasPremiums ? 0 : majorationsPrevues(contexte, {jour, jour});
        return majorations == 0 ? 0 : majorations / (heures * prix + majorations);
    };
    const auto partEntiere = [&](DayNumber jour, double heures) {
        return heures * prixDuJour(jour) +
               (hasPremiums && heures > 0 ? majorationsPrevues(contexte, {jour, jour}) : 0);
    };
    JoursRetenus ici;
    double parts = 0, nombre = 0, partsEntieres = 0;
    for (const F_GHRSAL& e : siens) {
        if (isGivenBack(e))
            continue;
        const bool annule = estDUnArretAnnule(donnees, e);
        auto indemnisees = partsDesIndemnites(contexte, e);
        for (const auto& [jour, absence] :
             retenuParJour(contexte, {e}, {e.EV_PeriodeDebut, e.EV_PeriodeFin})) {
            const auto deja = jours.find(jour);
            // The end of a stoppage whose days are all paid comes as an event of its own.
            if (valeurEvenement(e) == 0 && deja != jours.end() && !deja->second.rendu)
                continue;
            const auto maintenue = maintenues.find(jour);
            const bool isKept = maintenues.empty() || maintenue != maintenues.end();
            const double part = maintenues.empty() ? partEntiere(jour, absence.heures)
                                : isKept           ? maintenue->second
                                                   : 0;
            ici[jour] = {.evenement = e,
                         .heures = absence.heures,
                         .reste = absence.heures,
                         .salaire = part,
                         .indemnites = isKept ? indemnisees[jour] : 0,
                         .indemnitesEntieres = indemnisees[jour],
                         .partImposable = partImposable(donnees, e),
                         .partMajorations = partMajorations(jour, absence.heures),
                         .entier = isWhole,
                         .annule = annule};
            partsEntieres += indemnisees[jour];
            parts += part;
            nombre += ici[jour].indemnites;
        }
    }
    for (const F_GHRSAL& e : siens | std::views::filter(isGivenBack)) {
        if (!isItsOwn(e))
            continue;
        const MaintienRendu sien = rend(e, ici);
        parts -= sien.salaire;
        nombre -= sien.indemnites;
        partsEntieres -= sien.indemnitesEntieres;
    }
    const double sien = salaire + repris.salaire;
    reprendLeComplement(jours, std::max(0.0, -sien));
    const double entieres =
        montantPaye(bulletin, Rubrique::IndemnitesBrutes, Element::MontantSalarial) +
        repris.indemnitesEntieres;
    for (auto& [jour, retenu] : ici) {
        retenu.salaire *= parts < negligible ? 0 : std::max(0.0, sien) / parts;
        retenu.indemnites *= nombre < negligible ? 0 : (indemnites + repris.indemnites) / nombre;
        retenu.indemnitesEntieres *= partsEntieres < negligible ? 0 : entieres / partsEntieres;
        jours[jour] = retenu;
    }
}

} // namespace

Maintenu salaireMaintenu(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletins)
{
    constexpr Element montant = Element::MontantSalarial;
    constexpr double nearlyAll = 0.99; // of what they took, less what was given back of it
    const F_RUB* rubrique = rubriqueDuMaintien(donnees);
    const double kept = rubrique ? montantPaye(bulletins, rubrique->RU_Rubrique, montant) : 0;
    if (kept <= 0)
        return Maintenu::Non;
    const double lost = nearlyAll * salairePerdu(donnees, bulletins);
    // With his premiums, a part may be more than the salary that he lost.
    return kept < lost || montantPaye(bulletins, Rubrique::IndemnitesBrutesEnPartie, montant) != 0
               ? Maintenu::EnPartie
               : Maintenu::EnEntier;
}

namespace {

// Payslips that took nothing don't tell what is kept: a stoppage may begin with days of rest.
bool nontRienRetenu(ContexteEvaluation& contexte, std::span<const BulletinPaye> bulletins)
{
    return !bulletins.empty() && salairePerdu(*contexte.donnees, bulletins) < negligible;
}

// What these kept of that stoppage: of two, they may have kept the whole salary of one alone.
Maintenu gardeDe(ContexteEvaluation& contexte, const Periode& arret,
                 std::span<const BulletinPaye> bulletins)
{
    constexpr double roundings = 0.01;
    DonneesDePaie& donnees = *contexte.donnees;
    const Maintenu kept = salaireMaintenu(donnees, bulletins);
    if (kept != Maintenu::EnPartie ||
        montantPaye(bulletins, Rubrique::IndemnitesBrutes, Element::MontantSalarial) == 0)
        return kept;
    double perdu = 0;
    for (const F_GHRSAL& e : arretsDejaPayes(contexte)) {
        const auto paye = std::ranges::find_if(bulletins, [&](const BulletinPaye& each) {
            return contient(joursDe(each), e.EV_DateValidite);
        });
        if (paye != bulletins.end() && contient(arret, e.EV_PeriodeDebut))
            perdu += valeurEvenement(e) * prixMoyenDesArrets(donnees, {&*paye, 1});
    }
    const double garde =
        montantDesRubriques(donnees, bulletins, "ABS_MAINTI", Element::MontantSalarial);
    return std::abs(garde - perdu) < roundings * perdu ? Maintenu::EnEntier : kept;
}

// What the payslips of these days kept of what that stoppage took from them.
std::optional<Maintenu> gardeEntre(ContexteEvaluation& contexte, const Periode& arret,
                                   Periode jours)
{
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, jours);
    const auto bulletins = paie.bulletins();
    const Maintenu kept = gardeDe(contexte, arret, bulletins);
    return kept == Maintenu::Non && nontRienRetenu(contexte, bulletins) ? std::nullopt
                                                                        : std::optional(kept);
}

// What the first payslip that kept anything of it kept: the stoppage may have gone on with some
// hours of work a day, or been learnt late.
std::optional<Maintenu> premierGarde(ContexteEvaluation& contexte, const Periode& arret)
{
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie,
                     {DonneDebutDeMois(arret.debut), addDays(contexte.debutPeriode, -1)});
    for (const BulletinPaye& paye : paie.bulletins()) {
        const Maintenu kept = gardeDe(contexte, arret, {&paye, 1});
        if (kept != Maintenu::Non)
            return kept;
    }
    return nontRienRetenu(contexte, paie.bulletins()) ? std::nullopt : std::optional(Maintenu::Non);
}

// The law has no salary kept after a birth: only what another one had tells what it has. Days of
// rest have no hours.
bool estUneNaissance(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& retenus)
{
    const auto isAnother = [&](const F_GHRSAL& e) {
        return !isGivenBack(e) &&
               causeDeLArret(*contexte.donnees, motifDeLArret(*contexte.donnees, e)) !=
                   CauseDArret::Naissance;
    };
    return std::ranges::none_of(retenus, isAnother) &&
           std::ranges::all_of(std::array{"H_MAL_ORD", "H_ACCIDENT", "H_TRAJET"},
                               [&](const char* code) { return valueOrZero(contexte, code) <= 0; });
}

} // namespace

DayNumber dernierJourMaintenu(FileOwner& salarie, const BulletinPaye& paye)
{
    constexpr double roundings = 1.01;
    ContexteEvaluation contexte(salarie);
    DonneesDePaie& donnees = *contexte.donnees;
    const Periode jours = joursDe(paye);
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
    const auto maintenus = maintienParJour(contexte, paye, retenus);
    double due = 0;
    for (const double salaire : std::views::values(maintenus))
        due += salaire;
    const double kept = montantPaye(bulletin, rubrique->RU_Rubrique, Element::MontantSalarial);
    return maintenus.empty() || kept > due * roundings ? DayNumber(0) : maintenus.rbegin()->first;
}

SalaireDejaMaintenu salaireDejaMaintenu(ContexteEvaluation& contexte)
{
    const DayNumber debut = contexte.debutPeriode;
    const std::vector<F_GHRSAL> retenus = arretsDuBulletin(contexte);
    const bool ofABirth = estUneNaissance(contexte, retenus);
    bool isFirst = true;
    for (const ArretConnu& arret : arretsConnus(contexte.fichiers) | std::views::reverse) {
        const Periode& jours = arret.jours;
        const bool goesOn = jours.fin == 0 || jours.fin >= debut;
        const Retenu ici = retenuDe(retenus, jours);
        if (jours.debut >= debut || ici == Retenu::Tout)
            continue;
        const Periode sesJours{jours.debut, jours.fin == 0 ? DateSansFin : jours.fin};
        if (goesOn) {
            const auto kept =
                gardeEntre(contexte, sesJours, {AjouteMois(debut, -1), addDays(debut, -1)});
            if (kept)
                return {*kept};
            continue;
        }
        if (jours.fin < AjouteMois(debut, -12))
            break;
        if (ofABirth && causeDeLArret(*contexte.donnees, arret.motif) != CauseDArret::Naissance)
            continue;
        const auto kept = premierGarde(contexte, sesJours);
        if (!kept)
            continue;
        isFirst = false;
        // Of some hours a day the law keeps none, but a salary that was kept whole stays so.
        if (kept != Maintenu::EnEntier && travailleEnPartie(contexte, jours.debut))
            continue;
        if (ici == Retenu::LaSuite)
            return {*kept};
        if (kept == Maintenu::EnEntier)
            return {*kept, jours.debut};
        if (kept == Maintenu::EnPartie) // what the law asks for, which each stoppage has its own of
            break;
    }
    return {.premierArret = isFirst};
}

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
    if (!suite || arret.ARR_DateDeFin >= contexte.fiche->FP_Salaire_.DebutPeriodePaie)
        return true;
    // One of another nature prolongs nothing, but his absence has lasted longer.
    if (suite->NE_CodeNature != arret.NE_CodeNature)
        return recompteArret(contexte, *suite);
    const DayNumber initial = arret.ARR_TypeDeFiche == Prolongation
                                  ? arret.ARR_DateDeDebutArretInitial.get()
                                  : DayNumber(0);
    return recompteArret(contexte, *suite, initial != 0 ? initial : arret.ARR_DateDeDebut.get());
}

double indemnitesDesArrets(ContexteEvaluation& contexte, int rubrique)
{
    if (std::ranges::none_of(arretsDuBulletin(contexte), isGivenBack))
        return indemnitesEstimees(contexte, rubrique);
    return indemnitesEstimees(contexte, rubrique, JoursEstimes::SansLesRendus) -
           maintienRendu(contexte).indemnitesEntieres;
}

namespace {

// All that closed payslips withheld for stoppages. They knew of no departure that is learnt since,
// after which no day has hours.
JoursRetenus joursDejaRetenus(ContexteEvaluation& contexte)
{
    F_RENSSAL present = *contexte.fiche;
    present.FP_Societe_.DateDepart = 0;
    const QScopedValueRollback employed(contexte.fiche, &present);
    const std::vector<F_GHRSAL> evenements = arretsDejaPayes(contexte);
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {PremierJour, contexte.finPeriode});
    JoursRetenus jours;
    for (const BulletinPaye& paye : paie.bulletins()) {
        std::vector<F_GHRSAL> siens = evenements;
        std::erase_if(
            siens, [&](const F_GHRSAL& e) { return !contient(joursDe(paye), e.EV_DateValidite); });
        if (!siens.empty())
            garde(contexte, paye, siens, jours);
    }
    return jours;
}

// Of these, what the open payslip doesn't give back either.
JoursRetenus joursEncoreRetenus(ContexteEvaluation& contexte)
{
    JoursRetenus retenus = joursDejaRetenus(contexte);
    for (const F_GHRSAL& e : arretsDuBulletin(contexte) | std::views::filter(isGivenBack))
        rend(e, retenus);
    std::erase_if(retenus, [](const auto& each) { return each.second.rendu; });
    return retenus;
}

} // namespace

MaintienRendu maintienHorsContrat(ContexteEvaluation& contexte, const std::vector<Periode>& jours)
{
    if (!rubriqueDuMaintien(*contexte.donnees) || arretsDejaPayes(contexte).empty())
        return {};
    MaintienRendu enTrop;
    for (const auto& [jour, retenu] : joursEncoreRetenus(contexte)) {
        if (std::ranges::none_of(jours, [=](const Periode& each) { return contient(each, jour); }))
            continue;
        const double part = retenu.heures > 0 ? retenu.reste / retenu.heures : 1;
        enTrop.salaire += retenu.salaire * part;
        enTrop.indemnites += retenu.indemnites * part;
        enTrop.indemnitesEntieres += retenu.indemnitesEntieres * part;
    }
    const int decimals = contexte.decimales.montant;
    for (double MaintienRendu::*montant :
         {&MaintienRendu::salaire, &MaintienRendu::indemnites, &MaintienRendu::indemnitesEntieres})
        enTrop.*montant = ArrondiDecimales(decimals, enTrop.*montant);
    return enTrop;
}

double complementDejaGarde(ContexteEvaluation& contexte, const Periode& jours)
{
    double complement = 0;
    for (const auto& [jour, retenu] : joursEncoreRetenus(contexte))
        complement += contient(jours, jour) ? retenu.salaire - retenu.indemnites : 0;
    return std::max(0.0, ArrondiDecimales(contexte.decimales.montant, complement));
}

MaintienRendu maintienRendu(ContexteEvaluation& contexte)
{
    if (!aDesArrets(contexte) || !rubriqueDuMaintien(*contexte.donnees))
        return {};
    const std::vector<F_GHRSAL> ici = arretsDuBulletin(contexte);
    if (std::ranges::none_of(ici, isGivenBack))
        return {};
    JoursRetenus jours = joursDejaRetenus(contexte);
    const auto isRetold = [&](DayNumber jour) {
        return std::ranges::any_of(ici, [&](const F_GHRSAL& e) {
            return !isGivenBack(e) && contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour);
        });
    };
    // What was kept whole stays so for days that he has again. Arrears have raised the others.
    const auto partRendue = [&](DayNumber jour, bool entier) {
        return entier && isRetold(jour) ? 0 : augmenteDepuisSaPaie(contexte, jour);
    };
    MaintienRendu rendu;
    for (const F_GHRSAL& e : ici | std::views::filter(isGivenBack)) {
        const MaintienRendu sien = rend(e, jours, partRendue);
        rendu.salaire += sien.salaire;
        rendu.majorations += sien.majorations;
        rendu.indemnites += sien.indemnites;
        rendu.indemnitesEntieres += sien.indemnitesEntieres;
        rendu.avancees += sien.avancees;
        rendu.imposables += sien.imposables;
        rendu.enEntier |= sien.enEntier;
    }
    const int decimals = contexte.decimales.montant;
    // The real allowances of the month before say it all, once they are typed.
    const bool areReal = valueOrZero(contexte, "IJ_REELLES") != 0;
    return {ArrondiDecimales(decimals, rendu.salaire),
            rendu.majorations,
            areReal ? 0 : ArrondiDecimales(decimals, rendu.indemnites),
            ArrondiDecimales(decimals, rendu.indemnitesEntieres),
            rendu.avancees,
            rendu.imposables,
            rendu.enEntier};
}

} // namespace ravo
