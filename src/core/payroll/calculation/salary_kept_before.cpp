#include "core/payroll/calculation/salary_kept_before.h"

#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"

#include <algorithm>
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
    double reste = 0;  // of them, those that no payslip gave back
    double rendue = 0; // the part of the day that the open one gives back
};

using JoursRetenus = std::map<DayNumber, JourRetenu>;

JoursRetenus joursRetenusParJour(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& retenus)
{
    JoursRetenus jours;
    for (const F_GHRSAL& e : retenus) {
        for (const auto& [jour, absence] :
             absencesParJour(contexte, {e}, {e.EV_PeriodeDebut, e.EV_PeriodeFin}))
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
    for (auto& [jour, retenu] : jours | std::views::reverse) {
        if (jour > siens.fin ||
            !(anyNature || retenu.evenement.NE_CodeNature == rendu.NE_CodeNature))
            continue;
        const bool named = !anyNature && contient(siens, jour);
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

DelaiDeMaintien attenteDe(DonneesDePaie& donnees, const std::vector<F_GHRSAL>& evenements)
{
    const bool isAccident = std::ranges::any_of(evenements, [&](const F_GHRSAL& e) {
        const auto motif =
            e.TA_Motif.isBlank() ? donnees.nature(e.NE_CodeNature)->TA_MotifArret : e.TA_Motif;
        return causeDeLArret(donnees, motif) == CauseDArret::AccidentDuTravail;
    });
    return isAccident ? DelaiDeMaintien::Aucune : DelaiDeMaintien::UneSemaine;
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
    const double heures = totalDe(donnees, bulletin, "CP_ARRETS", Element::Nombre);
    const double prix =
        heures > 0 ? totalDe(donnees, bulletin, "CP_ARRETS", Element::MontantSalarial) / heures : 1;

    std::vector<F_GHRSAL> siens = retenus;
    std::erase_if(siens, std::not_fn(ofThatPayslip));
    if (siens.empty())
        return {};
    const auto maintenues = salaireMaintenu(donnees, bulletin) == Maintenu::EnPartie
                                ? heuresMaintenues(contexte, siens, attenteDe(donnees, siens), prix)
                                : HeuresMaintenues();
    Part salaire, indemnites;
    for (const auto& [jour, retenu] : jours) {
        if (!ofThatPayslip(retenu.evenement))
            continue;
        const auto maintenue = maintenues.find(jour);
        if (maintenues.empty())
            salaire.add(retenu.heures, retenu.rendue);
        else if (maintenue != maintenues.end())
            salaire.add(maintenue->second.heures * prix + maintenue->second.majorations,
                        retenu.rendue);
        if (maintenues.empty() || maintenue != maintenues.end())
            indemnites.add(1, retenu.rendue);
    }
    return {total(bulletin, rubriqueDuMaintien(donnees)->RU_Rubrique, Element::MontantSalarial) *
                salaire.value(),
            total(bulletin, Rubrique::IndemnitesBrutesEnPartie, Element::MontantSalarial) *
                indemnites.value()};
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

MaintienRendu maintienRendu(ContexteEvaluation& contexte)
{
    const auto isGivenBack = [](const F_GHRSAL& e) { return valeurEvenement(e) < 0; };
    const std::vector<F_GHRSAL> ici = arretsDuBulletin(contexte);
    if (std::ranges::none_of(ici, isGivenBack) || !rubriqueDuMaintien(*contexte.donnees))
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

    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {PremierJour, contexte.finPeriode});
    MaintienRendu rendu;
    for (const BulletinPaye& paye : paie.bulletins()) {
        if (salaireMaintenu(*contexte.donnees, {&paye, 1}) == Maintenu::Non)
            continue;
        const MaintienRendu sien = renduDe(contexte, paye, jours, retenus);
        rendu.salaire += sien.salaire;
        rendu.indemnites += sien.indemnites;
    }
    const int decimals = contexte.decimales.montant;
    // The real allowances of the month before say it all, once they are typed.
    const bool areReal = valueOrZero(contexte, "IJ_REELLES") != 0;
    return {ArrondiDecimales(decimals, rendu.salaire),
            areReal ? 0 : ArrondiDecimales(decimals, rendu.indemnites)};
}

} // namespace ravo
