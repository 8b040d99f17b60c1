#include "core/payroll/calculation/typed_overtime.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/payroll/calculation/replanned_absences.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/leave_past_departure.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/settled_overtime.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/payroll/events/typed_weeks.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"

namespace ravo {
namespace {

// The number of a payslip line is that of this month's weeks, whatever they give.
enum class DesLignes { Comprises, Omises };

bool hasOvertimeTyped(ContexteEvaluation& contexte, DesLignes lignes)
{
    return std::ranges::any_of(cumulsDHeuresSup, [&](const char* code) {
        const F_CUMSAL* cumul = cumulNomme(contexte, code);
        const Operand* typed = cumul ? &cumul->VB_.ElementCum : nullptr;
        if (!typed || typed->isCode())
            return typed != nullptr;
        return typed->flags & NombreEntier ? lignes == DesLignes::Comprises : typed->value() != 0;
    });
}

// The overtime that the calculation counts is a part of the numbers that were typed before.
class NombresEntiers {
public:
    explicit NombresEntiers(ContexteEvaluation& contexte) : contexte_(contexte)
    {
        for (const char* code : cumulsDHeuresSup) {
            const F_CUMSAL* cumul = cumulNomme(contexte, code);
            if (cumul && cumul->VB_.ElementCum.isTyped() &&
                cumul->VB_.ElementCum.flags & NombreEntier)
                avant_[cumul->VB_Numero] = comptees(cumul->VB_Numero);
        }
    }

    void accorde()
    {
        for (const auto& [numero, avant] : avant_) {
            F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte_.cumuls, numero);
            Operand& saisi = cumul->VB_.ElementCum;
            saisi.setValue(ArrondiDecimales(2, saisi.value() - (comptees(numero) - avant)));
            CSAL_X_Ecr_Cum_Sal(*contexte_.cumuls, *cumul);
        }
    }

private:
    double comptees(int numero)
    {
        double heures = 0;
        for (const F_GHRSAL& e : evenementsValides(contexte_.donnees->file<F_GHRSAL>(),
                                                   contexte_.salarie->SA_No_Salarie,
                                                   premierJourAPayer(*contexte_.fiche))) {
            if (isCancelled(e) || !e.EV_FlagsControl.test(EtatEvenement::Impose))
                continue;
            for (const F_VALEURSGHRSAL& ligne : valorisationsDe(*contexte_.donnees, e))
                heures += ligne.VG_Constante == numero ? ligne.VG_Valeur.get() : 0;
        }
        return heures;
    }

    ContexteEvaluation& contexte_;
    std::map<int, double> avant_;
};

// A planning may have more hours than the contract by mistake, or because rest makes up for them:
// it takes hours that were typed, or an earlier run.
bool isWanted(ContexteEvaluation& contexte, Periode semaine)
{
    return std::ranges::any_of(
        evenementsFinissant(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                            semaine),
        [&](const F_GHRSAL& e) {
            const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
            const bool isTyped = nature && !estCommePrevu(e) &&
                                 nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup);
            return !isCancelled(e) && (isTyped || e.EV_FlagsControl.test(EtatEvenement::Impose));
        });
}

// He may have been given another one after some days of a week were typed.
void suitSonPlanning(ContexteEvaluation& contexte, DayNumber fin)
{
    const DayNumber debut = contexte.fiche->FP_Salaire_.DebutPeriodePaie;
    if (debut == 0 || fin < debut)
        return;
    const std::vector<DayNumber> semaines = semainesAAccorder(contexte, {debut, fin});
    if (semaines.empty() || contexte.donnees->putQuestions())
        return;
    Transaction transaction;
    if (!accordeLesSemaines(contexte, semaines) || !transaction.commit())
        contexte.ecritureRefusee = true;
}

bool valueSesAbsences(ContexteEvaluation& contexte)
{
    if (contexte.donnees->putQuestions())
        return false;
    Transaction transaction;
    valueEvenementsDuBulletin(contexte);
    return !contexte.ecritureRefusee && transaction.commit();
}

// The absences that closed payslips counted by the former one. Answers whether there is another.
bool suitSonNouveauPlanning(ContexteEvaluation& contexte)
{
    const bool estReplanifie = joursReplanifies(contexte).debut != 0;
    if ((!estReplanifie && !peutAvoirDesAbsencesReplanifiees(contexte)) ||
        contexte.donnees->putQuestions())
        return estReplanifie;
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    EVT_InitContexteEvaluation(contexte, mois.fin, mois);
    Transaction transaction;
    if (!reditLesAbsencesReplanifiees(contexte) || !transaction.commit() ||
        !valueSesAbsences(contexte))
        contexte.ecritureRefusee = true;
    return estReplanifie;
}

// A closed payslip has counted the days off after his leave, and he left on its last day.
void suitSonDepart(ContexteEvaluation& contexte)
{
    const ReposDApresLeDepart repos = reposDApresLeDepart(contexte);
    if (!repos.some() || contexte.donnees->putQuestions())
        return;
    Transaction transaction;
    if (!regleLeRepos(contexte, repos) || !transaction.commit() || !valueSesAbsences(contexte))
        contexte.ecritureRefusee = true;
}

// It may have been given the days of a closed month since a run counted these weeks: it would leave
// what that made to the open one.
void oublieLesHeuresDAutresDates(ContexteEvaluation& contexte, DayNumber fin)
{
    if (fin >= SocieteCourante->DonnePAI().DonneMoisDePaie().debut)
        return;
    std::vector<F_GHRSAL> perdues = evenementsValides(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, addDays(fin, 1));
    std::erase_if(perdues, [&](const F_GHRSAL& e) {
        return !e.EV_FlagsControl.test(EtatEvenement::Impose) || isCancelled(e) ||
               e.EV_PeriodeFin > fin || isPaidEvent(contexte, e);
    });
    if (perdues.empty() || contexte.donnees->putQuestions())
        return;
    Transaction transaction;
    for (const F_GHRSAL& e : perdues)
        laisseACompter(contexte, e);
    if (contexte.ecritureRefusee || !transaction.commit())
        contexte.ecritureRefusee = true;
}

} // namespace

QStringList compteLesHeuresSupTapees(FileOwner& fichiers, DayNumber fin)
{
    ContexteEvaluation contexte(fichiers);
    const F_RENSSAL& fiche = *contexte.fiche;
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    const bool aDesHeures = aDesEvenements(evenements, fiche.SA_No_Salarie, PremierJour);
    const bool estReplanifie = aDesHeures && suitSonNouveauPlanning(contexte);
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const DayNumber regle = // he left in a month or a week that is settled
        std::max(addDays(fiche.FP_Salaire_.DateDeCloture, 1), fiche.FP_GHR_DateDerEnregHS.get());
    const bool estParti = depart != 0 && depart < regle;
    if (!aDesHeures ||
        (!estParti && !estReplanifie && embaucheReportee(fiche) == 0 && departAnnule(fiche) == 0 &&
         !aDesEvenements(evenements, fiche.SA_No_Salarie, fiche.FP_GHR_DateDerEnregHS) &&
         evenementsValides(evenements, fiche.SA_No_Salarie, premierJourAPayer(fiche)).empty()))
        return {};
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    EVT_InitContexteEvaluation(contexte, mois.fin, mois);
    oublieLesHeuresDAutresDates(contexte, fin);
    suitSonPlanning(contexte, fin);
    suitSonDepart(contexte);
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
    const Periode range = periodeDesHeuresSup(fiche, groupe, fin);
    std::vector<Periode> semaines = heuresSupOubliees(contexte, groupe, range);
    // An absence may have been told before his planning was put right.
    if (!semaines.empty() && valueSesAbsences(contexte))
        semaines = heuresSupOubliees(contexte, groupe, range);
    const std::vector<Periode> passees = heuresSupARegler(contexte, groupe);
    if (semaines.empty() && passees.empty())
        return {};
    const bool hasOthers = hasOvertimeTyped(contexte, DesLignes::Omises);
    const bool reglePassees = !hasOvertimeTyped(contexte, DesLignes::Comprises);
    std::vector<Periode> aPayer, autres;
    for (const Periode& semaine : semaines) {
        // Whoever came back within a week had another planning in it, with a stay that has ended.
        const bool isWantedHere = isWanted(contexte, semaine);
        if (isWantedHere || !contient(semaine, addDays(fiche.FP_Societe_.DateDEmbauche, -1)))
            (isWantedHere || jointDeuxPlannings(contexte, semaine) ? aPayer : autres)
                .push_back(semaine);
    }
    // A question would open within the transaction.
    bool isDone = false;
    if (!hasOthers && !contexte.donnees->putQuestions()) {
        Transaction transaction;
        if (!passees.empty() && reglePassees)
            regleLesHeuresSupPassees(contexte, groupe);
        if (!aPayer.empty()) {
            NombresEntiers tapes(contexte);
            GHR_TraiteHSSalarie(contexte, groupe, range, aPayer);
            tapes.accorde();
        }
        isDone = !contexte.ecritureRefusee && transaction.commit();
    }
    QStringList remarques;
    const auto name = [&](const std::vector<Periode>& aCompter, bool areOthersTyped) {
        for (const Periode& semaine : aCompter)
            remarques << programText(areOthersTyped ? u"CALHSD" : u"CAL61")
                             .arg(FormateDate(semaine.debut), FormateDate(semaine.fin));
    };
    if (!isDone || !reglePassees)
        name(passees, !reglePassees);
    if (!isDone)
        name(aPayer, hasOthers);
    name(autres, hasOthers);
    return remarques;
}

} // namespace ravo
