#include "core/payroll/calculation/other_gains.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

// Of Declaration::Divers2
constexpr int avantages = 17, primes = 18;

double valeurDe(const LignePayee& ligne, Element element)
{
    return ligne.valeurs[std::size_t(element)];
}

Periode joursPayes(const BulletinPaye& bulletin)
{
    return {bulletin.affectation.HA_DebutPaiement, bulletin.affectation.HA_FinPaiement};
}

bool estUnMontant(const LignePayee& ligne)
{
    return valeurDe(ligne, Element::Nombre) == 0 && valeurDe(ligne, Element::TauxSalarial) == 0;
}

} // namespace

void pourChaqueGain(ContexteEvaluation& contexte, const BulletinPaye& bulletin, int element,
                    const std::function<void(const LignePayee& ligne, int sens)>& visit,
                    Declaration ensemble)
{
    for (const LignePayee& ligne : bulletin.lignes) {
        const F_RUB* rubrique =
            ligne.cotisation ? nullptr : contexte.donnees->rubrique(ligne.rubrique);
        const int sens = rubrique ? sensDeclare(*rubrique, ensemble, element) : 0;
        if (sens != 0)
            visit(ligne, sens);
    }
}

namespace {

// What that payslip gives for each day with a meal.
double repasDUnJour(ContexteEvaluation& contexte, const BulletinPaye& bulletin)
{
    const Periode payes = joursPayes(bulletin);
    const PostesConnus connus =
        bulletin.ouvert ? PostesConnus::Aujourdhui : PostesConnus::QuandPayes;
    double valeur = 0;
    int jours = 0;
    pourChaqueGain(contexte, bulletin, avantages, [&](const LignePayee& ligne, int sens) {
        const double nombre = valeurDe(ligne, Element::Nombre);
        if (nombre <= 0)
            return;
        if (jours == 0)
            jours = joursAvecRepas(contexte, payes, connus);
        const double parJour = jours == 0 ? 0 : std::max(1.0, std::round(nombre / jours));
        valeur += sens * parJour * valeurDe(ligne, Element::Base);
    });
    return valeur;
}

// Their base is the whole of a month.
std::vector<const LignePayee*> primesDuSalaire(ContexteEvaluation& contexte,
                                               const BulletinPaye& bulletin)
{
    std::vector<const LignePayee*> lignes;
    for (const F_CST_RUBRIQUE& prime : contexte.donnees->rubriquesSommees("PRIME_BASE")) {
        if (const LignePayee* ligne = bulletin.ligne(prime.CRB_CodeRubrique))
            lignes.push_back(ligne);
    }
    return lignes;
}

AutresGains arrondis(AutresGains gains)
{
    return {ArrondiDecimales(2, gains.avantages), ArrondiDecimales(2, gains.primes)};
}

} // namespace

double repasDesParts(ContexteEvaluation& contexte, const BulletinPaye& bulletin,
                     const std::map<DayNumber, double>& parts)
{
    double repas = 0;
    for (const auto& [jour, part] : parts)
        repas += part * joursAvecRepas(contexte, {jour, jour}, PostesConnus::CommePrevu);
    repas = std::round(repas);
    return repas == 0 ? 0 : repas * repasDUnJour(contexte, bulletin);
}

AutresGains gainsPerdus(ContexteEvaluation& contexte, const BulletinPaye& bulletin)
{
    const Periode payes = joursPayes(bulletin);
    const std::map<DayNumber, double> jours = joursPerdus(contexte, payes);
    AutresGains perdus{.primes = majorationsDesParts(contexte, jours, payes.fin)};
    for (const F_GHRSAL& absence : evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                         contexte.salarie->SA_No_Salarie, payes))
        perdus.primes += heuresSupPerdues(contexte, absence, payes);
    const auto avant = joursAvantEmbauche(*contexte.fiche, payes.fin);
    const double present = avant ? 1 - partDuMois(contexte, *avant) : 1;
    for (const LignePayee* prime : primesDuSalaire(contexte, bulletin))
        perdus.primes += std::max(0.0, valeurDe(*prime, Element::Base) * present -
                                           valeurDe(*prime, Element::MontantSalarial));
    int repas = 0;
    for (const auto& [jour, part] : jours) {
        constexpr double leavesAMeal = 0.5;
        if (part >= leavesAMeal)
            repas += joursAvecRepas(contexte, {jour, jour}, PostesConnus::CommePrevu);
    }
    if (repas > 0)
        perdus.avantages = repas * repasDUnJour(contexte, bulletin);
    return arrondis(perdus);
}

double sansSesAbsences(ContexteEvaluation& contexte, const BulletinPaye& bulletin)
{
    constexpr std::array elements{22, 25}; // of Declaration::Divers: the restored pay, and leave
    double total = gainsPerdus(contexte, bulletin).total();
    for (const int element : elements) {
        pourChaqueGain(
            contexte, bulletin, element,
            [&](const LignePayee& ligne, int sens) {
                total += sens * valeurDe(ligne, Element::MontantSalarial);
            },
            Declaration::Divers);
    }
    return total;
}

std::optional<Periode> joursAvantEmbauche(const F_RENSSAL& fiche, DayNumber mois)
{
    const Periode jours{DonneDebutDeMois(mois), DonneFinDeMois(mois)};
    const std::vector<TPresenceSociete> stays = presencesDe(fiche, jours);
    if (stays.size() != 1 || stays.front().DateDEmbauche <= jours.debut)
        return std::nullopt;
    return Periode{jours.debut, addDays(stays.front().DateDEmbauche, -1)};
}

AutresGains gainsDeCesJours(ContexteEvaluation& contexte, const BulletinPaye& bulletin,
                            const Periode& jours, DayNumber contrat)
{
    const double part = partDuMois(contexte, jours);
    const double parRepas = repasDUnJour(contexte, bulletin);
    AutresGains gains;
    for (const LignePayee* prime : primesDuSalaire(contexte, bulletin))
        gains.primes += part * valeurDe(*prime, Element::Base);
    pourChaqueGain(contexte, bulletin, avantages, [&](const LignePayee& ligne, int sens) {
        if (valeurDe(ligne, Element::Nombre) == 0 && valeurDe(ligne, Element::TauxSalarial) != 0)
            gains.avantages += sens * part * valeurDe(ligne, Element::Base);
    });
    F_RENSSAL present = *contexte.fiche;
    auto& presence = present.FP_Societe_;
    presence.DateDEmbauche = std::min(presence.DateDEmbauche.get(), jours.debut);
    presence.DateDepart = 0;
    const QScopedValueRollback employed(contexte.fiche, &present);
    gains.primes += majorationsDesJours(contexte, jours, contrat);
    if (parRepas != 0)
        gains.avantages += parRepas * joursAvecRepas(contexte, jours, PostesConnus::CommePrevu);
    return arrondis(gains);
}

AutresGains gainsDuMois(ContexteEvaluation& contexte, const BulletinPaye& bulletin,
                        DayNumber contrat)
{
    const Periode mois{DonneDebutDeMois(contrat), DonneFinDeMois(contrat)};
    AutresGains gains = gainsDeCesJours(contexte, bulletin, mois, contrat);
    double majorations = gains.primes;
    for (const LignePayee* prime : primesDuSalaire(contexte, bulletin))
        majorations -= valeurDe(*prime, Element::Base);
    // Amounts are whole, and hours may have been typed that no planning has.
    double parHeure = 0;
    pourChaqueGain(contexte, bulletin, avantages, [&](const LignePayee& ligne, int sens) {
        if (estUnMontant(ligne))
            gains.avantages += sens * valeurDe(ligne, Element::MontantSalarial);
    });
    pourChaqueGain(contexte, bulletin, primes, [&](const LignePayee& ligne, int sens) {
        if (estUnMontant(ligne))
            gains.primes += sens * valeurDe(ligne, Element::MontantSalarial);
        else if (valeurDe(ligne, Element::Nombre) != 0)
            parHeure += sens * valeurDe(ligne, Element::MontantSalarial);
    });
    gains.primes += std::max(0.0, parHeure - majorations);
    return arrondis(gains);
}

} // namespace ravo
