#include "core/payroll/events/hourly_stays.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <cmath>

namespace ravo {
namespace {

Periode joursDe(const F_HAFF& bulletin)
{
    return {bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement};
}

// A later stay has nothing to do with the one that his record has.
bool estAvantOuIci(const F_HAFF& bulletin, const F_RENSSAL& fiche)
{
    return bulletin.HA_Embauche <= fiche.FP_Societe_.DateDEmbauche;
}

bool paieDesJours(const F_HAFF& bulletin, Periode jours)
{
    const Periode siens = joursDe(bulletin);
    return !(bulletin.HA_FlagsBulletin & bulletinSansJours) && siens.debut <= jours.fin &&
           siens.fin >= jours.debut;
}

// Hours of another rate have a line of their own.
bool aLaLigneDesAutresHeures(ContexteEvaluation& contexte)
{
    const F_RUB* ligne = contexte.donnees->rubrique(Rubrique::AuDelaDuPlanning);
    return ligne && contexte.bulletin && LigneBulletin(*contexte.bulletin, *ligne).estActive();
}

// Whether he is paid the hours of his clock, and not the mean of his contract.
bool estSansMoyenne(ContexteEvaluation& contexte, const F_RENSSAL& fiche, DayNumber jour)
{
    F_RENSSAL sienne = fiche;
    const QScopedValueRollback known(contexte.fiche, &sienne);
    return estPayeDeSesSeulesHeures(*contexte.donnees, sienne) ||
           sejourEntier(sienne, {DonneDebutDeMois(jour), DonneFinDeMois(jour)}) ||
           vientPourQuelquesJours(contexte, jour);
}

// By the hour, and in a stay before this one at the same rate, for hours of the same kind.
bool estPayeDeMeme(ContexteEvaluation& contexte, const F_HAFF& bulletin)
{
    constexpr double ofAnHour = 0.001;
    const DayNumber fin = bulletin.HA_FinPaiement;
    const ContratDuJour sien = contratDuJour(contexte, fin);
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    if (sien.salaire != 0 || !estDUnAncienSejour(bulletin, embauche) ||
        !aLaLigneDesAutresHeures(contexte))
        return sien.salaire == 0;
    return std::abs(sien.tauxHoraire - contratDuJour(contexte, embauche).tauxHoraire) < ofAnHour &&
           estSansMoyenne(contexte, ficheAuJour(*contexte.fiche, fin), fin) ==
               estSansMoyenne(contexte, *contexte.fiche, contexte.finPeriode);
}

// His stay, his contract and what he is paid by are those of then; no history has his planning, but
// the weeks that he had are kept.
F_RENSSAL ficheDAlors(ContexteEvaluation& contexte, DayNumber jour)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    F_RENSSAL alors = ficheAuJour(fiche, jour);
    const auto type = alors.FP_Salaire_.Type;
    alors.FP_Salaire_ = fiche.FP_Salaire_;
    alors.FP_Salaire_.Type = type;
    if (HeuresPrevues(contexte, {jour, jour}).selonLeContrat(jour))
        alors.FP_GHR_CodePAM.clear();
    return alors;
}

} // namespace

DayNumber premierJourALHeure(ContexteEvaluation& contexte, Periode jours)
{
    DayNumber dernierAutre = 0, premier = addDays(jours.fin, 1);
    const JoursPayes payes(contexte.donnees->file<F_HAFF>(), contexte.fiche->SA_No_Salarie,
                           jours.debut);
    for (const F_HAFF& bulletin : payes.bulletins()) {
        if (!paieDesJours(bulletin, jours) || !estAvantOuIci(bulletin, *contexte.fiche))
            continue;
        if (!estPayeDeMeme(contexte, bulletin)) {
            dernierAutre = bulletin.HA_FinPaiement;
            premier = addDays(jours.fin, 1);
        } else {
            premier = std::min(premier, bulletin.HA_DebutPaiement.get());
        }
    }
    return dernierAutre == 0 ? jours.debut : premier;
}

bool aEteALHeure(ContexteEvaluation& contexte, Periode jours)
{
    const auto compute = [&] {
        const JoursPayes payes(contexte.donnees->file<F_HAFF>(), contexte.fiche->SA_No_Salarie,
                               jours.debut);
        return std::optional<double>(
            std::ranges::any_of(payes.bulletins(), [&](const F_HAFF& bulletin) {
                return paieDesJours(bulletin, jours) &&
                       contratDuJour(contexte, bulletin.HA_FinPaiement).salaire == 0;
            }));
    };
    return (contexte.garderResultats()
                ? contexte.donnees->cache.value(
                      QString("by the hour %1 %2").arg(jours.debut).arg(jours.fin), compute)
                : *compute()) != 0;
}

void lisLaPaieALHeure(ContexteEvaluation& contexte, HistoriqueDePaie& paie, Periode jours)
{
    paie.readEarlier(*contexte.salarie, {DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.fin)});
    paie.keep([&](const BulletinPaye& bulletin) {
        const auto mensuel = bulletin.cumuls.find(Cumul::SalaireMensuel);
        return estAvantOuIci(bulletin.affectation, *contexte.fiche) &&
               bulletin.affectation.HA_FinPaiement >= jours.debut &&
               (mensuel == bulletin.cumuls.end() || mensuel->second == 0);
    });
}

void reviensAvant(F_RENSSAL& fiche, DayNumber jour)
{
    const DayNumber dernier = addDays(jour, -1);
    auto& salaire = fiche.FP_Salaire_;
    salaire.EtaPaie = EtatPaie::ACalculer;
    salaire.DebutPeriodePaie = jour;
    salaire.FinPeriodePaie = salaire.DateDeCloture = dernier;
    fiche.FP_GHR_DateDerEnreg = std::min(fiche.FP_GHR_DateDerEnreg.get(), dernier);
}

std::vector<AncienneTranche> anciennesTranches(ContexteEvaluation& contexte, Periode jours)
{
    std::vector<AncienneTranche> tranches;
    if (jours.debut == 0 || jours.fin < jours.debut)
        return tranches;
    const JoursPayes payes(contexte.donnees->file<F_HAFF>(), contexte.fiche->SA_No_Salarie,
                           jours.debut);
    for (const F_HAFF& bulletin : payes.bulletins()) {
        if (!paieDesJours(bulletin, jours))
            continue;
        const Periode siens = joursDe(bulletin);
        const Periode mois{siens.debut, std::min(DonneFinDeMois(siens.fin), jours.fin)};
        F_RENSSAL alors = ficheDAlors(contexte, siens.fin);
        if (!tranches.empty()) {
            AncienneTranche& avant = tranches.back();
            // A month may have two payslips of one contract.
            if (avant.jours.fin >= siens.debut &&
                avant.fiche.FP_Societe_.DateDEmbauche == alors.FP_Societe_.DateDEmbauche &&
                avant.fiche.FP_Salaire_.Type == alors.FP_Salaire_.Type) {
                avant.jours.fin = mois.fin;
                continue;
            }
            avant.jours.fin = std::min(avant.jours.fin, addDays(siens.debut, -1));
        }
        tranches.push_back({mois, alors, {}});
    }
    joursDuBulletin(contexte);
    for (AncienneTranche& tranche : tranches)
        tranche.valeurs.joursAPayer = contexte.donnees->cache.joursAPayer;
    return tranches;
}

SousAncienContrat::SousAncienContrat(ContexteEvaluation& contexte, AncienneTranche& tranche)
    : contexte_(contexte), tranche_(tranche), fiche_(contexte.fiche, &tranche.fiche),
      evaluees_(contexte.evaluees, {})
{
    std::swap(contexte_.donnees->cache, tranche_.valeurs);
}

SousAncienContrat::~SousAncienContrat()
{
    std::swap(contexte_.donnees->cache, tranche_.valeurs);
}

} // namespace ravo
