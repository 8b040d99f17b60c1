#include "core/payroll/events/overtime.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/open_history.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <set>

namespace ravo {

namespace {

constexpr int LabelNotValued = 548;
constexpr int DaysInAWeek = 7;
constexpr double NegligibleHours = 1e-6;

using Events = std::span<F_GHRSAL>;
using Flags = std::initializer_list<int>;

bool hasAny(const F_GHRSAL& evenement, Flags flags)
{
    return std::ranges::any_of(flags, [&](int f) { return evenement.EV_FlagsControl.test(f); });
}

// --- Periods

DayNumber firstUnrecorded(const F_RENSSAL& fiche, DayNumber recorded,
                          const DescripteurPeriodicite& periodicite)
{
    if (recorded != 0)
        return addDays(recorded, 1);
    const DayNumber first = fiche.FP_GHR_DateDerEnreg != 0 ? addDays(fiche.FP_GHR_DateDerEnreg, 1)
                                                           : fiche.FP_Societe_.DateDEmbauche.get();
    // Nothing is planned or entered that early, and day 0 is no date.
    constexpr DayNumber earliest = 32;
    return EVT_DebutDePeriode(periodicite.periodicite, std::max(first, earliest));
}

DayNumber endOfPeriod(DayNumber debut, const DescripteurPeriodicite& periodicite, DayNumber last)
{
    return periodicite.periodicite == Periodicite::Autre
               ? last
               : EVT_FinDePeriode(debut, periodicite, dernierJourDeSemaine());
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

Periode unrecordedPeriods(const F_RENSSAL& fiche, DayNumber recorded,
                          const DescripteurPeriodicite& periodicite, DayNumber jour)
{
    const DayNumber debut = firstUnrecorded(fiche, recorded, periodicite);
    DayNumber fin = lastEndBy(periodicite, debut, EVT_PeriodeHeuresSup(periodicite, jour).fin);
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const DayNumber horizon = jour != 0 ? jour : SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    while (fin < depart && depart <= horizon)
        fin = endOfPeriod(addDays(fin, 1), periodicite, depart);
    return {debut, fin};
}

// Calls `step` on each whole period of the range, with the events that end in it.
template <typename Step>
void forEachPeriod(ContexteEvaluation& contexte, Periode range,
                   const DescripteurPeriodicite& periodicite, const Step& step)
{
    std::vector<F_GHRSAL> evenements = evenementsFinissant(contexte.donnees->file<F_GHRSAL>(),
                                                           contexte.salarie->SA_No_Salarie, range);
    std::erase_if(evenements, [](auto& e) { return isCancelled(e) || e.EV_PeriodeDebut == 0; });

    const QScopedValueRollback state(contexte.evenements);
    const QScopedValueRollback date(contexte.dateDePaie);
    const QScopedValueRollback start(contexte.debutPeriode);
    const QScopedValueRollback end(contexte.finPeriode);
    auto first = evenements.begin();
    for (DayNumber debut = range.debut; debut != 0 && debut <= range.fin;) {
        const Periode periode{debut, endOfPeriod(debut, periodicite, range.fin)};
        if (periode.fin < debut || periode.fin > range.fin)
            return;
        const auto last = std::find_if(first, evenements.end(),
                                       [&](auto& e) { return e.EV_PeriodeFin > periode.fin; });
        contexte.evenements.periode = periode;
        EVT_InitContexteEvaluation(contexte, periode.fin, periode);
        step(periode, Events(first, last));
        first = last;
        debut = addDays(periode.fin, 1);
    }
}

// --- What the workers share

bool isPaid(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return evenement.EV_DateValidite < premierJourOuvert(nature, *contexte.fiche);
}

// Removes the events that pass the test, and answers the others. Nothing, and none is removed,
// when one of them is paid.
template <typename Own>
std::optional<Events> withoutOwn(ContexteEvaluation& contexte, Events evenements, const Own& isOwn)
{
    if (std::ranges::any_of(evenements, [&](auto& e) { return isOwn(e) && isPaid(contexte, e); }))
        return std::nullopt;
    const auto own = std::ranges::stable_partition(evenements, std::not_fn(isOwn));
    for (const F_GHRSAL& evenement : own)
        removeEvenement(contexte, evenement);
    return Events(evenements.begin(), own.begin());
}

// The sum of the valued events whose nature has that option.
double sumOf(ContexteEvaluation& contexte, Events evenements, int option)
{
    double sum = 0;
    for (const F_GHRSAL& evenement : evenements) {
        const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
        if (nature && isValued(evenement) && nature->NE_BaseDeCalcul.test(option))
            sum += evenement.EV_Valeur;
    }
    return sum;
}

void reportUnvalued(ContexteEvaluation& contexte, Events evenements, int option)
{
    for (const F_GHRSAL& e : evenements) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (nature && !isValued(e) && nature->NE_BaseDeCalcul.test(option))
            contexte.report(LibelleCodeC(LabelNotValued)
                                .arg(e.NE_CodeNature.text(), FormateDate(e.EV_PeriodeFin)));
    }
}

// What the period's events give each cumul, for the constants that sum cumuls over events.
std::map<int, double> GHR_CumuleNaturesACumuler(ContexteEvaluation& contexte, Events evenements)
{
    std::map<int, double> cumuls;
    for (const F_GHRSAL& evenement : evenements) {
        if (!isValued(evenement) ||
            std::abs(evenement.EV_Valeur) < roundingStep(contexte.decimales.constante))
            continue;
        contexte.evenements.valeurEvenement = evenement.EV_Valeur;
        for (const auto& cible : contexte.donnees->accumulations(evenement.NE_CodeNature)) {
            if (cible.ACG_Type != VersCumul || cible.ACG_Constante == 0)
                continue;
            const Operand nombre = operandeDeLaCible(*contexte.donnees, cible);
            const bool given = nombre.isCode() || nombre.value() != 0;
            cumuls[cible.ACG_Constante] +=
                sensDeLAccumulation(cible) *
                (given ? valeurPour(contexte, evenement, nombre) : evenement.EV_Valeur.get());
        }
    }
    return cumuls;
}

// Creates an event and values it. Answers it with no record number when it could not be.
F_GHRSAL createComputed(ContexteEvaluation& contexte, const ShortString<4>& code, Periode periode,
                        std::optional<double> valeur, int flag)
{
    const F_GHR* nature = contexte.donnees->nature(code);
    if (!nature) {
        contexte.report(programText(u"CAL08").arg(FormateDate(periode.debut), code.text()));
        return {};
    }
    F_GHRSAL evenement = evenementDuJour(contexte, *nature, periode.debut);
    giveNatureTo(evenement, *nature);
    if (valeur)
        evenement.CT_Nombre = Operand::ofValue(*valeur);
    evenement.EV_PeriodeFin = periode.fin;
    evenement.EV_DateValidite = validiteDuJour(nature, *contexte.fiche, periode.fin);
    evenement.EV_FlagsControl.set(flag);
    if (!createEvenement(contexte, evenement))
        return {};
    BilanEvenements bilan;
    EVT_TraiteUnEvenement(contexte, ModeEvenements::HeuresEtRepos, *nature, evenement, bilan);
    if (bilan.traite)
        EVT_CreeHistoriqueAffectation(contexte);
    if (evenement.EV_Valeur != 0)
        EVT_AjouteLigneJournal(
            contexte, GenreDeLigne::Evenement,
            programText(u"TPSCRE").arg(FormateDate(periode.debut), FormateDate(periode.fin),
                                       CALCCST_FormateReel(7, 2, evenement.EV_Valeur),
                                       nature->NE_Intitule.text()));
    return evenement;
}

void setFlag(ContexteEvaluation& contexte, F_GHRSAL& evenement, int flag, bool wanted)
{
    if (evenement.EV_FlagsControl.test(flag) == wanted)
        return;
    evenement.EV_FlagsControl.set(flag, wanted);
    reecritEvenement(contexte, evenement);
}

// The period up to his departure; nothing when he had left, or was not hired yet.
std::optional<Periode> whileEmployed(const F_RENSSAL& fiche, Periode periode)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if ((depart != 0 && depart < periode.debut) ||
        (precedeSonContrat(fiche, periode.debut) && precedeSonContrat(fiche, periode.fin)))
        return std::nullopt;
    return Periode{periode.debut, depart != 0 ? std::min(depart, periode.fin) : periode.fin};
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

// --- Overtime

// Those that the period has up to its last day of work: what was planned beyond it isn't worked.
Events upTo(Events evenements, DayNumber dernierJour)
{
    const auto later = std::ranges::stable_partition(
        evenements, [=](const F_GHRSAL& e) { return e.EV_PeriodeDebut <= dernierJour; });
    return {evenements.begin(), later.begin()};
}

using Seuil = std::remove_cvref_t<decltype(F_PARFOR_GHR_PHS().GH_.GHR_ParametresHS_.Seuils_[0])>;

// The hours worked in a period, and those that his salary pays of it, overtime or not.
struct HeuresDeLaPeriode {
    double total = 0;
    double payees = 0;
    double part = 1;    // of its weeks, those up to his departure
    double arrondi = 0; // what their days may have by being rounded one by one
};

// What his contract has beyond the legal hours is in his salary: a threshold starts after it. Of a
// week in which it changed, his salaries pay the planned hours.
double heuresDuContrat(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                       Periode jours)
{
    const DescripteurPeriodicite periodicite = periodiciteDe(heuresSup);
    const double heures = contratDuJour(contexte, jours.fin).heures;
    if (periodicite.periodicite == Periodicite::Semaine)
        return contratDuJour(contexte, jours.debut).heures == heures
                   ? heuresParSemaine(heures) * std::max(periodicite.nbSemaines, 1)
                   : HeuresPrevues(contexte, jours)
                         .somme(jours, HeuresPrevues::CommeLesAutresJours);
    return periodicite.periodicite == Periodicite::Mois ? heures : 0;
}

double heuresDuSeuil(ContexteEvaluation& contexte, const Seuil& seuil,
                     HeuresDeLaPeriode heuresFaites)
{
    // The threshold's constant reads these as the first three values of the day.
    const double part = heuresFaites.part;
    const double mini =
        part * std::max(CALCCST_CalculUneConstante(contexte, seuil.SeuilMini), heuresFaites.payees);
    const double auDela = heuresFaites.total - mini;
    if (auDela > 0 && auDela <= heuresFaites.arrondi + NegligibleHours)
        return 0;
    contexte.evenements.valeurs = {heuresFaites.total, mini,
                                   part * CALCCST_CalculUneConstante(contexte, seuil.SeuilMaxi)};
    const double heures = CALCCST_CalculUneConstante(contexte, seuil.CstCalcul);
    return std::abs(heures) > NegligibleHours ? heures : 0;
}

bool isOfThresholds(const F_PARFOR_GHR_PHS& heuresSup, const F_GHRSAL& evenement)
{
    return std::ranges::any_of(heuresSup.GH_.GHR_ParametresHS_.Seuils_, [&](const Seuil& seuil) {
        return !seuil.NatureEvenement.isBlank() && seuil.NatureEvenement == evenement.NE_CodeNature;
    });
}

bool makesOvertime(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                   HeuresDeLaPeriode heures)
{
    return std::ranges::any_of(heuresSup.GH_.GHR_ParametresHS_.Seuils_, [&](const Seuil& seuil) {
        return !seuil.NatureEvenement.isBlank() && heuresDuSeuil(contexte, seuil, heures) > 0;
    });
}

// From there on they are overtime.
double heuresLegales(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup)
{
    double legales = 0;
    for (const Seuil& seuil : heuresSup.GH_.GHR_ParametresHS_.Seuils_) {
        const double mini = CALCCST_CalculUneConstante(contexte, seuil.SeuilMini);
        if (!seuil.NatureEvenement.isBlank() && (legales == 0 || mini < legales))
            legales = mini;
    }
    return legales;
}

// The overtime that his salary pays counts towards the quota as well, where he worked it: from the
// legal hours on.
double heuresSupDuSalaire(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                          Periode periode)
{
    const double payees = heuresDuContrat(contexte, heuresSup, {periode.debut, periode.debut});
    if (payees <= heuresLegales(contexte, heuresSup))
        return 0;
    double faites = 0;
    for (const Poste& poste : postesTravailles(contexte, periode))
        faites += poste.heures;
    double heures = 0;
    for (const Seuil& seuil : heuresSup.GH_.GHR_ParametresHS_.Seuils_) {
        const F_GHR* nature = contexte.donnees->nature(seuil.NatureEvenement);
        if (nature && nature->NE_BaseDeCalcul.test(OptionNature::Contingent))
            heures += heuresDuSeuil(contexte, seuil, {faites}) -
                      heuresDuSeuil(contexte, seuil, {faites, payees});
    }
    return heures;
}

// Of the periods of which some hours worked are known.
double heuresSupDuSalaire(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                          Events evenements)
{
    const DescripteurPeriodicite periodicite{periodiciteDe(heuresSup).periodicite};
    std::set<DayNumber> debuts;
    for (const F_GHRSAL& e : evenements) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (nature && isValued(e) && nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup))
            debuts.insert(EVT_DebutDePeriode(periodicite.periodicite, e.EV_PeriodeFin));
    }
    double heures = 0;
    for (const DayNumber debut : debuts)
        heures += heuresSupDuSalaire(contexte, heuresSup,
                                     {debut, endOfPeriod(debut, periodicite, contexte.finPeriode)});
    return heures;
}

double heuresDuContingent(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                          Events evenements)
{
    return sumOf(contexte, evenements, OptionNature::Contingent) +
           heuresSupDuSalaire(contexte, heuresSup, evenements);
}

// Answers what the new events add to the quota.
double GHR_CreeEvenementsSeuilsHS(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                                  Periode periode, HeuresDeLaPeriode faites)
{
    std::vector<F_GHRSAL> created;
    for (const auto& seuil : heuresSup.GH_.GHR_ParametresHS_.Seuils_) {
        if (seuil.NatureEvenement.isBlank())
            continue;
        if (const double heures = heuresDuSeuil(contexte, seuil, faites); heures != 0)
            created.push_back(createComputed(contexte, seuil.NatureEvenement, periode, heures,
                                             EtatEvenement::Impose));
    }
    return sumOf(contexte, created, OptionNature::Contingent);
}

bool countsAsWork(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return nature && nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup);
}

// Those that a run counts, and marks.
class EvenementsACompter {
public:
    EvenementsACompter(ContexteEvaluation& contexte, Periode periode)
        : contexte_(contexte),
          retenus_(joursRetenus(contexte,
                                evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                      contexte.salarie->SA_No_Salarie, periode),
                                periode))
    {
    }

    bool contains(const F_GHRSAL& evenement) const
    {
        return isValued(evenement) && countsAsWork(contexte_, evenement) &&
               !(estCommePrevu(evenement) && retenus_.contains(evenement.EV_PeriodeDebut));
    }

private:
    ContexteEvaluation& contexte_;
    const std::set<DayNumber> retenus_;
};

double GHR_SommeBaseHS(ContexteEvaluation& contexte, Events evenements, Periode periode)
{
    reportUnvalued(contexte, evenements, OptionNature::BaseHeuresSup);
    const EvenementsACompter aCompter(contexte, periode);
    for (F_GHRSAL& evenement : evenements)
        setFlag(contexte, evenement, EtatEvenement::CompteEnHeuresSup,
                aCompter.contains(evenement));
    return sumOf(contexte, evenements, OptionNature::BaseHeuresSup);
}

// The days of which nothing is kept went as planned: those of the weeks that nobody typed, and of a
// month that nobody generated. Hours that were imported are all that he worked.
std::vector<F_GHRSAL> avecLesAutresJours(ContexteEvaluation& contexte, Events travail,
                                         Periode periode)
{
    std::vector<F_GHRSAL> tous(travail.begin(), travail.end());
    if (std::ranges::none_of(travail, isGenerated) ||
        std::ranges::any_of(travail,
                            [](const F_GHRSAL& e) { return hasAny(e, {EtatEvenement::Importe}); }))
        return tous;
    std::vector<DayNumber> manquants;
    const HeuresPrevues prevues(contexte, periode);
    for (DayNumber jour = periode.debut; jour <= periode.fin; jour = addDays(jour, 1)) {
        const bool connu = std::ranges::any_of(travail, [&](const F_GHRSAL& e) {
            return contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour) &&
                   countsAsWork(contexte, e);
        });
        if (!connu && prevues.employe(jour) != 0)
            manquants.push_back(jour);
    }
    const ShortString<4>& nature = parametresTemps().NatureHTrav;
    GrilleHebdomadaire grille(GrilleHebdomadaire::Reelle);
    for (const DayNumber jour : manquants) {
        const DayNumber lundi = DonneLundiDeLaSemaine(jour);
        if (grille.semaine().debut != lundi)
            grille.load(contexte, lundi);
        const auto heures =
            std::ranges::find(grille.lignes(), nature, &GrilleHebdomadaire::Ligne::nature);
        if (heures == grille.lignes().end())
            continue;
        F_GHRSAL prevu;
        prevu.NE_CodeNature = nature;
        prevu.EV_PeriodeDebut = prevu.EV_PeriodeFin = jour;
        prevu.EV_Valeur = heures->jours[daysBetween(lundi, jour)].valeur;
        prevu.EV_FlagsControl.set(EtatEvenement::Valorise);
        prevu.EV_FlagsControl.set(EtatEvenement::DeLaGrille);
        tous.push_back(prevu);
    }
    return tous;
}

struct HeuresFaites {
    double total = 0;
    double arrondi = 0; // what their days may have by being rounded one by one
};

// With leave as the planning has it, and without the hours that he was away.
HeuresFaites heuresTravaillees(ContexteEvaluation& contexte, Events base, Periode periode)
{
    constexpr double halfAHundredth = 0.005;
    std::vector<F_GHRSAL> travail = avecLesAutresJours(contexte, base, periode);
    std::set<DayNumber> jours;
    for (const F_GHRSAL& e : travail)
        jours.insert(e.EV_PeriodeDebut);
    return {sumOf(contexte, travail, OptionNature::BaseHeuresSup) +
                ecartDesAbsences(contexte, travail, periode),
            halfAHundredth * double(jours.size())};
}

// Of several weeks, the average is that of those up to his departure. Nobody has told here how he
// worked in the weeks before the first month paid here: they are taken to make the average, so that
// overtime is what he works beyond his planning since then.
HeuresDeLaPeriode heuresDeLaPeriode(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                                    Periode worked, Events base)
{
    HeuresDeLaPeriode heures;
    heures.payees = heuresDuContrat(contexte, heuresSup, worked);
    const DescripteurPeriodicite periodicite = periodiciteDe(heuresSup);
    DayNumber connu = worked.debut;
    if (periodicite.periodicite == Periodicite::Semaine && periodicite.nbSemaines > 1) {
        const int semaines = daysBetween(worked.debut, worked.fin) / DaysInAWeek + 1;
        heures.part = double(semaines) / periodicite.nbSemaines;
        if (const DayNumber premier = premierJourRegleIci(*contexte.fiche); premier != 0)
            connu = DonneLundiDeLaSemaine(premier);
    }
    if (connu <= worked.debut || connu > worked.fin) {
        const HeuresFaites faites = heuresTravaillees(contexte, base, worked);
        heures.total = faites.total;
        heures.arrondi = faites.arrondi;
        return heures;
    }
    const Periode connue{connu, worked.fin};
    const auto first =
        std::ranges::find_if(base, [=](const F_GHRSAL& e) { return e.EV_PeriodeFin >= connu; });
    const HeuresFaites faites = heuresTravaillees(contexte, Events(first, base.end()), connue);
    heures.arrondi = faites.arrondi;
    heures.total =
        heures.part * heures.payees + faites.total -
        HeuresPrevues(contexte, connue).somme(connue, HeuresPrevues::CommeLesAutresJours);
    return heures;
}

// Answers the period's share of the quota.
double computeOvertime(ContexteEvaluation& contexte, const F_PARFOR_GHR_PHS& heuresSup,
                       Periode periode, Events all)
{
    const auto others = withoutOwn(
        contexte, all, [](const F_GHRSAL& e) { return hasAny(e, {EtatEvenement::Impose}); });
    const double entered = heuresDuContingent(contexte, heuresSup, others.value_or(all));
    const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
    if (!others || !worked)
        return entered;
    const Events base = upTo(*others, worked->fin);
    if (GHR_SommeBaseHS(contexte, base, *worked) == 0)
        return entered;
    const HeuresDeLaPeriode heures = heuresDeLaPeriode(contexte, heuresSup, *worked, base);
    const std::map<int, double> cumuls = GHR_CumuleNaturesACumuler(contexte, base);
    const QScopedValueRollback seen(contexte.evenements.cumuls, &cumuls);
    const bool typed = std::ranges::any_of(base, [&](const F_GHRSAL& e) {
        const bool counts =
            isValued(e) ? e.EV_Valeur != 0 : e.CT_Nombre.isCode() || e.CT_Nombre.value() != 0;
        return counts && isOfThresholds(heuresSup, e);
    });
    if (typed && makesOvertime(contexte, heuresSup, heures))
        contexte.report(
            programText(u"TPSDBL").arg(FormateDate(periode.debut), FormateDate(periode.fin)));
    return entered + GHR_CreeEvenementsSeuilsHS(contexte, heuresSup, *worked, heures);
}

// --- Compensatory rest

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

    const double room = std::max(valueOf(repos.Contingent_AnnuelHS) - annual, 0.0);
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

void generate(ContexteEvaluation& contexte, const F_GHR& nature, Periode periode, Events all)
{
    const auto others = withoutOwn(contexte, all, [&](const F_GHRSAL& e) {
        return e.NE_CodeNature == nature.NE_Code && hasAny(e, {EtatEvenement::CreeParLot});
    });
    const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
    if (!others || !worked || periode.fin < contexte.fiche->FP_Societe_.DateDEmbauche)
        return;
    const std::map<int, double> cumuls = GHR_CumuleNaturesACumuler(contexte, *others);
    const QScopedValueRollback seen(contexte.evenements.cumuls, &cumuls);
    const F_GHRSAL evenement =
        createComputed(contexte, nature.NE_Code, *worked, std::nullopt, EtatEvenement::CreeParLot);
    if (evenement.NoEnreg != 0 && evenement.EV_Valeur == 0)
        deleteEvenement(contexte, evenement);
}

// What earlier runs made of natures that are no longer automatic, and that no payslip has paid.
void removeObsolete(ContexteEvaluation& contexte, Periode range, const QStringList& naturesExclues)
{
    for (const F_GHRSAL& e : evenementsFinissant(contexte.donnees->file<F_GHRSAL>(),
                                                 contexte.salarie->SA_No_Salarie, range)) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        const bool automatic =
            nature && nature->NE_BaseDeCalcul.test(OptionNature::GenerationAutomatique);
        if (hasAny(e, {EtatEvenement::CreeParLot}) && !automatic && !isPaid(contexte, e) &&
            !naturesExclues.contains(e.NE_CodeNature.text()))
            removeEvenement(contexte, e);
    }
}

} // namespace

ParametresHeuresSup parametresHeuresSup(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    const auto plannings = donnees.file<F_GHRTAB>();
    PrepareCleTableEvenement(*plannings, TableTemps::Plannings, fiche.FP_GHR_CodePAM);
    const bool hasPlanning = !fiche.FP_GHR_CodePAM.isBlank() && found(SCHERCHER(plannings, 1));
    const int numero = hasPlanning ? plannings->GT_ParametreHS : 0;

    const auto heuresSup = donnees.file<F_PARFOR_GHR_PHS>();
    const auto repos = donnees.file<F_PARFOR_GHR_PRC>();
    PARFOR_PrepareCleGHRPHS(*heuresSup, numero);
    PARFOR_PrepareCleGHRPRC(*repos, numero);
    return {found(SCHERCHER(heuresSup, 1)) ? *heuresSup : F_PARFOR_GHR_PHS(),
            found(SCHERCHER(repos, 1)) ? *repos : F_PARFOR_GHR_PRC()};
}

Periode periodeDesHeuresSup(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe,
                            DayNumber jour)
{
    return unrecordedPeriods(fiche, fiche.FP_GHR_DateDerEnregHS, periodiciteDe(groupe.heuresSup),
                             jour);
}

Periode periodeDuRepos(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber jour)
{
    return unrecordedPeriods(fiche, fiche.FP_GHR_DateDerEnregRC, periodiciteDe(groupe.repos), jour);
}

void setDateEnregistrement(F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber date)
{
    if (date != 0) {
        fiche.FP_GHR_DateDerEnregHS = periodeDesHeuresSup(fiche, groupe, date).fin;
        fiche.FP_GHR_DateDerEnregRC = periodeDuRepos(fiche, groupe, date).fin;
    }
    fiche.FP_GHR_DateDerEnreg = date;
}

namespace {

bool isOfARun(const F_GHRSAL& e)
{
    return hasAny(e, {EtatEvenement::Impose});
}

// Hours or absences were corrected since the run, or his departure cuts what it made. What is paid
// stays.
bool isOutdated(ContexteEvaluation& contexte, Periode worked, Events all, Events base)
{
    const EvenementsACompter aCompter(contexte, worked);
    const bool isChanged = std::ranges::any_of(base, [&](const F_GHRSAL& e) {
        return aCompter.contains(e) != hasAny(e, {EtatEvenement::CompteEnHeuresSup});
    });
    const bool isCut = std::ranges::any_of(
        all, [&](const F_GHRSAL& e) { return isOfARun(e) && e.EV_PeriodeFin > worked.fin; });
    return (isChanged || isCut) && std::ranges::none_of(all, [&](const F_GHRSAL& e) {
               return isOfARun(e) && isPaid(contexte, e);
           });
}

} // namespace

std::vector<Periode> heuresSupOubliees(ContexteEvaluation& contexte,
                                       const ParametresHeuresSup& groupe, Periode range)
{
    const F_PARFOR_GHR_PHS& heuresSup = groupe.heuresSup;
    const auto isUncounted = [&](const F_GHRSAL& e) {
        return countsAsWork(contexte, e) && isValued(e) &&
               !hasAny(e, {EtatEvenement::CompteEnHeuresSup});
    };
    const auto isTyped = [&](const F_GHRSAL& e) {
        return !isOfARun(e) && isOfThresholds(heuresSup, e);
    };
    std::vector<Periode> oubliees;
    const auto visit = [&](Periode periode, Events all) {
        const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
        if (!worked || std::ranges::any_of(all, isTyped))
            return;
        const Events base = upTo(all, worked->fin);
        if (std::ranges::any_of(all, isOfARun)) {
            if (isOutdated(contexte, *worked, all, base))
                oubliees.push_back(periode);
            return;
        }
        if (std::ranges::none_of(base, isUncounted))
            return;
        const HeuresDeLaPeriode heures = heuresDeLaPeriode(contexte, heuresSup, *worked, base);
        const std::map<int, double> cumuls = GHR_CumuleNaturesACumuler(contexte, base);
        const QScopedValueRollback seen(contexte.evenements.cumuls, &cumuls);
        if (makesOvertime(contexte, heuresSup, heures))
            oubliees.push_back(periode);
    };
    forEachPeriod(contexte, range, periodiciteDe(heuresSup), visit);
    return oubliees;
}

namespace {

// The week, its events up to a departure, the hours that these make and those of the contract.
struct SemaineTapee {
    Periode periode;
    Events evenements;
    double total = 0;
    double contrat = 0;
};

double auDelaDuContrat(const HeuresPrevues& prevues, const SemaineTapee& semaine, double legales)
{
    return semaine.contrat >= legales
               ? 0
               : std::min(semaine.total, legales) -
                     std::max(semaine.contrat, prevues.somme(semaine.periode));
}

double auDelaDuPlanning(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                        const SemaineTapee& semaine)
{
    const std::map<DayNumber, const F_GHR*> away =
        joursDAbsence(contexte,
                      evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                            contexte.salarie->SA_No_Salarie, semaine.periode),
                      semaine.periode);
    double feries = 0, retenues = 0;
    double horsContrat = 0, prevuesHorsContrat = 0; // before he came, or since he left
    for (int jour = semaine.periode.debut; jour <= semaine.periode.fin; ++jour) {
        const auto absence = away.find(DayNumber(jour));
        // The hours worked have those of leave, whoever pays it.
        const bool withheld = absence != away.end() &&
                              compteEnHeures(*contexte.donnees, *absence->second) &&
                              !estPayeParLaCaisse(*contexte.donnees, *absence->second);
        const bool worked = std::ranges::any_of(semaine.evenements, [&](const F_GHRSAL& e) {
            return e.EV_Valeur != 0 && e.EV_PeriodeDebut <= jour && e.EV_PeriodeFin >= jour &&
                   countsAsWork(contexte, e) && !(withheld && estCommePrevu(e));
        });
        if (worked)
            continue;
        const double open = prevues.employe(DayNumber(jour), HeuresPrevues::MemeFermee);
        const double whole = prevues.employe(DayNumber(jour), HeuresPrevues::CommeLesAutresJours);
        feries += whole - open;
        horsContrat += prevues(DayNumber(jour), HeuresPrevues::CommeLesAutresJours) - whole;
        prevuesHorsContrat += prevues(DayNumber(jour)) - prevues.employe(DayNumber(jour));
        if (withheld)
            retenues += open;
    }
    // A week of a yearly planning may have fewer hours than the contract by itself.
    return feries + retenues + horsContrat == 0
               ? 0
               : std::min(semaine.total, semaine.contrat) + retenues -
                     std::max(prevues.somme(semaine.periode) - prevuesHorsContrat,
                              semaine.contrat - feries - horsContrat);
}

// Hours may have been given for some of its days alone.
bool aToutesSesHeures(const HeuresPrevues& prevues, const SemaineTapee& semaine, Periode jours)
{
    for (int jour = jours.debut; jour <= jours.fin; ++jour) {
        if (prevues.employe(DayNumber(jour)) > 0 &&
            std::ranges::none_of(semaine.evenements, [=](const F_GHRSAL& e) {
                return e.EV_PeriodeDebut <= jour && e.EV_PeriodeFin >= jour;
            }))
            return false;
    }
    return true;
}

void add(HeuresAuDela& trouvees, Periode semaine, double heures, double contrat)
{
    if (heures <= NegligibleHours)
        return;
    trouvees.auDelaDuDixieme += std::max(0.0, heures - ArrondiDecimales(2, contrat / 10));
    trouvees.heures += heures;
    trouvees.jours = {trouvees.jours.debut != 0 ? trouvees.jours.debut : semaine.debut,
                      semaine.fin};
}

} // namespace

HeuresNonPayees heuresNonPayees(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                Periode range)
{
    const F_PARFOR_GHR_PHS& heuresSup = groupe.heuresSup;
    HeuresNonPayees trouvees;
    const auto visit = [&](Periode periode, Events all) {
        const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
        const Events base = worked ? upTo(all, worked->fin) : Events();
        if (std::ranges::none_of(base, [&](const F_GHRSAL& e) {
                return countsAsWork(contexte, e) &&
                       (e.CT_Nombre.isEntered() || hasAny(e, {EtatEvenement::Importe}));
            }))
            return;
        const double contrat = heuresDuContrat(contexte, heuresSup, *worked);
        if (contrat <= 0)
            return;
        const double total = heuresTravaillees(contexte, base, *worked).total;
        const SemaineTapee semaine{periode, base, total, contrat};
        const HeuresPrevues prevues(contexte, periode);
        const double legales = heuresLegales(contexte, heuresSup);
        const double complementaires = auDelaDuContrat(prevues, semaine, legales);
        add(trouvees.auDelaDuContrat, periode, complementaires, contrat);
        if (complementaires > NegligibleHours && total > legales - NegligibleHours &&
            trouvees.auDelaDuContrat.tempsPlein.debut == 0)
            trouvees.auDelaDuContrat.tempsPlein = periode;
        add(trouvees.auDelaDuPlanning, periode, auDelaDuPlanning(contexte, prevues, semaine),
            contrat);
        const Periode depuisLEmbauche{
            std::max(worked->debut, contexte.fiche->FP_Societe_.DateDEmbauche.get()), worked->fin};
        if (depuisLEmbauche.debut > depuisLEmbauche.fin ||
            !aToutesSesHeures(prevues, semaine, depuisLEmbauche))
            return;
        const double manque = prevues.somme(depuisLEmbauche) - total;
        trouvees.manquantes += manque > 0 ? manque - heuresRetenues(contexte, *worked) : manque;
        trouvees.semaines = {trouvees.semaines.debut != 0 ? trouvees.semaines.debut : periode.debut,
                             periode.fin};
    };
    forEachPeriod(contexte, range, periodiciteDe(heuresSup), visit);
    return trouvees;
}

double heuresSupFaitesDuContrat(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                Periode jours)
{
    const DescripteurPeriodicite periodicite = periodiciteDe(groupe.heuresSup);
    double heures = 0;
    Periode semaine{EVT_DebutDePeriode(periodicite.periodicite, jours.debut), 0};
    while (semaine.debut != 0 && semaine.debut <= jours.fin) {
        semaine.fin = endOfPeriod(semaine.debut, periodicite, jours.fin);
        if (semaine.fin < semaine.debut || semaine.fin > jours.fin)
            break;
        heures += heuresSupDuSalaire(contexte, groupe.heuresSup, semaine);
        semaine.debut = addDays(semaine.fin, 1);
    }
    return heures;
}

void GHR_TraiteHSSalarie(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                         Periode range, std::span<const Periode> dues)
{
    accordeAuContrat(contexte, range);
    AnnualCount annual(contexte, groupe, contexte.fiche->FP_GHR_CumulAnnuelHS);
    forEachPeriod(
        contexte, range, periodiciteDe(groupe.heuresSup), [&](Periode periode, Events evenements) {
            annual.enter(periode);
            const bool isDue = dues.empty() || std::ranges::count(dues, periode) != 0;
            annual.add(isDue ? computeOvertime(contexte, groupe.heuresSup, periode, evenements)
                             : heuresDuContingent(contexte, groupe.heuresSup, evenements));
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

void GHR_RegenerationAutomatique(ContexteEvaluation& contexte, Periode range,
                                 const QStringList& naturesExclues)
{
    removeObsolete(contexte, range, naturesExclues);
    for (const F_GHR& nature : contexte.donnees->natures()) {
        if (!nature.NE_BaseDeCalcul.test(OptionNature::GenerationAutomatique) ||
            naturesExclues.contains(nature.NE_Code.text()))
            continue;
        const DescripteurPeriodicite periodicite{Periodicite(nature.NE_PeriodiciteAuto)};
        forEachPeriod(
            contexte, {EVT_DebutDePeriode(periodicite.periodicite, range.debut), range.fin},
            periodicite,
            [&](Periode periode, Events all) { generate(contexte, nature, periode, all); });
    }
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
    setDateEnregistrement(fiche, groupe, date);
}

void removeEvenement(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    DonneesDePaie& donnees = *contexte.donnees;
    for (const F_VALEURSGHRSAL& ligne : valorisationsDe(donnees, evenement)) {
        const F_ACUMULERGHR* cible =
            isLigneDuJour(ligne) ? nullptr : accumulationDe(donnees, ligne);
        if (!cible)
            continue;
        const double valeur = -sensDeLAccumulation(*cible) * ligne.VG_Valeur;
        if (cible->ACG_Type == VersCumul)
            addToOpenCumul(contexte, cible->ACG_Constante, valeur, false);
        else if (const F_RUB* rubrique = donnees.rubrique(cible->ACG_Rubrique))
            addToOpenRubrique(contexte, *rubrique, Element(cible->ACG_Element.get()), valeur,
                              false);
    }
    deleteEvenement(contexte, evenement);
}

} // namespace ravo
