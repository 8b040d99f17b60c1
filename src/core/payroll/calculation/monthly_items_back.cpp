#include "core/payroll/calculation/monthly_items_back.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/payroll/calculation/closed_stoppages.h"
#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <utility>

namespace ravo {

Operand operandeRepris(double valeur)
{
    return Operand::ofValue(valeur, Operand::Entered | IndicateurElement::ApresContrat |
                                        IndicateurElement::Repris);
}

namespace {

double valeurPropre(const ContexteEvaluation& contexte, const LigneBulletin& ligne, Element element)
{
    return suitSonDepart(contexte) ? 0 : ligne.valeur(element).get();
}

bool isFree(const LigneBulletin& ligne, Element element)
{
    return ligne.estActive() && ligne.has(element) && !ligne.operande(element).isEntered();
}

void replace(const LigneBulletin& ligne, Element element, double valeur)
{
    ligne.operande(element) = operandeRepris(valeur);
    ligne.store();
}

} // namespace

void reprendSurLaLigne(ContexteEvaluation& contexte, const F_RUB& rubrique, Element element,
                       double valeur)
{
    const LigneBulletin ligne(*contexte.bulletin, rubrique);
    // What the payslip has by itself may be as much as it takes back.
    if (isFree(ligne, element) && (valeur != 0 || ligne.valeur(element) != 0))
        replace(ligne, element, valeur);
}

void retireDeLaLigne(ContexteEvaluation& contexte, const F_RUB& rubrique, Element element,
                     double montant)
{
    const LigneBulletin ligne(*contexte.bulletin, rubrique);
    if (montant != 0 && isFree(ligne, element))
        replace(ligne, element, valeurPropre(contexte, ligne, element) - montant);
}

double moisAuChiffreDAlors(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                           const QString& chiffre)
{
    const double present = valueOrZero(contexte, chiffre);
    double mois = 0;
    for (const Periode& each : jours) {
        for (DayNumber debut = each.debut; debut <= each.fin;) {
            const DayNumber fin = DonneFinDeMois(debut);
            const double alors =
                valeurDeLaSociete(*contexte.donnees, chiffre, {fin, fin, fin}).value_or(present);
            mois +=
                moisDe({{debut, std::min(fin, each.fin)}}) * (present == 0 ? 1 : alors / present);
            debut = addDays(fin, 1);
        }
    }
    return mois;
}

double plafondDeCesJours(ContexteEvaluation& contexte, const std::vector<Periode>& jours)
{
    const double mois = moisAuChiffreDAlors(contexte, jours, "PLAFOND");
    F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    if (!heures)
        return mois * valueOrZero(contexte, "PLAF_MOIS");
    // Those that his clock gives back for the ones of a premium are no time of work.
    const double siennes = std::exchange(heures->VB_.ValeurCum_.Intermediaire, 0);
    const double plafond = valueOrZero(contexte, "PLAF_MOIS");
    heures->VB_.ValeurCum_.Intermediaire = siennes;
    return mois * plafond;
}

void addHeuresMajorees(PayeEnTrop& paye, ContexteEvaluation& contexte,
                       const std::vector<Periode>& jours)
{
    if (jours.empty())
        return;
    const Periode mois{DonneDebutDeMois(jours.front().debut), DonneFinDeMois(jours.back().fin)};
    if (!heuresPayeesEnTrop(contexte, mois))
        return;
    const double heures = heuresMajoreesReglees(contexte, mois);
    paye.heures += heures;
    paye.salaire += heures * contratConvenu(contexte, jours.back().fin).tauxHoraire;
}

SaisiesGardees saisiesDeChaqueMois(ContexteEvaluation& contexte)
{
    return saisiesGardees(contexte.donnees->file<F_SAISIEGARDEE>(),
                          contexte.salarie->SA_No_Salarie);
}

namespace {

// What closed payslips gave for these days, of a line that counts the calendar days of a month.
double montantDeCesJours(std::span<const BulletinPaye> bulletins, int rubrique, Element element,
                         const std::vector<Periode>& jours)
{
    double montant = 0;
    for (const BulletinPaye& paye : bulletins) {
        const LignePayee* ligne = paye.ligne(rubrique);
        const Periode payes = joursDe(paye);
        if (!ligne || payes.debut == 0)
            continue;
        const double tous = daysBetween(payes.debut, payes.fin) + 1;
        for (const Periode& each : jours)
            montant += ligne->colonne(int(element)) / tous *
                       std::max(0, daysBetween(std::max(each.debut, payes.debut),
                                               std::min(each.fin, payes.fin)) +
                                       1);
    }
    return montant;
}

// A flat is worth a quarter of a month for each week that began (order of 10 December 2002): what
// closed payslips gave for more weeks than he had it.
double logementDeCesJours(std::span<const BulletinPaye> bulletins, int rubrique,
                          const std::vector<Periode>& jours)
{
    struct Mois {
        double montant = 0;
        int payes = 0, enTrop = 0;
    };
    std::map<DayNumber, Mois> parMois;
    for (const BulletinPaye& paye : bulletins) {
        const LignePayee* ligne = paye.ligne(rubrique);
        const Periode payes = joursDe(paye);
        if (!ligne || payes.debut == 0)
            continue;
        Mois& mois = parMois[DonneFinDeMois(payes.fin)];
        mois.montant += ligne->colonne(int(Element::MontantSalarial));
        mois.payes += daysBetween(payes.debut, payes.fin) + 1;
        for (const Periode& each : jours)
            mois.enTrop += std::max(
                0,
                daysBetween(std::max(each.debut, payes.debut), std::min(each.fin, payes.fin)) + 1);
    }
    const auto semaines = [](int jours) {
        return std::min(4.0, std::ceil(double(jours) / DaysInAWeek));
    };
    double enTrop = 0;
    for (const Mois& mois : std::views::values(parMois))
        enTrop += mois.montant * (1 - semaines(mois.payes - mois.enTrop) / semaines(mois.payes));
    return enTrop;
}

// What somebody typed for each month, as a pass or a bonus, is paid in full in that of his
// departure, and not in the months after it.
void reprendLesMoisEntiers(ContexteEvaluation& contexte, std::span<const BulletinPaye> bulletins,
                           const std::vector<Periode>& jours, SensDesJours sens)
{
    for (const auto& [cle, typed] : saisiesDeChaqueMois(contexte)) {
        const F_RUB* rubrique = contexte.donnees->rubrique(cle.first);
        const auto element = Element(cle.second);
        if (!rubrique || !(rubrique->RU_gain || rubrique->RU_type == RubriqueCotisation) ||
            (element != Element::MontantSalarial && element != Element::MontantPatronal))
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne.estActive() || !ligne.has(element) || ligne.operande(element) != typed)
            continue;
        double montant = 0;
        for (const BulletinPaye& paye : bulletins) {
            const LignePayee* payee = paye.ligne(cle.first);
            const Periode payes = joursDe(paye);
            const bool isAfter = std::ranges::any_of(jours, [=](const Periode& each) {
                return contient(each, payes.debut) && contient(each, payes.fin);
            });
            montant += payee && isAfter ? payee->colonne(int(element)) : 0;
        }
        if (montant == 0)
            continue;
        replace(ligne, element, valeurPropre(contexte, ligne, element) - int(sens) * montant);
    }
}

} // namespace

void reprendCeQuiVientChaqueMois(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                                 double salaire, SensDesJours sens)
{
    HistoriqueDePaie paie;
    const Periode mois{DonneDebutDeMois(jours.front().debut), DonneFinDeMois(jours.back().fin)};
    paie.readEarlier(*contexte.salarie, mois);
    const int decimals = contexte.decimales.montant;
    const double paye = paie.cumul(Cumul::SalairePeriode, mois);
    // It follows what is taken back of the salary by itself, but by an older plan, or when its base
    // was typed for a month alone.
    const bool suitLeSalaire =
        suitSonDepart(contexte) && valueOf(contexte, "PRIME_SREF").has_value();
    const auto gardeSaBase = [&](const F_RUB& rubrique) {
        const LigneBulletin ligne(*contexte.bulletin, rubrique);
        return ligne.estActive() && ligne.has(Element::Base) &&
               ligne.operande(Element::Base).isEntered();
    };
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const auto taux = operandeDeRubrique(*rubrique, Element::TauxSalarial);
        const auto retire = [&](Element element, double montant) {
            retireDeLaLigne(contexte, *rubrique, element,
                            int(sens) * ArrondiDecimales(decimals, montant));
        };
        const auto takesBack = [&](Element element) {
            retire(element,
                   montantDeCesJours(paie.bulletins(), rubrique->RU_Rubrique, element, jours));
        };
        if (rubrique->RU_CodeMemo.text() == memoSante && rubrique->RU_type == RubriqueCotisation) {
            takesBack(Element::MontantSalarial);
            takesBack(Element::MontantPatronal);
        } else if (taux.isCode() && taux.code().trimmedBytes() == "AVN_VOITUR") {
            takesBack(Element::MontantSalarial);
        } else if (taux.isCode() && taux.code().trimmedBytes() == "AVN_LOGEM") {
            retire(Element::MontantSalarial,
                   logementDeCesJours(paie.bulletins(), rubrique->RU_Rubrique, jours));
        } else if (taux.isCode() && taux.code().trimmedBytes() == "PRIME_TAUX" &&
                   !(suitLeSalaire && gardeSaBase(*rubrique)) && paye > 0 &&
                   paie.rubrique(rubrique->RU_Rubrique, int(Element::Base), mois) != 0) {
            const double prime =
                paie.rubrique(rubrique->RU_Rubrique, int(Element::MontantSalarial), mois);
            retire(Element::MontantSalarial, prime * salaire / paye);
        }
    }
    reprendLesMoisEntiers(contexte, paie.bulletins(), jours, sens);
}

} // namespace ravo
