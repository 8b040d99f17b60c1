#include "core/payroll/events/overtime.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/agreement.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>
#include <set>

namespace ravo {

namespace {

// Periods of several weeks are the same for all, whenever they came (article D3121-27).
DayNumber firstUnrecorded(const F_RENSSAL& fiche, DayNumber recorded,
                          const DescripteurPeriodicite& periodicite, DayNumber premiereSemaine)
{
    if (recorded != 0)
        return addDays(recorded, 1);
    const DayNumber first = fiche.FP_GHR_DateDerEnreg != 0 ? addDays(fiche.FP_GHR_DateDerEnreg, 1)
                                                           : fiche.FP_Societe_.DateDEmbauche.get();
    // Nothing is planned or entered that early, and day 0 is no date.
    constexpr DayNumber earliest = 32;
    const DayNumber debut = EVT_DebutDePeriode(periodicite.periodicite, std::max(first, earliest));
    if (periodicite.periodicite != Periodicite::Semaine)
        return debut;
    const DayNumber premiere = EVT_DebutDePeriode(periodicite.periodicite, premiereSemaine);
    const int length = DaysInAWeek * std::max(periodicite.nbSemaines, 1);
    return addDays(debut, -((daysBetween(premiere, debut) % length + length) % length));
}

// Of the periods that follow or precede `start`, the end of the last that is over by `limit`.
DayNumber lastEndBy(const DescripteurPeriodicite& periodicite, DayNumber start, DayNumber limit)
{
    if (periodicite.periodicite == Periodicite::Mois)
        return DonneFinMoisPrecedent(limit, 2);
    if (periodicite.periodicite != Periodicite::Semaine)
        return limit;
    const int length = DaysInAWeek * std::max(periodicite.nbSemaines, 1);
    const DayNumber anEnd = endOfPeriod(start, periodicite, limit);
    return addDays(limit, -((daysBetween(anEnd, limit) % length + length) % length));
}

// The periods of a leaver go on to the one that holds his last day.
template <typename EndOfNext>
DayNumber untilDeparture(const F_RENSSAL& fiche, DayNumber jour, DayNumber fin,
                         const EndOfNext& endOfNext)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const DayNumber horizon = jour != 0 ? jour : SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    while (fin < depart && depart <= horizon)
        fin = endOfNext(addDays(fin, 1));
    return fin;
}

Periode unrecordedPeriods(const F_RENSSAL& fiche, DayNumber recorded,
                          const DescripteurPeriodicite& periodicite, DayNumber premiereSemaine,
                          DayNumber jour)
{
    const DayNumber debut = firstUnrecorded(fiche, recorded, periodicite, premiereSemaine);
    // The weeks that the month takes, of which these periods take as many as are whole.
    DescripteurPeriodicite parSemaine = periodicite;
    parSemaine.nbSemaines = 1;
    const DayNumber fin = lastEndBy(periodicite, debut, EVT_PeriodeHeuresSup(parSemaine, jour).fin);
    return {debut, untilDeparture(fiche, jour, fin, [&](DayNumber suivant) {
                return endOfPeriod(suivant, periodicite, fiche.FP_Societe_.DateDepart);
            })};
}

// The same for who has had other rules.
Periode unrecordedPeriods(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber jour)
{
    constexpr DescripteurPeriodicite parSemaine{Periodicite::Semaine};
    const DayNumber reglees = fiche.FP_GHR_DateDerEnregHS;
    DayNumber debut = firstUnrecorded(fiche, reglees, parSemaine, groupe.premiereSemaine);
    if (reglees == 0)
        debut = periodeReglee(fiche, groupe, debut).jours.debut;
    DescripteurPeriodicite mois = periodiciteDe(groupe.heuresSup);
    mois.nbSemaines = 1;
    const DayNumber limite = EVT_PeriodeHeuresSup(mois, jour).fin;
    const Periode derniere = periodeReglee(fiche, groupe, limite).jours;
    DayNumber fin = derniere.fin <= limite ? derniere.fin : addDays(derniere.debut, -1);
    return {debut, untilDeparture(fiche, jour, fin, [&](DayNumber suivant) {
                return periodeReglee(fiche, groupe, suivant).jours.fin;
            })};
}

// The yearly count of overtime, from period to period.
class AnnualCount {
public:
    AnnualCount(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe, double count)
        : contexte_(contexte), repos_(groupe.repos), count_(count)
    {
    }

    void enter(Periode periode)
    {
        const DayNumber yearEnd = JourDepuisDate(31, 12, DateDepuisJour(periode.debut).annee);
        if (repos_.GR_.RC_.RAZ_CumulAnnuelHS && contient(periode, yearEnd))
            count_ = 0;
    }

    void add(double hours, int sign = 1)
    {
        if (hours == 0)
            return;
        const double free = CALCCST_CalculUneConstante(contexte_, repos_.GR_.RC_.Seuil_HeuresHS);
        count_ += sign * std::max(hours - free, 0.0);
    }

    double value() const { return count_; }

private:
    ContexteEvaluation& contexte_;
    const F_PARFOR_GHR_PRC& repos_;
    double count_;
};

double heuresDuContingent(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                          Events evenements)
{
    return sumOf(contexte, evenements, OptionNature::Contingent) +
           heuresSupDuSalaire(contexte, heuresSup, evenements);
}

// Answers what the new events add to the quota.
double GHR_CreeEvenementsSeuilsHS(ContexteEvaluation& contexte, Periode periode,
                                  const HeuresDues& dues)
{
    std::vector<F_GHRSAL> created;
    for (const auto& [nature, heures] : dues.parSeuil) {
        if (heures != 0)
            created.push_back(
                createComputed(contexte, nature, periode, heures, EtatEvenement::Impose));
    }
    return sumOf(contexte, created, OptionNature::Contingent);
}

double GHR_SommeBaseHS(ContexteEvaluation& contexte, Events evenements, Periode periode)
{
    reportUnvalued(contexte, evenements, OptionNature::BaseHeuresSup);
    const EvenementsACompter aCompter(contexte, periode);
    for (F_GHRSAL& evenement : evenements)
        setFlag(contexte, evenement, EtatEvenement::CompteEnHeuresSup,
                aCompter.contains(evenement));
    return sumOf(contexte, evenements, OptionNature::BaseHeuresSup);
}

} // namespace

void laisseACompter(ContexteEvaluation& contexte, const F_GHRSAL& heures)
{
    for (F_GHRSAL& e : evenementsFinissant(contexte.donnees->file<F_GHRSAL>(), heures.SA_No_Salarie,
                                           {heures.EV_PeriodeDebut, heures.EV_PeriodeFin}))
        setFlag(contexte, e, EtatEvenement::CompteEnHeuresSup, false);
    removeEvenement(contexte, heures);
}

namespace {

// Answers the period's share of the quota.
double computeOvertime(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                       Periode periode, Events all)
{
    const auto others = withoutOwn(contexte, all, [](const F_GHRSAL& e) { return isOfARun(e); });
    const double entered = heuresDuContingent(contexte, heuresSup, others.value_or(all));
    const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
    if (!others || !worked)
        return entered;
    const Events base = deSesSejours(contexte, *others);
    if (GHR_SommeBaseHS(contexte, base, *worked) == 0)
        return entered;
    const HeuresDues dues = heuresDues(contexte, heuresSup, *worked, base);
    const bool typed =
        !heuresSupDatees(contexte, heuresSup, base) &&
        std::ranges::any_of(base, [&](const F_GHRSAL& e) {
            const bool counts =
                isValued(e) ? e.EV_Valeur != 0 : e.CT_Nombre.isCode() || e.CT_Nombre.value() != 0;
            return counts && isOfThresholds(heuresSup, e);
        });
    if (typed && dues.dontHeuresSup())
        contexte.report(
            programText(u"TPSDBL").arg(FormateDate(periode.debut), FormateDate(periode.fin)));
    return entered + GHR_CreeEvenementsSeuilsHS(contexte, *worked, dues);
}

bool isRest(const F_GHRSAL& evenement)
{
    return hasAny(evenement, {EtatEvenement::HeuresCalculees, EtatEvenement::JoursCalcules});
}

double remainderOf(Events evenements, double journee)
{
    double hours = 0;
    for (const F_GHRSAL& e : evenements) {
        if (hasAny(e, {EtatEvenement::HeuresCalculees}) && hasAny(e, {EtatEvenement::ReposAcquis}))
            hours += e.EV_Valeur;
        else if (hasAny(e, {EtatEvenement::JoursCalcules}))
            hours -= e.EV_Valeur * journee;
    }
    return hours;
}

double GHR_CalculeReposCompensateur(ContexteEvaluation& contexte, const F_PARFOR_GHR_PRC& fiche,
                                    Events evenements, Periode periode, double annual)
{
    const auto& repos = fiche.GR_.RC_;
    reportUnvalued(contexte, evenements, OptionNature::BaseRepos);
    double base = sumOf(contexte, evenements, OptionNature::BaseRepos);
    if (base == 0)
        return 0;
    const F_GHR* travail = contexte.donnees->nature(parametresTemps().NatureHTrav);
    if (travail && travail->NE_BaseDeCalcul.test(OptionNature::BaseRepos))
        base += ecartDesAbsences(contexte, evenements, periode);
    const std::map<int, double> cumuls = GHR_CumuleNaturesACumuler(contexte, evenements);
    const QScopedValueRollback seen(contexte.evenements.cumuls, &cumuls);
    const auto valueOf = [&](const Operand& o) { return CALCCST_CalculUneConstante(contexte, o); };

    const double room =
        std::max(contingentAnnuel(contexte, repos.Contingent_AnnuelHS) - annual, 0.0);
    const double beyond = std::max(
        base - valueOf(room > 0 ? repos.SeuilHS_DansContingent : repos.SeuilHS_HorsContingent),
        0.0);
    const double inside = std::min(beyond, room);
    return inside * valueOf(repos.TauxHS_DansContingent) +
           (beyond - inside) * valueOf(repos.TauxHS_HorsContingent);
}

// Answers the balance that is left.
double GHR_ConvertitHeuresRCEnJours(ContexteEvaluation& contexte, const F_PARFOR_GHR_PRC& fiche,
                                    F_GHRSAL heures, double solde, double journee)
{
    const auto& nature = fiche.GR_.RC_.JReposAcquis;
    if (nature.isBlank() || journee <= 0 || heures.NoEnreg == 0)
        return solde;
    setFlag(contexte, heures, EtatEvenement::ReposAcquis, true);
    const Periode jour{heures.EV_PeriodeDebut, heures.EV_PeriodeDebut};
    for (solde += heures.EV_Valeur; solde >= journee - NegligibleHours; solde -= journee) {
        if (createComputed(contexte, nature, jour, 1, EtatEvenement::JoursCalcules).NoEnreg == 0)
            break;
    }
    return solde;
}

} // namespace

ParametresHeuresSup parametresHeuresSup(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    const int numero = groupeDuPlanning(donnees.file<F_GHRTAB>(), fiche.FP_GHR_CodePAM);
    const auto repos = donnees.file<F_PARFOR_GHR_PRC>();
    PARFOR_PrepareCleGHRPRC(*repos, numero);
    ParametresHeuresSup groupe{heuresSupDuGroupe(donnees, numero),
                               found(SCHERCHER(repos, 1)) ? *repos : F_PARFOR_GHR_PRC()};
    groupe.premiereSemaine = premiereSemaineDe(groupe.heuresSup);
    groupe.anciennes = reglesAnciennes(donnees, fiche, groupe.heuresSup, groupe.convenus);
    return groupe;
}

Periode periodeDesHeuresSup(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe,
                            DayNumber jour)
{
    if (!groupe.anciennes.empty())
        return unrecordedPeriods(fiche, groupe, jour);
    return unrecordedPeriods(fiche, fiche.FP_GHR_DateDerEnregHS, periodiciteDe(groupe.heuresSup),
                             groupe.premiereSemaine, jour);
}

Periode periodeDuRepos(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber jour)
{
    return unrecordedPeriods(fiche, fiche.FP_GHR_DateDerEnregRC, periodiciteDe(groupe.repos),
                             groupe.premiereSemaine, jour);
}

void setDateEnregistrement(F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber date)
{
    if (date != 0) {
        fiche.FP_GHR_DateDerEnregHS = periodeDesHeuresSup(fiche, groupe, date).fin;
        fiche.FP_GHR_DateDerEnregRC = periodeDuRepos(fiche, groupe, date).fin;
    }
    fiche.FP_GHR_DateDerEnreg = date;
}

void GHR_TraiteHSSalarie(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                         Periode range, std::span<const Periode> dues)
{
    accordeAuContrat(contexte, range);
    for (const F_GHRSAL& perimee : heuresSupSansPeriode(contexte, groupe, range.fin))
        laisseACompter(contexte, perimee);
    AnnualCount annual(contexte, groupe, contexte.fiche->FP_GHR_CumulAnnuelHS);
    forEachOvertimePeriod(
        contexte, groupe, range,
        [&](Periode periode, Events evenements, const F_PARFOR_GHR_PHS& heuresSup) {
            annual.enter(periode);
            const bool isDue = dues.empty() || std::ranges::count(dues, periode) != 0;
            annual.add(isDue ? computeOvertime(contexte, heuresSup, periode, evenements)
                             : heuresDuContingent(contexte, heuresSup, evenements));
        });
    contexte.fiche->FP_GHR_ContingentHSEnCours = annual.value();
}

void GHR_TraiteRCSalarie(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                         Periode range)
{
    const auto& repos = groupe.repos.GR_.RC_;
    const double journee = CALCCST_CalculUneConstante(contexte, repos.Journee);
    double solde = contexte.fiche->FP_GHR_SoldeRCReel;
    AnnualCount annual(contexte, groupe, contexte.fiche->FP_GHR_CumulAnnuelHS);
    forEachPeriod(contexte, range, periodiciteDe(groupe.repos), [&](Periode periode, Events all) {
        annual.enter(periode);
        const std::optional<Events> others = withoutOwn(contexte, all, isRest);
        const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
        if (!others) {
            solde += remainderOf(all, journee);
        } else if (worked && !repos.HReposAcquis.isBlank()) {
            const double heures = GHR_CalculeReposCompensateur(contexte, groupe.repos, *others,
                                                               *worked, annual.value());
            if (std::abs(heures) > NegligibleHours) {
                const F_GHRSAL acquis =
                    createComputed(contexte, repos.HReposAcquis, {worked->fin, worked->fin}, heures,
                                   EtatEvenement::HeuresCalculees);
                solde =
                    GHR_ConvertitHeuresRCEnJours(contexte, groupe.repos, acquis, solde, journee);
            }
        }
        annual.add(heuresDuContingent(contexte, groupe.heuresSup, others.value_or(all)));
    });
    contexte.fiche->FP_GHR_SoldeRCCalcul = solde;
    contexte.fiche->FP_GHR_ContingentHSEnCours = annual.value();
}

double GHR_RecalculeCumulAnnuelHS(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                  Periode range, double cumul, int sens)
{
    AnnualCount annual(contexte, groupe, cumul);
    forEachPeriod(contexte, range, periodiciteDe(groupe.repos), [&](Periode periode, Events all) {
        if (sens > 0)
            annual.enter(periode);
        annual.add(heuresDuContingent(contexte, groupe.heuresSup, all), sens);
    });
    return annual.value();
}

double resteDeRepos(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe, Periode range)
{
    const double journee = CALCCST_CalculUneConstante(contexte, groupe.repos.GR_.RC_.Journee);
    double hours = 0;
    forEachPeriod(contexte, range, periodiciteDe(groupe.repos),
                  [&](Periode, Events all) { hours += remainderOf(all, journee); });
    return hours;
}

void advanceCounts(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe, DayNumber date)
{
    F_RENSSAL& fiche = *contexte.fiche;
    const Periode repos = periodeDuRepos(fiche, groupe, date);
    fiche.FP_GHR_CumulAnnuelHS =
        GHR_RecalculeCumulAnnuelHS(contexte, groupe, repos, fiche.FP_GHR_CumulAnnuelHS, 1);
    fiche.FP_GHR_SoldeRCReel += resteDeRepos(contexte, groupe, repos);
    fiche.FP_GHR_ContingentHSEnCours = fiche.FP_GHR_SoldeRCCalcul = 0;
    // A departure had its whole last week settled, even if it was taken back since.
    const DayNumber heuresSup = fiche.FP_GHR_DateDerEnregHS,
                    reposRegle = fiche.FP_GHR_DateDerEnregRC;
    setDateEnregistrement(fiche, groupe, date);
    fiche.FP_GHR_DateDerEnregHS = std::max(fiche.FP_GHR_DateDerEnregHS.get(), heuresSup);
    fiche.FP_GHR_DateDerEnregRC = std::max(fiche.FP_GHR_DateDerEnregRC.get(), reposRegle);
}

} // namespace ravo
