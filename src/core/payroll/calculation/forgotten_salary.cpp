#include "core/payroll/calculation/forgotten_salary.h"

#include "core/payroll/calculation/closed_stoppages.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/kept_days.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <ranges>

namespace ravo {
namespace {

// What that stoppage has of the salary of these days.
MaintienOublie partDe(ContexteEvaluation& contexte, const ArretConnu& arret,
                      const std::map<DayNumber, double>& parJour)
{
    const DayNumber fin = arret.jours.fin == 0 ? DateSansFin : arret.jours.fin;
    const auto premier = parJour.lower_bound(arret.jours.debut);
    const auto apres = parJour.upper_bound(fin);
    if (premier == parJour.end() || premier == apres)
        return {};
    MaintienOublie part;
    for (const auto& [jour, salaire] : std::ranges::subrange(premier, apres))
        part.salaire += salaire;
    part.indemnites =
        indemnitesJournalieres(contexte, causeDeLArret(*contexte.donnees, arret.motif),
                               arret.jours.debut, {premier->first, std::prev(apres)->first})
            .value_or(0);
    return part;
}

// What the law has a closed payslip keep for the days of that stoppage. Nothing when it gave some
// of its hours back: these are settled by their days.
MaintienOublie duSur(ContexteEvaluation& contexte, const BulletinPaye& paye,
                     const ArretConnu& arret, const std::vector<F_GHRSAL>& evenements)
{
    const Periode payes = joursDe(paye);
    std::vector<F_GHRSAL> siens;
    std::ranges::copy_if(evenements, std::back_inserter(siens),
                         [&](const F_GHRSAL& e) { return contient(payes, e.EV_DateValidite); });
    if (siens.empty() || std::ranges::any_of(siens, isGivenBack))
        return {};
    return partDe(contexte, arret, maintienParJour(contexte, paye, siens, MaintienPaye::Depuis));
}

// The part of it that a later payslip has paid beyond its own days, with or without the allowances.
double partRattrapee(DonneesDePaie& donnees, const BulletinPaye& paye, const MaintienOublie& du,
                     const MaintienOublie& oublie)
{
    constexpr Element montant = Element::MontantSalarial;
    const std::span<const BulletinPaye> bulletin(&paye, 1);
    const double kept = montantPaye(bulletin, rubriqueDuMaintien(donnees)->RU_Rubrique, montant);
    const bool isWhole = salaireMaintenu(donnees, bulletin) == Maintenu::EnEntier;
    const bool isAdvanced =
        isWhole || montantPaye(bulletin, Rubrique::IndemnitesBrutesEnPartie, montant) != 0;
    const auto parts = [=](const MaintienOublie& each) {
        return each.salaire - (isAdvanced ? 0 : each.indemnites);
    };
    const double its = isWhole ? salairePerdu(donnees, bulletin) : parts(du);
    return parts(oublie) <= 0 ? 1 : std::max(0.0, kept - its) / parts(oublie);
}

// It had no line for it, or lines that had nothing: by then the stoppage was so short that its
// allowances paid more than the law asks for. Days of rest have allowances alone.
bool naRienGarde(const BulletinPaye& paye, int rubrique, const ArretConnu& arret)
{
    constexpr int threeWeeks = 21; // the first of which may have nothing
    const LignePayee* salaire = paye.ligne(rubrique);
    const LignePayee* indemnites = paye.ligne(Rubrique::IndemnitesBrutesEnPartie);
    const auto hasAmount = [](const LignePayee* ligne) {
        return ligne && ligne->valeurs[std::size_t(Element::MontantSalarial)] != 0;
    };
    if (isRepris(paye.affectation) || hasAmount(salaire) || hasAmount(indemnites))
        return false;
    return !salaire || (indemnites && daysBetween(arret.jours.debut,
                                                  paye.affectation.HA_FinPaiement) < threeWeeks);
}

// What it kept is that of other stoppages alone: this one was still too short to have more than its
// allowances. How long it was to be isn't known any more, but its amounts tell; those of days of
// rest are allowances alone.
bool aGardeLesAutres(ContexteEvaluation& contexte, const BulletinPaye& paye, int rubrique,
                     const ArretConnu& arret, std::vector<F_GHRSAL> evenements)
{
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        return !contient(joursDe(paye), e.EV_DateValidite) || isGivenBack(e);
    });
    const bool hasOthers = std::ranges::any_of(
        evenements, [&](const F_GHRSAL& e) { return e.EV_PeriodeDebut < arret.jours.debut; });
    if (isRepris(paye.affectation) || !hasOthers)
        return false;
    const MaintienOublie sien = duSur(contexte, paye, arret, evenements);
    if (sien.salaire == 0 && sien.indemnites == 0)
        return false;
    const auto gardes = maintienParJour(contexte, paye, evenements);
    MaintienOublie autres;
    for (const ArretConnu& each : arretsAMaintenir(contexte)) {
        if (each.jours.debut == arret.jours.debut)
            continue;
        const MaintienOublie part = partDe(contexte, each, gardes);
        autres.salaire += part.salaire;
        autres.indemnites += part.indemnites;
    }
    const bool areOfRest = sien.salaire == 0;
    const double reste =
        montantPaye({&paye, 1}, areOfRest ? int(Rubrique::IndemnitesBrutesEnPartie) : rubrique,
                    Element::MontantSalarial) -
        (areOfRest ? autres.indemnites : autres.salaire);
    return std::abs(reste) < std::abs(reste - (areOfRest ? sien.indemnites : sien.salaire));
}

MaintienOublie chercheLeMaintienOublie(ContexteEvaluation& contexte)
{
    constexpr double nearlyAll = 0.98;
    const F_RUB* rubrique = rubriqueDuMaintien(*contexte.donnees);
    const std::vector<F_GHRSAL> ici = arretsDuBulletin(contexte);
    const std::vector<ArretConnu> arrets = arretsAMaintenir(contexte);
    const auto arret = std::ranges::find_if(arrets, [&](const ArretConnu& each) {
        return each.jours.debut < contexte.debutPeriode &&
               retenuDe(ici, each.jours) == Retenu::LaSuite;
    });
    if (!rubrique || arret == arrets.end())
        return {};
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie,
                     {DonneDebutDeMois(arret->jours.debut), addDays(contexte.debutPeriode, -1)});
    std::vector<F_GHRSAL> evenements = arretsDejaPayes(contexte);
    std::erase_if(evenements,
                  [&](const F_GHRSAL& e) { return estDUnArretAnnule(*contexte.donnees, e); });
    const auto keptNothing = [&](const BulletinPaye& paye) {
        return naRienGarde(paye, rubrique->RU_Rubrique, *arret) ||
               aGardeLesAutres(contexte, paye, rubrique->RU_Rubrique, *arret, evenements);
    };
    const auto bulletins = paie.bulletins();
    if (std::ranges::none_of(bulletins, keptNothing))
        return {};
    MaintienOublie oublie;
    double rattrapee = 0;
    for (const BulletinPaye& paye : bulletins) {
        const MaintienOublie du = duSur(contexte, paye, *arret, evenements);
        if (keptNothing(paye)) {
            oublie.salaire += du.salaire;
            oublie.indemnites += du.indemnites;
        } else if (oublie.salaire > 0 || oublie.indemnites > 0) {
            rattrapee += partRattrapee(*contexte.donnees, paye, du, oublie);
        }
    }
    const double reste = rattrapee > nearlyAll ? 0 : 1 - rattrapee;
    const int decimals = contexte.decimales.montant;
    return {ArrondiDecimales(decimals, reste * oublie.salaire),
            ArrondiDecimales(decimals, reste * oublie.indemnites)};
}

} // namespace

MaintienOublie maintienOublie(ContexteEvaluation& contexte)
{
    if (!contexte.garderResultats())
        return chercheLeMaintienOublie(contexte);
    std::optional<MaintienOublie> oublie;
    const auto kept = [&](const char* key, double MaintienOublie::*montant) {
        return contexte.donnees->cache.value(key, [&] {
            if (!oublie)
                oublie = chercheLeMaintienOublie(contexte);
            return std::optional((*oublie).*montant);
        });
    };
    return {kept("forgotten salary", &MaintienOublie::salaire),
            kept("its allowances", &MaintienOublie::indemnites)};
}

} // namespace ravo
