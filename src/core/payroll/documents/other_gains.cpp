#include "core/payroll/documents/other_gains.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/calculation/trial_calculation.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

constexpr ZoneDeDocument avantages{.ensemble = Declaration::Divers2, .element = 17};
constexpr ZoneDeDocument primes{.ensemble = Declaration::Divers2, .element = 18};

double valeurDe(const LignePayee& ligne, Element element)
{
    return ligne.valeurs[std::size_t(element)];
}

bool estUnMontant(const LignePayee& ligne)
{
    return valeurDe(ligne, Element::Nombre) == 0 && valeurDe(ligne, Element::TauxSalarial) == 0;
}

// Of the hours that he has in a month.
double partDuMois(ContexteEvaluation& contexte, const Periode& jours)
{
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.debut)};
    const HeuresPrevues prevues(contexte, mois);
    const double duMois = prevues.somme(mois, HeuresPrevues::CommeLesAutresJours);
    return duMois == 0 ? 0 : prevues.somme(jours, HeuresPrevues::CommeLesAutresJours) / duMois;
}

// The lines of that payslip that are declared so, with their sign.
void pourChaqueLigne(ContexteEvaluation& contexte, const BulletinDeDocument& bulletin,
                     const ZoneDeDocument& zone,
                     const std::function<void(const LignePayee& ligne, int sens)>& visit)
{
    for (const LignePayee& ligne : bulletin.paye->lignes) {
        const F_RUB* rubrique =
            ligne.cotisation ? nullptr : contexte.donnees->rubrique(ligne.rubrique);
        const int sens = rubrique ? sensDeclare(*rubrique, zone.ensemble, zone.element) : 0;
        if (sens != 0)
            visit(ligne, sens);
    }
}

// What that payslip gives for each day with a meal.
double repasDUnJour(ContexteEvaluation& contexte, const BulletinDeDocument& bulletin)
{
    const Periode payes{bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement};
    const PostesConnus connus =
        bulletin.paye->ouvert ? PostesConnus::Aujourdhui : PostesConnus::QuandPayes;
    double valeur = 0;
    int jours = 0;
    pourChaqueLigne(contexte, bulletin, avantages, [&](const LignePayee& ligne, int sens) {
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
                                               const BulletinDeDocument& bulletin)
{
    std::vector<const LignePayee*> lignes;
    for (const F_CST_RUBRIQUE& prime : contexte.donnees->rubriquesSommees("PRIME_BASE")) {
        if (const LignePayee* ligne = bulletin.paye->ligne(prime.CRB_CodeRubrique))
            lignes.push_back(ligne);
    }
    return lignes;
}

AutresGains arrondis(AutresGains gains)
{
    return {ArrondiDecimales(2, gains.avantages), ArrondiDecimales(2, gains.primes)};
}

} // namespace

AutresGains gainsPerdus(ContexteEvaluation& contexte, const BulletinDeDocument& bulletin)
{
    const Periode payes{bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement};
    AutresGains perdus{.primes = majorationsPerdues(contexte, payes)};
    const auto avant = joursAvantEmbauche(*contexte.fiche, bulletin.HA_FinPaiement);
    const double present = avant ? 1 - partDuMois(contexte, *avant) : 1;
    for (const LignePayee* prime : primesDuSalaire(contexte, bulletin))
        perdus.primes += std::max(0.0, valeurDe(*prime, Element::Base) * present -
                                           valeurDe(*prime, Element::MontantSalarial));
    int repas = 0;
    for (const auto& [jour, part] : joursPerdus(contexte, payes)) {
        constexpr double leavesAMeal = 0.5;
        if (part >= leavesAMeal)
            repas += joursAvecRepas(contexte, {jour, jour}, PostesConnus::CommePrevu);
    }
    if (repas > 0)
        perdus.avantages = repas * repasDUnJour(contexte, bulletin);
    return arrondis(perdus);
}

std::optional<Periode> joursAvantEmbauche(const F_RENSSAL& fiche, DayNumber mois)
{
    const Periode jours{DonneDebutDeMois(mois), DonneFinDeMois(mois)};
    const std::vector<TPresenceSociete> stays = presencesDe(fiche, jours);
    if (stays.size() != 1 || stays.front().DateDEmbauche <= jours.debut)
        return std::nullopt;
    return Periode{jours.debut, addDays(stays.front().DateDEmbauche, -1)};
}

GainsDUnArrivant::GainsDUnArrivant(DossierSalarie& dossier, const PaieDesDocuments& paie,
                                   DayNumber embauche)
    : dossier_(dossier), embauche_(embauche)
{
    const auto& bulletins = paie.bulletins();
    const auto sien = std::ranges::find_if(bulletins, [=](const BulletinDeDocument& each) {
        return each.HA_FinPaiement >= embauche && each.HA_DebutPaiement <= DonneFinDeMois(embauche);
    });
    if (sien != bulletins.end()) {
        bulletin_ = *sien;
        return;
    }
    DossierSalarie essai(dossier.salarie());
    if (computeEssai(essai))
        essai_ = bulletinOuvert(essai, dossier.salarie());
    bulletin_ = {essai_.affectation, &essai_};
}

GainsDUnArrivant::Prevus GainsDUnArrivant::prevus(const Periode& jours) const
{
    ContexteEvaluation contexte(dossier_);
    F_RENSSAL present = dossier_.fiche();
    present.FP_Societe_.DateDEmbauche = std::min(embauche_, jours.debut);
    const QScopedValueRollback employed(contexte.fiche, &present);
    return {majorationsDesJours(contexte, jours, embauche_),
            joursAvecRepas(contexte, jours, PostesConnus::CommePrevu)};
}

AutresGains GainsDUnArrivant::deCesJours(const Periode& jours) const
{
    ContexteEvaluation contexte(dossier_);
    const double part = partDuMois(contexte, jours);
    const auto [majorations, repas] = prevus(jours);
    AutresGains gains{repas * repasDUnJour(contexte, bulletin_), majorations};
    for (const LignePayee* prime : primesDuSalaire(contexte, bulletin_))
        gains.primes += part * valeurDe(*prime, Element::Base);
    pourChaqueLigne(contexte, bulletin_, avantages, [&](const LignePayee& ligne, int sens) {
        if (valeurDe(ligne, Element::Nombre) == 0 && valeurDe(ligne, Element::TauxSalarial) != 0)
            gains.avantages += sens * part * valeurDe(ligne, Element::Base);
    });
    return arrondis(gains);
}

AutresGains GainsDUnArrivant::duMois() const
{
    ContexteEvaluation contexte(dossier_);
    const Periode mois{DonneDebutDeMois(embauche_), DonneFinDeMois(embauche_)};
    AutresGains gains = deCesJours(mois);
    // Hours and amounts that were typed for it are whole.
    double tapees = 0;
    pourChaqueLigne(contexte, bulletin_, avantages, [&](const LignePayee& ligne, int sens) {
        if (estUnMontant(ligne))
            gains.avantages += sens * valeurDe(ligne, Element::MontantSalarial);
    });
    pourChaqueLigne(contexte, bulletin_, primes, [&](const LignePayee& ligne, int sens) {
        double& total = estUnMontant(ligne) ? gains.primes : tapees;
        if (estUnMontant(ligne) || valeurDe(ligne, Element::Nombre) != 0)
            total += sens * valeurDe(ligne, Element::MontantSalarial);
    });
    gains.primes += std::max(0.0, tapees - prevus(mois).majorations);
    return arrondis(gains);
}

} // namespace ravo
