#include "core/payroll/events/recording.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/open_history.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/platform/switches.h"
#include "core/runtime/calendar.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"

#include <set>

namespace ravo {

namespace {

constexpr int daysOfAYear = 366;
enum Label { NotValued = 360, NoEvent = 361, AlreadyRecorded = 561 };

bool refuse(ContexteEvaluation& contexte, const QString& reason)
{
    contexte.report(reason);
    return false;
}

std::vector<F_GHRSAL> validIn(ContexteEvaluation& contexte, Periode periode)
{
    return evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                             periode.debut, periode.fin);
}

Periode unrecordedUntil(const ContexteEvaluation& contexte, DayNumber fin)
{
    return {std::max<DayNumber>(addDays(contexte.fiche->FP_GHR_DateDerEnreg, 1), 1), fin};
}

bool recordsOwnDate(const DemandeEnregistrement& demande)
{
    return demande.chacunSaDate.value_or(parametresTemps().EnregistrementIndividuel) ||
           ParametrePresent(u"/BORVELIN");
}

bool allValued(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements)
{
    bool valued = true;
    for (const F_GHRSAL& e : evenements) {
        if (!isCancelled(e) && !isValued(e))
            valued = refuse(contexte, LibelleCodeC(NotValued) + ' ' + FormateDate(e.EV_PeriodeFin));
    }
    return valued;
}

void recalculate(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                 const QStringList& naturesExclues, DayNumber fin)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    valueEvenements(contexte, fin);
    GHR_TraiteHSSalarie(contexte, groupe, periodeDesHeuresSup(fiche, groupe, fin));
    GHR_TraiteRCSalarie(contexte, groupe, periodeDuRepos(fiche, groupe, fin));
    GHR_RegenerationAutomatique(contexte, {debutDeLaGenerationAutomatique(contexte), fin},
                                naturesExclues);
}

// False when an item that has something to receive is not on the payslip.
bool GHR_TransfereHistoriqueTemps(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    for (const F_GHR& nature : donnees.natures()) {
        const F_ACUMULERGHR* cible = premiereRubrique(donnees, nature.NE_Code);
        const F_RUB* rubrique = cible ? donnees.rubrique(cible->ACG_Rubrique) : nullptr;
        if (rubrique && !LigneBulletin(*contexte.bulletin, *rubrique).estActive() &&
            historiqueOuvert(contexte, *rubrique, Element(cible->ACG_Element.get())) != 0)
            return refuse(contexte, programText(u"TPSRUB").arg(cible->ACG_Rubrique.get()));
    }
    deleteHistoriqueOuvert(contexte);
    return true;
}

// The days up to which the closed payslips of his last year took recorded events; 0 for one that
// had no recording.
std::set<DayNumber> recordingsOfPayslips(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    const auto bulletins = donnees.file<F_HAFF>();
    const DayNumber closed = fiche.FP_Salaire_.DateDeCloture;
    PrepareCleHistoAffectation(*bulletins, fiche.SA_No_Salarie,
                               DayNumber(std::max(0, closed - daysOfAYear)), 0);
    std::set<DayNumber> dates;
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date != DateSansFin)
            dates.insert(bulletin.HA_DateEnregistrementHeures);
    }
    return dates;
}

DayNumber recordingOfLastPayslip(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    const std::set<DayNumber> dates = recordingsOfPayslips(donnees, fiche);
    // Of whoever comes back after years, a purge may have left no payslip.
    return dates.empty() ? fiche.FP_Salaire_.DateDeCloture.get() : *dates.rbegin();
}

EvenementsPris prisParLeBulletin(const ContexteEvaluation& contexte)
{
    return {*contexte.donnees, *contexte.fiche, contexte.fiche->FP_Salaire_.FinPeriodePaie};
}

// One that is recorded is settled when it gives the payslip nothing.
bool isStillToPay(DonneesDePaie& donnees, const EvenementsPris& pris, const F_GHRSAL& e)
{
    const Prise prise = pris.prise(e);
    return prise == Prise::Enregistree ? estNoteSurLeBulletin(donnees, e)
                                       : prise != Prise::DejaPayee;
}

// The events of the payslip before the last closed one: the last may be opened again, and whoever
// takes a recording back counts its weeks anew.
void purgeCounted(ContexteEvaluation& contexte)
{
    const std::set<DayNumber> dates = recordingsOfPayslips(*contexte.donnees, *contexte.fiche);
    if (dates.size() < 2)
        return;
    const auto previous = std::next(dates.rbegin());
    const auto before = std::next(previous);
    const Periode periode{before != dates.rend() ? addDays(*before, 1) : PremierJour, *previous};
    const EvenementsPris pris = prisParLeBulletin(contexte);
    for (const F_GHRSAL& e : evenementsFinissant(contexte.donnees->file<F_GHRSAL>(),
                                                 contexte.salarie->SA_No_Salarie, periode)) {
        const bool pays = !contexte.donnees->accumulations(e.NE_CodeNature).empty();
        if (e.EV_FlagsControl.test(EtatEvenement::CompteEnHeuresSup) &&
            !(pays && isStillToPay(*contexte.donnees, pris, e)))
            deleteEvenement(contexte, e);
    }
}

void recordAndPurge(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe, DayNumber date)
{
    advanceCounts(contexte, groupe, date);
    if (groupe.heuresSup.GH_.GHR_ParametresHS_.PurgeEvenement)
        purgeCounted(contexte);
}

// The day that an undoing goes back to. The open payslip is the first that has a recording when no
// closed one has a date.
DayNumber recordingBeforeThisPayslip(ContexteEvaluation& contexte)
{
    const DayNumber closed = recordingOfLastPayslip(*contexte.donnees, *contexte.fiche);
    return closed != 0 ? closed : addDays(contexte.fiche->FP_Salaire_.DebutPeriodePaie, -1);
}

// Events typed after a recording count from the day after it, which an undoing gives back too.
void bringBackLateEvents(ContexteEvaluation& contexte, DayNumber recorded)
{
    const DayNumber putOff = addDays(recorded, 1);
    bool moved = false;
    for (F_GHRSAL e : validIn(contexte, {putOff, putOff})) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        const DayNumber validite = validiteDuJour(nature, *contexte.fiche, e.EV_PeriodeFin);
        if (!nature || agitSurLeBulletin(nature) || isCancelled(e) || validite >= putOff)
            continue;
        e.EV_DateValidite = validite;
        moved = true;
        if (hasFixedValue(e) || gardeSaValeur(e, *nature)) {
            valoriseA(contexte, *nature, e, e.EV_Valeur);
            continue;
        }
        e.EV_FlagsControl.set(EtatEvenement::Valorise, false);
        e.EV_Valeur = 0;
        reecritEvenement(contexte, e);
    }
    if (moved)
        valueEvenements(contexte, recorded);
}

} // namespace

void valueEvenements(ContexteEvaluation& contexte, DayNumber fin)
{
    Periode periode = unrecordedUntil(contexte, fin);
    // Direct events are not bound by a recording: they are open until their payslip is closed.
    const DayNumber direct = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    if (direct != 0 && direct < periode.debut && !parametresTemps().ImpactDirectSurBulletin)
        EVT_TraiteEvenementsSalarie(contexte, {.periode = {direct, fin}, .impactDirect = true});
    EVT_TraiteEvenementsSalarie(contexte, {.periode = periode, .toutesNatures = true});
}

void valueEvenementsSaisis(ContexteEvaluation& contexte)
{
    DayNumber fin = contexte.fiche->FP_Salaire_.FinPeriodePaie;
    const DayNumber debut = std::min(unrecordedUntil(contexte, fin).debut,
                                     contexte.fiche->FP_Salaire_.DebutPeriodePaie.get());
    for (const F_GHRSAL& e : validIn(contexte, {debut, DateSansFin}))
        fin = std::max({fin, e.EV_PeriodeFin.get(), e.EV_DateValidite.get()});
    valueEvenements(contexte, fin);
}

DayNumber debutDeLaGenerationAutomatique(const ContexteEvaluation& contexte)
{
    const DayNumber recorded = contexte.fiche->FP_GHR_DateDerEnreg;
    return recorded != 0 ? addDays(recorded, 1)
                         : SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
}

bool GHR_ClotureSalarie(ContexteEvaluation& contexte, const DemandeEnregistrement& demande)
{
    F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const Periode periode =
        unrecordedUntil(contexte, depart != 0 ? std::min(depart, demande.date) : demande.date);
    if (contexte.salarie->SA_Etat_Paie == EtatPaie::Cloture)
        return refuse(contexte, programText(u"TPSCLO"));
    if (periode.fin < periode.debut)
        return refuse(contexte,
                      LibelleCodeC(AlreadyRecorded) + ' ' + FormateDate(fiche.FP_GHR_DateDerEnreg));

    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
    if (demande.recalcul)
        recalculate(contexte, groupe, demande.naturesExclues, periode.fin);
    const std::vector<F_GHRSAL> evenements = validIn(contexte, periode);
    if (!allValued(contexte, evenements))
        return false;

    DayNumber date = recordsOwnDate(demande) ? DayNumber(0) : periode.fin;
    for (const F_GHRSAL& evenement : evenements)
        date = std::max(date, evenement.EV_DateValidite.get());
    if (evenements.empty()) {
        contexte.journal.print(LibelleCodeC(NoEvent));
        if (date != 0)
            recordAndPurge(contexte, groupe, date);
        return true;
    }

    EVT_TraiteEvenementsSalarie(contexte, {.mode = ModeEvenements::Cloture, .periode = periode});
    if (!GHR_TransfereHistoriqueTemps(contexte))
        return false;
    recordAndPurge(contexte, groupe, date);
    setBackToCalculate(fiche);
    return true;
}

Periode enregistresPourCeBulletin(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    return {std::max<DayNumber>(addDays(recordingOfLastPayslip(donnees, fiche), 1), 1),
            fiche.FP_GHR_DateDerEnreg};
}

bool hasEnregistrementADefaire(ContexteEvaluation& contexte)
{
    const DayNumber cible = recordingBeforeThisPayslip(contexte);
    return cible > 0 && cible < contexte.fiche->FP_GHR_DateDerEnreg;
}

bool GHR_DesenregistreSalarie(ContexteEvaluation& contexte)
{
    if (!hasEnregistrementADefaire(contexte))
        return refuse(contexte, programText(u"TPSRIE"));

    F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber cible = recordingBeforeThisPayslip(contexte);
    EVT_TraiteEvenementsSalarie(contexte,
                                {.mode = ModeEvenements::Desenregistrement,
                                 .periode = {addDays(cible, 1), fiche.FP_GHR_DateDerEnreg}});
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
    const DayNumber dernierRepos = fiche.FP_GHR_DateDerEnregRC;
    const DayNumber dernier = fiche.FP_GHR_DateDerEnreg;
    setDateEnregistrement(fiche, groupe, cible);
    bringBackLateEvents(contexte, dernier);
    const Periode repos{addDays(fiche.FP_GHR_DateDerEnregRC, 1), dernierRepos};
    const double cumul =
        GHR_RecalculeCumulAnnuelHS(contexte, groupe, repos, fiche.FP_GHR_CumulAnnuelHS, -1);
    fiche.FP_GHR_CumulAnnuelHS = cumul > 0 ? cumul : fiche.FP_GHR_DernierContingentHS.get();
    fiche.FP_GHR_SoldeRCReel -= resteDeRepos(contexte, groupe, repos);
    fiche.FP_GHR_ContingentHSEnCours = fiche.FP_GHR_SoldeRCCalcul = 0;
    setBackToCalculate(fiche);
    return true;
}

DayNumber GHR_DatePurgeParDefaut()
{
    const F_PAI& pai = parametresPaie();
    const DayNumber debut = pai.PP_MoisEnCours == pai.PP_DebutAnnee
                                ? JourDepuisDate(1, pai.PP_MoisEnCours - 1, pai.PP_AnneeEnCours)
                                : DonneDatesPeriodeCourante(0).debut;
    return addDays(debut, -1);
}

void GHR_PurgeSalarie(ContexteEvaluation& contexte, DayNumber date)
{
    // From the first week whose overtime is still to be worked out on, nothing is settled.
    const F_RENSSAL& fiche = *contexte.fiche;
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
    const std::vector<Periode> oubliees =
        heuresSupOubliees(contexte, groupe, periodeDesHeuresSup(fiche, groupe, 0));
    const auto isStillToCount = [&](const F_GHRSAL& e) {
        return !oubliees.empty() && e.EV_PeriodeFin >= oubliees.front().debut;
    };

    const EvenementsPris pris = prisParLeBulletin(contexte);
    int kept = 0;
    for (const F_GHRSAL& e : validIn(contexte, {PremierJour, date})) {
        if (isCancelled(e) || (!isStillToPay(*contexte.donnees, pris, e) && !isStillToCount(e)))
            deleteEvenement(contexte, e);
        else
            ++kept;
    }
    if (kept != 0)
        contexte.report(accordeEnNombre(programText(u"TPSGAR").arg(kept)));

    const auto planning = contexte.donnees->file<F_EVTPOS>().as<F_GHRSAL>();
    for (const F_GHRSAL& prevu :
         evenementsValides(planning, contexte.salarie->SA_No_Salarie, PremierJour, date)) {
        if (isStillToCount(prevu))
            continue;
        *planning = prevu;
        if (!written(SDETRUIRE(planning)))
            contexte.reportEcritureRefusee(planning);
    }
}

} // namespace ravo
