#include "core/payroll/calculation/closed_limits.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/calculation/kept_ceiling.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <map>

namespace ravo {
namespace {

// What is paid after a departure belongs to his last month.
DayNumber dernierJourPaye(const ContexteEvaluation& contexte)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    return depart == 0 ? contexte.finPeriode : std::min(depart, contexte.finPeriode);
}

// The year of these days, and the one before it.
struct Annees {
    Periode sienne, avant;
};
Annees anneesDe(const ContexteEvaluation& contexte)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    int annee = 0;
    while (dernierJourPaye(contexte) < pai.DonneDatesPeriode(annee).debut)
        --annee;
    return {pai.DonneDatesPeriode(annee), pai.DonneDatesPeriode(annee - 1)};
}

template <typename Compute>
double garde(ContexteEvaluation& contexte, const QString& key, const Compute& compute)
{
    return contexte.garderResultats()
               ? contexte.donnees->cache.value(key, [&] { return std::optional(compute()); })
               : compute();
}

// The closed days that absences take, by the first day of their month: their parts of the price.
std::map<DayNumber, double> partsDesMois(ContexteEvaluation& contexte)
{
    std::map<DayNumber, double> parts;
    double total = 0;
    for (const auto& [jour, heures] :
         retenuesDesMoisPasses(contexte, DonneDebutDeMois(contexte.debutPeriode))) {
        const double prix = heures == 0 ? 0 : heures * prixDeLHeure(contexte, jour);
        parts[DonneDebutDeMois(jour)] += prix;
        total += prix;
    }
    if (total == 0)
        return {};
    for (auto& [mois, part] : parts)
        part /= total;
    return parts;
}

// Without what is kept of it. Hours that were typed may have left some out.
double salaireRepris(ContexteEvaluation& contexte)
{
    const auto valeur = [&](const char* code) { return valueOrZero(contexte, code); };
    const double retenu = valeur("H_TAPEES") == 0
                              ? valeur("H_PAS_PRIX") * valeur("ABS_TAUX")
                              : valueOf(contexte, "ABS_S_PAYE") // which an older plan lacks
                                    .value_or(valeur("ABS_H_PAYE") * valeur("TAUX_HOR"));
    return valeur("ABS_MAINTI") == 0 ? retenu : retenu * valeur("HSC_PERTE");
}

bool apprendDesAbsences(const ContexteEvaluation& contexte)
{
    constexpr int heuresDejaPayees = 134; // a cumul
    return CALCCST_LitValeurCumul(contexte, heuresDejaPayees) != 0;
}

bool plafondEstTape(const ContexteEvaluation& contexte)
{
    const F_CUMSAL* plafond = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::PlafondSalarie);
    return plafond && plafond->VB_.ElementCum.isTyped() && !estRepris(plafond->VB_.ElementCum);
}

// What is below a limit, less what stays there once both have lost this.
double enMoins(double paie, double limite, double repris, double limiteReprise)
{
    return std::min(paie, limite) - std::min(paie - repris, limite - limiteReprise);
}

} // namespace

double partDeLAnneeEnCours(ContexteEvaluation& contexte)
{
    if (plafondEstTape(contexte))
        return 1;
    return garde(contexte, "closed days of this year", [&] {
        const DayNumber annee = anneesDe(contexte).sienne.debut;
        double passee = 0;
        for (const auto& [mois, part] : partsDesMois(contexte))
            passee += mois < annee ? part : 0;
        return 1 - passee;
    });
}

double plafonneReprisDeLAnPasse(ContexteEvaluation& contexte)
{
    const double part = apprendDesAbsences(contexte) ? 1 - partDeLAnneeEnCours(contexte) : 0;
    if (part == 0)
        return 0;
    const auto valeur = [&](const char* code) { return valueOrZero(contexte, code); };
    const Periode annee = anneesDe(contexte).avant;
    const double present = valeur("PLAFOND");
    const double alors =
        valeurDeLaSociete(*contexte.donnees, "PLAFOND", {annee.fin, annee.fin, annee.fin})
            .value_or(present);
    const double jours = valeur("JRS_NONPAY");
    const double perdus = valeur("PLAF_LOI") != 0 ? partSansSalaireDeLAnPasse(contexte)
                          : !gardeUnSalaire(contexte) || jours == 0
                              ? 1
                              : 1 - valeur("J_MAINTIEN") / jours;
    const double plafondRepris = part * perdus * valeur("J_PAS_PLAF") / 30 * valeur("PLAF_AVANT") *
                                 (present == 0 ? 1 : alors / present);
    const double repris = part * salaireRepris(contexte);
    const auto deLAnnee = [&](int cumul) {
        return garde(contexte, QString("cumul %1 of last year").arg(cumul), [&] {
            HistoriqueDePaie paie;
            paie.readEarlier(*contexte.salarie, annee);
            return paie.cumul(cumul, annee);
        });
    };
    const double plafond = deLAnnee(Cumul::PlafondSalarie);
    // Another program paid it: whoever earns less than the ceiling did so then.
    if (plafond <= 0)
        return std::abs(repris) < std::abs(plafondRepris) ? repris : plafondRepris;
    return enMoins(deLAnnee(Cumul::Brut), plafond, repris, plafondRepris);
}

double plafonneDejaRetire(ContexteEvaluation& contexte)
{
    return apprendDesAbsences(contexte) ? valueOrZero(contexte, "PLAF_AN_P") : 0;
}

double exonereReprisDesMoisClos(ContexteEvaluation& contexte, RepriseDApprenti valeur)
{
    if (!apprendDesAbsences(contexte))
        return 0;
    const DayNumber sien = DonneDebutDeMois(dernierJourPaye(contexte));
    const double salaire = salaireRepris(contexte);
    double total = 0;
    HistoriqueDePaie paie;
    for (const auto& [debut, part] : partsDesMois(contexte)) {
        const Periode mois{debut, DonneFinDeMois(debut)};
        if (debut >= sien)
            continue;
        paie.readEarlier(*contexte.salarie, mois);
        const double seuil =
            paie.rubrique(Rubrique::ExonerationApprenti, ColonneRubrique::Plafond, mois);
        const double brut = paie.cumul(Cumul::Brut, mois), repris = part * salaire;
        if (seuil <= 0)
            continue;
        const double exonere = enMoins(brut, seuil, repris, 0);
        if (valeur == RepriseDApprenti::Exonere)
            total += exonere;
        else if (valeur == RepriseDApprenti::AuDela)
            total += repris - exonere;
        else
            total += ((brut - repris <= seuil) - (brut <= seuil)) *
                     paie.cumul(numeroDuCumul(contexte, "PREV_PAT"), mois);
    }
    return total;
}

} // namespace ravo
