#include "core/payroll/events/settled_overtime.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/open_days.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/work_left_out.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <cmath>
#include <set>

namespace ravo {

namespace {

// Of the periods that follow each other up to the last settled day, the one that holds `jour`.
Periode settledPeriod(const DescripteurPeriodicite& periodicite, DayNumber settled, DayNumber jour)
{
    if (periodicite.periodicite != Periodicite::Semaine) {
        const DayNumber debut = EVT_DebutDePeriode(periodicite.periodicite, jour);
        return {debut, endOfPeriod(debut, periodicite, settled)};
    }
    const int length = DaysInAWeek * std::max(periodicite.nbSemaines, 1);
    const DayNumber fin = addDays(settled, -(daysBetween(jour, settled) / length * length));
    return {addDays(fin, 1 - length), fin};
}

// What was typed for the month of that payslip has no week.
bool isTypedByMonth(ContexteEvaluation& contexte, DayNumber fin)
{
    constexpr double negligible = 0.01;
    const Periode mois{DonneDebutDeMois(fin), DonneFinDeMois(fin)};
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, mois);
    double total = 0;
    std::vector<int> cumuls;
    for (const char* code : cumulsDHeuresSup) {
        if (const F_CUMSAL* cumul = cumulNomme(contexte, code)) {
            cumuls.push_back(cumul->VB_Numero);
            total += paie.cumul(cumul->VB_Numero, mois);
        }
    }
    total = avecLesHeuresReprises(
        total, paie, mois, {Rubrique::HeuresSup10, Rubrique::HeuresSup25, Rubrique::HeuresSup50});
    for (const F_GHRSAL& e :
         evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           mois.debut, mois.fin)) {
        if (!isCancelled(e) && isPaidEvent(contexte, e) &&
            std::ranges::any_of(cumuls,
                                [&](int cumul) { return alimente(*contexte.donnees, e, cumul); }))
            total -= e.EV_Valeur;
    }
    return std::abs(total) > negligible;
}

// A planning may have more hours than the contract, which are overtime once a run counts them: it
// did by the former planning, or hours were typed, or both teams together have too many.
bool canBeSettled(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe, Periode periode,
                  const F_PARFOR_GHR_PHS& heuresSup, Events all)
{
    const auto isTypedWork = [&](const F_GHRSAL& e) {
        return countsAsWork(contexte, e) && !estCommePrevu(e);
    };
    const auto isCounted = [](const F_GHRSAL& e) {
        return !isCancelled(e) && hasAny(e, {EtatEvenement::CompteEnHeuresSup});
    };
    const auto isReplanned = [&](const Periode& convenu) {
        return convenu.debut <= periode.fin && periode.debut <= convenu.fin;
    };
    return heuresSupDatees(contexte, heuresSup, all) &&
           (std::ranges::any_of(all, isOfARun) || std::ranges::any_of(all, isTypedWork) ||
            (std::ranges::any_of(groupe.convenus, isReplanned) &&
             !aUnAutreContrat(contexte, periode.fin) &&
             (std::ranges::any_of(all, isCounted) || jointDeuxPlannings(contexte, periode))));
}

struct Difference {
    ShortString<4> nature;
    double heures = 0; // due, less those that were paid
};

double heuresDe(const ShortString<4>& nature, Events evenements)
{
    double heures = 0;
    for (const F_GHRSAL& e : evenements)
        heures += e.NE_CodeNature == nature ? e.EV_Valeur.get() : 0;
    return heures;
}

std::vector<Difference> differences(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                                    Periode worked, Events base, Events paid)
{
    std::vector<Difference> found;
    const HeuresDues dues = heuresDues(contexte, heuresSup, worked, base);
    for (auto [nature, due] : dues.parSeuil) {
        due -= heuresDe(nature, paid);
        if (std::abs(due) > dues.arrondi + NegligibleHours)
            found.push_back({nature, due});
    }
    return found;
}

// The arrears of a contract that was agreed since have settled the hours that were known then.
// While they wait, no payslip has paid more than it had.
std::vector<F_GHRSAL> regleesParLeRappel(ContexteEvaluation& contexte,
                                         const F_PARFOR_GHR_PHS& heuresSup, Periode worked,
                                         Events base, Events paid)
{
    constexpr double rounding = 0.01;
    std::vector<F_GHRSAL> reglees(paid.begin(), paid.end());
    if (std::abs(contratPaye(contexte, worked.fin).heures -
                 contratConvenu(contexte, worked.fin).heures) <= rounding)
        return reglees;
    std::vector<F_GHRSAL> alors(base.begin(), base.end());
    const auto apprises =
        std::erase_if(alors, [&](const F_GHRSAL& e) { return !isPaidEvent(contexte, e); });
    std::ranges::copy(suitLePlanningConvenu(contexte, alors), std::back_inserter(alors));
    reglees.clear();
    const bool aSonRappel = apprises != 0 && attendSonRappel(*contexte.fiche, worked.fin);
    for (const auto& [nature, heures] : heuresDues(contexte, heuresSup, worked, alors).parSeuil) {
        F_GHRSAL& reglee = reglees.emplace_back();
        reglee.NE_CodeNature = nature;
        reglee.EV_Valeur = aSonRappel ? std::min(heures, heuresDe(nature, paid)) : heures;
    }
    return reglees;
}

// Without those beside his stay, unless closed payslips have paid all of them.
std::optional<Periode> joursARegler(ContexteEvaluation& contexte, Periode periode)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const Periode payes{periode.debut,
                        std::min(periode.fin, addDays(premierJourAPayer(fiche), -1))};
    const bool estApres = depart != 0 && depart < payes.debut;
    return (estApres || payes.fin < embaucheReportee(fiche)) && payes.debut <= payes.fin
               ? payes
               : whileEmployed(fiche, periode);
}

// Told once a payslip of this month was closed alone, it counts on that of the next month: so does
// its overtime.
bool compteraPlusTard(const ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    const auto& salaire = contexte.fiche->FP_Salaire_;
    return e.EV_PeriodeFin < salaire.DebutPeriodePaie && e.EV_DateValidite > salaire.FinPeriodePaie;
}

// Calls `settle` on each period that changed, with its events, the differences that open events
// make of it, and those that it owes.
template <typename Settle>
void forEachChange(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                   const Settle& settle)
{
    for (const Periode& changed : periodesCorrigees(contexte, groupe)) {
        if (isTypedByMonth(contexte, changed.fin))
            continue;
        forEachOvertimePeriod(
            contexte, groupe, changed,
            [&](Periode periode, Events tous, const F_PARFOR_GHR_PHS& heuresSup) {
                const auto attendues = std::ranges::stable_partition(
                    tous, [&](const F_GHRSAL& e) { return !compteraPlusTard(contexte, e); });
                const Events all(tous.begin(), attendues.begin());
                const std::optional<Periode> worked = joursARegler(contexte, periode);
                if (!worked || !canBeSettled(contexte, groupe, periode, heuresSup, all))
                    return;
                const auto own = std::ranges::stable_partition(all, std::not_fn(isOfARun));
                const Events others(all.begin(), own.begin());
                const auto open = std::ranges::stable_partition(
                    own, [&](const F_GHRSAL& e) { return isPaidEvent(contexte, e); });
                const Events base = deSesSejours(contexte, others);
                std::vector<F_GHRSAL> reglees = regleesParLeRappel(
                    contexte, heuresSup, *worked, base, Events(own.begin(), open.begin()));
                settle(*worked, base, Events(open.begin(), open.end()),
                       differences(contexte, heuresSup, *worked, base, reglees));
            });
    }
}

} // namespace

DayNumber embaucheReportee(const F_RENSSAL& fiche)
{
    constexpr int longestDelay = 12; // in months: no payslip is read for who is here since long
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    if (cloture == 0 || embauche > fiche.FP_GHR_DateDerEnregHS ||
        embauche < AjouteMois(cloture, -longestDelay))
        return 0;
    const std::optional<Periode> connu = sejourConnu(fiche);
    return connu && connu->debut < embauche ? embauche : DayNumber(0);
}

DayNumber departAnnule(const F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (depart == 0 && !(fiche.FP_Salaire_.Clot & IndicateurCloture::CongesSoldes) &&
        !isFixedTerm(fiche))
        return 0;
    const std::optional<Periode> connu = sejourConnu(fiche);
    return connu && connu->fin != DateSansFin && (depart == 0 || connu->fin < depart)
               ? connu->fin
               : DayNumber(0);
}

// Other working days from the middle of a week on give it, or the weeks that it goes with, more
// hours than either planning has.
bool jointDeuxPlannings(ContexteEvaluation& contexte, Periode semaine)
{
    constexpr double negligible = 0.01, rounded = 0.5;
    const double semaines = (daysBetween(semaine.debut, semaine.fin) + 1.0) / DaysInAWeek;
    const HeuresPrevues prevues(contexte, semaine);
    double avant = 0, apres = 0;
    for (const DayNumber jour : joursDe(semaine)) {
        avant += prevues.selonLePlanDu(semaine.debut, jour);
        apres += prevues.selonLePlanDu(semaine.fin, jour);
    }
    const double seul = std::max(avant, apres);
    return prevues.somme(semaine) > seul + negligible &&
           seul <
               semaines * heuresParSemaine(contratConvenu(contexte, semaine.fin).heures) + rounded;
}

std::vector<Periode> periodesCorrigees(ContexteEvaluation& contexte,
                                       const ParametresHeuresSup& groupe)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber settled = fiche.FP_GHR_DateDerEnregHS;
    const DescripteurPeriodicite periodicite = periodiciteDe(groupe.heuresSup);
    if (settled == 0 || periodicite.periodicite == Periodicite::Autre)
        return {};
    const DayNumber here = premierJourRegleIci(fiche);
    std::set<std::pair<DayNumber, DayNumber>> periods;
    const auto add = [&](DayNumber jour) {
        const Periode periode = groupe.anciennes.empty() ? settledPeriod(periodicite, settled, jour)
                                                         : periodeReglee(fiche, groupe, jour).jours;
        if (periode.fin <= settled)
            periods.emplace(periode.debut, periode.fin);
        return periode;
    };
    // The first payslip here settled the whole period that its month cuts.
    const auto addFrom = [&](DayNumber premier, Periode jours) {
        for (DayNumber jour = std::max(jours.debut, premier); jour <= std::min(settled, jours.fin);)
            jour = addDays(add(jour).fin, 1);
    };
    const auto addAll = [&](Periode jours) { addFrom(here, jours); };
    // A departure that is learnt late takes the days after it out of its week, and those of others.
    // One that is put off gives them back.
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (depart >= here && depart != 0) {
        const DayNumber dernier = std::min(settled, std::max(depart, dernierJourPaye(fiche)));
        const std::optional<Periode> connu = sejourConnu(fiche);
        for (DayNumber jour = connu ? std::max(here, std::min(connu->fin, depart)) : depart;
             jour <= dernier;)
            jour = addDays(add(jour).fin, 1);
    }
    // So does a hiring that turns out to be later.
    if (const DayNumber embauche = embaucheReportee(fiche); embauche > here)
        addAll({sejourConnu(fiche)->debut, embauche});
    for (const F_GHRSAL& e : evenementsValides(contexte.donnees->file<F_GHRSAL>(),
                                               fiche.SA_No_Salarie, premierJourAPayer(fiche))) {
        if (isCancelled(e) || e.EV_PeriodeDebut == 0 || isPaidEvent(contexte, e) ||
            compteraPlusTard(contexte, e) ||
            !(isOfARun(e) || countsAsWork(contexte, e) || estUneAbsence(*contexte.donnees, e) ||
              estPayeeCommeTravail(*contexte.donnees, e)))
            continue;
        addFrom(estOublieAilleurs(contexte, e, here) ? e.EV_PeriodeDebut.get() : here,
                {e.EV_PeriodeDebut, e.EV_PeriodeFin});
        // A day off takes hours of a night that ended the week before.
        const DayNumber dimanche = addDays(DonneLundiDeLaSemaine(e.EV_PeriodeDebut), -1);
        if (dimanche >= here && dimanche < settled &&
            aUneNuitEnPlus(evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                 fiche.SA_No_Salarie, {dimanche, dimanche}),
                           dimanche))
            add(dimanche);
    }
    std::ranges::for_each(groupe.convenus, addAll);
    std::vector<Periode> changed;
    for (const auto& [debut, fin] : periods)
        changed.push_back({debut, fin});
    return changed;
}

std::vector<Periode> heuresSupARegler(ContexteEvaluation& contexte,
                                      const ParametresHeuresSup& groupe)
{
    std::vector<Periode> periods;
    forEachChange(
        contexte, groupe,
        [&](Periode worked, Events base, Events open, const std::vector<Difference>& due) {
            const auto isThere = [&](const Difference& difference) {
                return std::ranges::any_of(open, [&](const F_GHRSAL& e) {
                    return e.NE_CodeNature == difference.nature &&
                           std::abs(e.EV_Valeur - difference.heures) < 0.005;
                });
            };
            // Other hours may have as much overtime: a run is to count them, and marks them.
            if (open.size() != due.size() || !std::ranges::all_of(due, isThere) ||
                (!open.empty() && !EvenementsACompter(contexte, worked).sontMarques(base)))
                periods.push_back(worked);
        });
    return periods;
}

std::vector<HeuresSupARetaper> heuresSupARetaper(ContexteEvaluation& contexte,
                                                 const ParametresHeuresSup& groupe)
{
    std::vector<HeuresSupARetaper> found;
    const auto visit = [&](Periode periode, Events all, const F_PARFOR_GHR_PHS& heuresSup,
                           bool byMonth) {
        const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
        const auto late = std::ranges::stable_partition(
            all, [&](const F_GHRSAL& e) { return isPaidEvent(contexte, e); });
        const auto isTyped = [&](const F_GHRSAL& e) {
            return !isOfARun(e) && isOfThresholds(heuresSup, e);
        };
        const bool isTypedByWeek = std::any_of(all.begin(), late.begin(), isTyped) &&
                                   !heuresSupDatees(contexte, heuresSup, all);
        if (!worked || !(byMonth || isTypedByWeek))
            return;
        std::vector<F_GHRSAL> avant(all.begin(), late.begin()), maintenant(all.begin(), all.end());
        std::vector<F_GHRSAL> retapees(late.begin(), late.end());
        std::erase_if(retapees, std::not_fn(isTyped));
        std::map<QString, double> heures;
        const auto add = [&](std::vector<F_GHRSAL>& evenements, Events retapees, int sign) {
            std::erase_if(evenements,
                          [&](const F_GHRSAL& e) { return isOfThresholds(heuresSup, e); });
            for (const Difference& due : differences(contexte, heuresSup, *worked,
                                                     deSesSejours(contexte, evenements), retapees))
                heures[due.nature.text()] += sign * due.heures;
        };
        add(maintenant, retapees, 1);
        add(avant, {}, -1);
        for (const auto& [nature, ecart] : heures) {
            if (std::abs(ecart) > NegligibleHours)
                found.push_back({*worked, nature, ecart});
        }
    };
    for (const Periode& changed : periodesCorrigees(contexte, groupe)) {
        const bool byMonth = isTypedByMonth(contexte, changed.fin);
        forEachOvertimePeriod(contexte, groupe, changed,
                              [&](Periode periode, Events all, const F_PARFOR_GHR_PHS& heuresSup) {
                                  visit(periode, all, heuresSup, byMonth);
                              });
    }
    return found;
}

void regleLesHeuresSupPassees(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe)
{
    forEachChange(
        contexte, groupe,
        [&](Periode worked, Events base, Events open, const std::vector<Difference>& due) {
            for (const F_GHRSAL& e : open)
                removeEvenement(contexte, e);
            const EvenementsACompter aCompter(contexte, worked);
            for (F_GHRSAL& e : base) {
                if (countsAsWork(contexte, e))
                    setFlag(contexte, e, EtatEvenement::CompteEnHeuresSup, aCompter.contains(e));
            }
            for (const Difference& difference : due)
                createComputed(contexte, difference.nature, worked, difference.heures,
                               EtatEvenement::Impose);
        });
}

} // namespace ravo
