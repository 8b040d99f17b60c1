#include "core/payroll/events/payslip_events.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/analytic_breakdown.h"
#include "core/payroll/events/dated_extra_hours.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/hours_without_effect.h"
#include "core/payroll/events/open_history.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <set>

namespace ravo {

namespace {

constexpr int LeavePeriods = 3; // in an employee's record

void CALCUL_ValoriseTempsSalarie(ContexteEvaluation& temps, const DemandeTemps& demande)
{
    const bool wanted = demande.force || demande.selection == SelectionEvenements::Marque255 ||
                        demande.selection == SelectionEvenements::Marque252;
    if (!wanted && !uneNatureAgitSurLeBulletin(*temps.donnees))
        return;

    const Periode enregistrement = EVT_PeriodeEnregistrement();
    EVT_InitContexteEvaluation(temps, enregistrement.fin, enregistrement);
    EVT_TraiteEvenementsSalarie(temps, {.mode = ModeEvenements::Calcul,
                                        .periode = demande.periode,
                                        .impactDirect = true,
                                        .sansLesValorises = demande.sansLesValorises,
                                        .selection = demande.selection});
    if (demande.generation)
        GHR_GenereEtValoriseTemps(temps, {.periode = demande.periode});
}

// What a recording notes in VG_AncConstante of a line: the sign with which the payslip takes it.
enum SensEnregistre : Byte { NonEnregistree = 0, Ajoutee = 1, Soustraite = 2 };

int sensEnregistre(const F_VALEURSGHRSAL& ligne)
{
    return (ligne.VG_AncConstante == Ajoutee) - (ligne.VG_AncConstante == Soustraite);
}

void noteSens(ContexteEvaluation& contexte, const F_VALEURSGHRSAL& ligne, SensEnregistre sens)
{
    const auto valeurs = contexte.donnees->file<F_VALEURSGHRSAL>();
    *valeurs = ligne;
    valeurs->VG_AncConstante = sens;
    saveEvent(contexte, valeurs);
}

double signedValue(ContexteEvaluation& contexte, const F_VALEURSGHRSAL& ligne, int adding)
{
    if (const int sens = sensEnregistre(ligne))
        return sens * ligne.VG_Valeur;
    const F_ACUMULERGHR* cible = accumulationDe(*contexte.donnees, ligne);
    return cible && cible->ACG_Operation == adding ? ligne.VG_Valeur.get() : -ligne.VG_Valeur;
}

// One element of a payslip line, which events feed.
struct FedElement {
    const F_RUB& rubrique;
    LigneBulletin ligne;
    Element element;
};

// Nothing when the item has no use for that element. The line may be missing or inactive.
std::optional<FedElement> fedElement(ContexteEvaluation& contexte, int code, int element)
{
    const F_RUB* rubrique = rubriqueAlimentee(*contexte.donnees, code, element);
    if (!rubrique)
        return std::nullopt;
    return FedElement{*rubrique, {*contexte.bulletin, *rubrique}, Element(element)};
}

QString failureOf(QStringView key, const F_GHRSAL& evenement)
{
    return programText(key)
        .arg(FormateDate(evenement.EV_PeriodeDebut))
        .arg(FormateDate(evenement.EV_PeriodeFin));
}

// These two answer the item that the payslip lacks for the value to count, or 0.
int CALCUL_AjouteTempsALigne(ContexteEvaluation& contexte, const F_VALEURSGHRSAL& valorisation)
{
    const auto fed = fedElement(contexte, valorisation.VG_Rubrique, valorisation.VG_Element);
    if (!fed)
        return 0;
    if (!fed->ligne.estActive() || !fed->rubrique.RU_activite)
        return valorisation.VG_Rubrique;
    fed->ligne.valeurEvenement(fed->element) +=
        signedValue(contexte, valorisation, AjouteALaRubrique);
    fed->ligne.store();
    return 0;
}

int addToCumul(ContexteEvaluation& contexte, const F_VALEURSGHRSAL& valorisation)
{
    if (F_CUMSAL* cumul = cumulAModifier(contexte, valorisation.VG_Constante))
        cumul->VB_.ValeurEvt += signedValue(contexte, valorisation, AjouteAuCumul);
    // A plan without the leave of a fund withholds its days, and needs no item that pays them.
    const bool paidByAFund = valorisation.VG_Constante == Cumul::CongesPris &&
                             contexte.fiche->FP_CodeCaisseDeCongesPayes != 0;
    return paidByAFund ? 0 : rubriqueManquante(contexte, valorisation.VG_Constante);
}

template <typename Condition>
void integrate(ContexteEvaluation& contexte, const F_GHRSAL& evenement, Condition condition)
{
    for (const F_VALEURSGHRSAL& ligne : valorisationsDe(*contexte.donnees, evenement)) {
        if (!condition(ligne))
            continue;
        int missing = 0;
        if (ligne.VG_Type != VersCumul && ligne.VG_Rubrique != 0)
            missing = CALCUL_AjouteTempsALigne(contexte, ligne);
        else if (ligne.VG_Type == VersCumul && ligne.VG_Constante != 0)
            missing = addToCumul(contexte, ligne);
        // A remark names those that are paid for hours like these, with what goes with them.
        if (missing != 0 && !estChomee(*contexte.donnees, evenement))
            contexte.report(failureOf(u"CAL13", evenement).arg(missing));
    }
}

// Covered neither by this payslip nor by a closed one, which may have taken events alone.
Periode gapBefore(ContexteEvaluation& contexte, DayNumber debut)
{
    const DayNumber settled =
        std::max<DayNumber>(dernierJourPaye(*contexte.fiche), contexte.fiche->FP_GHR_DateDerEnreg);
    const DayNumber month = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    Periode gap{std::max(month, addDays(settled, 1)), addDays(debut, -1)};
    if (gap.fin < gap.debut)
        return gap;
    const JoursPayes payes(contexte.donnees->file<F_HAFF>(), contexte.fiche->SA_No_Salarie, month);
    for (const F_HAFF& each : payes.bulletins())
        if (each.HA_FlagsBulletin & bulletinSansJours)
            gap.debut = std::max(gap.debut, addDays(each.HA_FinPaiement, 1));
    return gap;
}

// Whether the event gives something on one of them.
bool fallsInGap(DonneesDePaie& donnees, const F_GHRSAL& evenement, Periode gap)
{
    if (gap.fin < gap.debut || donnees.accumulations(evenement.NE_CodeNature).empty())
        return false;
    return contient(gap, evenement.EV_DateValidite) ||
           std::ranges::any_of(valorisationsDe(donnees, evenement), [&](const auto& ligne) {
               return contient(gap, ligne.VG_DateValidite);
           });
}

// Leave counted by the day starts, on the payslip, with its first day that is still to be paid.
Periode printedLeave(ContexteEvaluation& contexte, const F_GHRSAL& conge, DayNumber firstDay)
{
    if (conge.EV_NombreParJour) {
        for (const F_VALEURSGHRSAL& ligne : valorisationsDe(*contexte.donnees, conge)) {
            if (isLigneDuJour(ligne) && ligne.VG_DateValidite >= firstDay)
                return {ligne.VG_DateValeur, conge.EV_PeriodeFin};
        }
    }
    return {conge.EV_PeriodeDebut, conge.EV_PeriodeFin};
}

void CALCUL_NoteDatesConges(F_RENSSAL& fiche, std::vector<Periode> conges)
{
    conges.resize(LeavePeriods);
    auto& c = fiche.FP_Conges_;
    c.DateDebutConges1 = conges[0].debut;
    c.DateFinConges1 = conges[0].fin;
    c.DateDebutConges2 = conges[1].debut;
    c.DateFinConges2 = conges[1].fin;
    c.DateDebutConges3 = conges[2].debut;
    c.DateFinConges3 = conges[2].fin;
}

void integreLesEnregistres(ContexteEvaluation& contexte, const EvenementsPris& pris)
{
    if (contexte.fiche->FP_GHR_DateDerEnreg == 0 ||
        pris.enregistres().fin < pris.enregistres().debut)
        return;
    DonneesDePaie& donnees = *contexte.donnees;
    for (const F_GHRSAL& evenement :
         evenementsValides(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           pris.enregistres().debut, pris.enregistres().fin)) {
        if (pris.prise(evenement) != Prise::Enregistree)
            continue;
        integrate(contexte, evenement,
                  [](const F_VALEURSGHRSAL& ligne) { return sensEnregistre(ligne) != 0; });
        // It was recorded whole, and only an undoing cuts it.
        const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
        if (depart != 0 && evenement.EV_PeriodeFin > depart && estUneAbsence(donnees, evenement) &&
            estNoteSurLeBulletin(donnees, evenement))
            contexte.report(failureOf(u"CAL68", evenement));
    }
}

// Those that act directly. What no payslip pays is named.
void integreLesDirects(ContexteEvaluation& contexte, const EvenementsPris& pris,
                       const std::vector<F_GHRSAL>& evenements, std::map<int, F_HCOM>& libelles)
{
    const Periode gap = gapBefore(contexte, pris.directs().debut);
    for (const F_GHRSAL& evenement : evenements) {
        const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
        const Prise prise = pris.prise(evenement);
        // An illness may go on between two contracts.
        if (prise != Prise::Annulee && agitSurLeBulletin(nature) &&
            !precedeLEmbauche(*contexte.donnees, *contexte.fiche, evenement) &&
            fallsInGap(*contexte.donnees, evenement, gap))
            contexte.report(failureOf(u"CAL12", evenement));
        if (prise == Prise::Oubliee)
            contexte.report(failureOf(u"CAL09", evenement));
        if (prise != Prise::Ici)
            continue;

        integrate(contexte, evenement, [&](const F_VALEURSGHRSAL& ligne) {
            return contient(pris.directs(), ligne.VG_DateValidite);
        });
        if (!nature)
            continue;
        contexte.aDesJoursDArret |= nature->NE_ArretsDeTravail != 0;
        addCommentaire(contexte, *nature, evenement, libelles);
    }
}

// Of this payslip, and those of closed months on whose days he worked, as it is learnt now.
std::vector<F_GHRSAL> absencesAVerifier(ContexteEvaluation& contexte, const EvenementsPris& pris,
                                        std::vector<F_GHRSAL> evenements)
{
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        return !isValued(e) || !contient(pris.directs(), e.EV_DateValidite) ||
               pris.prise(e) == Prise::ApresLeDepart;
    });
    std::vector<F_GHRSAL> apprises;
    std::ranges::copy_if(evenements, std::back_inserter(apprises), [&](const F_GHRSAL& e) {
        return e.NE_CodeNature == parametresTemps().NatureHTrav &&
               e.EV_PeriodeDebut < pris.directs().debut;
    });
    for (const F_GHRSAL& absence : absencesDesJoursTravailles(contexte, apprises)) {
        if (absence.EV_DateValidite < pris.directs().debut)
            evenements.push_back(absence);
    }
    return evenements;
}

// The payslip gives their dates even while their days wait for a recording.
std::vector<Periode> datesDesConges(ContexteEvaluation& contexte, const EvenementsPris& pris,
                                    const std::vector<F_GHRSAL>& evenements)
{
    const auto isTaken = [&](const F_GHRSAL& e) {
        const Prise prise = pris.prise(e);
        return prise == Prise::Ici || prise == Prise::Enregistree || prise == Prise::AEnregistrer;
    };
    std::vector<Periode> conges;
    for (const F_GHRSAL& e : evenements) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (nature && nature->NE_ImprimableBulletin && isValued(e) &&
            e.EV_DateValidite >= pris.directs().debut && e.EV_PeriodeDebut <= pris.directs().fin &&
            isTaken(e))
            conges.push_back(printedLeave(contexte, e, pris.directs().debut));
    }
    return conges;
}

// Overtime that was worked out before the hours or the absences of its period were corrected, or
// that his departure cuts.
void reportHeuresSupPerimees(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
                             DayNumber debut)
{
    const auto isChanged = [&](const F_GHRSAL& e, const std::set<DayNumber>& retenus) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        const bool withheld = estCommePrevu(e) && retenus.contains(e.EV_PeriodeDebut);
        return nature && nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup) &&
               !isCancelled(e) && isValued(e) &&
               e.EV_FlagsControl.test(EtatEvenement::CompteEnHeuresSup) == withheld;
    };
    // The last payslip ends with him, and would leave out the overtime of his whole last week.
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    for (const F_GHRSAL& heures : evenements) {
        const Periode jours{heures.EV_PeriodeDebut, heures.EV_PeriodeFin};
        const bool cut = depart != 0 && contient(jours, depart) && depart < jours.fin;
        if (!heures.EV_FlagsControl.test(EtatEvenement::Impose) || isCancelled(heures) ||
            heures.EV_DateValidite < debut)
            continue;
        // Some of its days may be of a month that is paid.
        const std::set<DayNumber> retenus =
            joursRetenus(contexte,
                         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                               contexte.salarie->SA_No_Salarie, jours),
                         jours);
        // His clock may tell that he didn't work the planned ones: together they do.
        std::vector<F_GHRSAL> semaine;
        std::ranges::copy_if(evenements, std::back_inserter(semaine),
                             [&](const F_GHRSAL& e) { return contient(jours, e.EV_PeriodeFin); });
        if (cut || std::ranges::any_of(deSesSejours(contexte, semaine),
                                       [&](const F_GHRSAL& e) { return isChanged(e, retenus); })) {
            contexte.report(
                programText(u"CAL18").arg(FormateDate(jours.debut), FormateDate(jours.fin)));
            return;
        }
    }
}

void reportTravailEnAbsence(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
                            Periode jours)
{
    for (const TravailEnAbsence& travail : travailEnAbsence(contexte, evenements, jours))
        contexte.report(programText(u"CAL72").arg(
            FormateDate(travail.jours.debut), FormateDate(travail.jours.fin),
            CALCCST_FormateReel(0, 2, travail.heures).trimmed(),
            travail.nature->NE_Intitule.text()));
}

// Overtime of a week in which he was away: the hours that were typed for those days made it. A
// closed payslip may have paid it before the absence was known.
void reportHeuresSupEnAbsence(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
                              Periode periode)
{
    const auto isOvertime = [](const F_GHRSAL& e) {
        return e.EV_FlagsControl.test(EtatEvenement::Impose) && !isCancelled(e) && e.EV_Valeur > 0;
    };
    for (const F_GHRSAL& e : evenements) {
        const Periode jours{e.EV_PeriodeDebut, e.EV_PeriodeFin};
        const bool isLateAbsence = jours.fin <= contexte.fiche->FP_GHR_DateDerEnregHS &&
                                   !isCancelled(e) && estUneAbsence(*contexte.donnees, e);
        if (!contient(periode, e.EV_DateValidite) || !(isOvertime(e) || isLateAbsence))
            continue;
        // Of a week that the end of a month cuts, some are paid.
        const std::vector<F_GHRSAL> alors = evenementsDeLaPeriode(
            contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
        if (std::ranges::any_of(alors, isOvertime))
            reportTravailEnAbsence(contexte, alors, jours);
    }
}

// Hours that were entered as extra ones, on a day on which he is away: one of both isn't true. A
// closed payslip may have paid them before the absence was known.
void reportHeuresEnPlusEnAbsence(ContexteEvaluation& contexte,
                                 const std::vector<F_GHRSAL>& evenements, Periode periode)
{
    DonneesDePaie& donnees = *contexte.donnees;
    std::set<DayNumber> nommes;
    for (const F_GHRSAL& e : evenements) {
        const Periode jours{e.EV_PeriodeDebut, e.EV_PeriodeFin};
        const bool isLateAbsence = jours.fin < periode.debut && estUneAbsence(donnees, e);
        if (!contient(periode, e.EV_DateValidite) || isCancelled(e) ||
            !(estSaisieEnPlus(donnees, e) || isLateAbsence))
            continue;
        const std::vector<F_GHRSAL> alors =
            evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
        const std::vector<F_GHRSAL> datees = heuresEnPlusDatees(donnees, alors);
        const std::map<DayNumber, const F_GHR*> absent =
            datees.empty() ? std::map<DayNumber, const F_GHR*>()
                           : joursDAbsence(contexte, alors, jours);
        for (const auto& [jour, absence] : absent) {
            double heures = 0;
            for (const F_GHRSAL& datee : datees)
                heures += datee.EV_PeriodeDebut == jour ? valeurEvenement(datee) : 0;
            if (heures > 0 && nommes.insert(jour).second)
                contexte.report(programText(u"CAL74").arg(
                    FormateDate(jour), CALCCST_FormateReel(0, 2, heures).trimmed(),
                    absence->NE_Intitule.text()));
        }
    }
}

// A call-out may have been entered as extra hours before its sheet came, or after.
void reportInterventionsSaisies(ContexteEvaluation& contexte,
                                const std::vector<F_GHRSAL>& evenements, Periode periode)
{
    constexpr double negligible = 0.005;
    DonneesDePaie& donnees = *contexte.donnees;
    std::set<DayNumber> vus;
    for (const F_GHRSAL& e : evenements) {
        const DayNumber jour = e.EV_PeriodeDebut;
        if (!contient(periode, e.EV_DateValidite) || isCancelled(e) ||
            !(estUneIntervention(e) || estSaisieEnPlus(donnees, e)) || !vus.insert(jour).second)
            continue;
        double pointees = 0, saisies = 0;
        for (const F_GHRSAL& sienne : evenementsDeLaPeriode(
                 donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, {jour, jour})) {
            if (estUneIntervention(sienne))
                pointees += sienne.EV_Valeur;
            else if (estSaisieEnPlus(donnees, sienne) && sienne.EV_PeriodeDebut == jour)
                saisies += valeurEvenement(sienne);
        }
        if (pointees > 0 && std::abs(pointees - saisies) < negligible)
            contexte.report(programText(u"CALITV").arg(
                FormateDate(jour), CALCCST_FormateReel(0, 2, pointees).trimmed()));
    }
}

// Earlier versions recorded an event as a typed value.
void retireDesValeursSaisies(ContexteEvaluation& contexte, const F_VALEURSGHRSAL& ligne)
{
    const F_ACUMULERGHR* cible = accumulationDe(*contexte.donnees, ligne);
    const double valeur = cible ? sensDeLAccumulation(*cible) * ligne.VG_Valeur : 0;
    const auto retire = [valeur](Operand& operande) {
        if (operande.isTyped())
            operande = Operand::ofValue(operande.value() - valeur, operande.flags);
    };
    if (valeur == 0 || isLigneDuJour(ligne))
        return;
    if (ligne.VG_Constante != 0) {
        if (F_CUMSAL* cumul = cumulAModifier(contexte, ligne.VG_Constante))
            retire(cumul->VB_.ElementCum);
        return;
    }
    const auto fed = fedElement(contexte, ligne.VG_Rubrique, cible->ACG_Element);
    if (!fed || !fed->ligne.estActive())
        return;
    Operand& operande = fed->ligne.operande(fed->element);
    retire(operande);
    if (!operande.isCode() && operande.value() == 0)
        operande = {}; // as the model says
    fed->ligne.store();
}

} // namespace

int rubriqueManquante(const ContexteEvaluation& contexte, int cumul)
{
    const F_CST* constante = contexte.donnees->constanteDuCumul(cumul);
    int missing = 0;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const Operand& nombre = operandeDeRubrique(*rubrique, Element::Nombre);
        if (!constante || !nombre.isCode() || nombre.code() != constante->CT_Code)
            continue;
        if (LigneBulletin(*contexte.bulletin, *rubrique).estActive())
            return 0;
        missing = missing != 0 ? missing : rubrique->RU_Rubrique.get();
    }
    return missing;
}

bool CALCUL_LotGHRSalarie(FileOwner& fichiers, const DemandeTemps& demande, ContexteLot* lot)
{
    ContexteEvaluation temps(fichiers, lot);
    Transaction transaction;
    CALCUL_ValoriseTempsSalarie(temps, demande);
    return !temps.ecritureRefusee && transaction.commit();
}

bool CALCUL_LotGHRSalarieEcran(FileOwner& fichiers, ContexteLot& lot, const DemandeTemps& demande)
{
    // The pass itself prints nothing: only its failures go to the run's report.
    ContexteLot silent{.simulation = true};
    const bool stored = CALCUL_LotGHRSalarie(fichiers, demande, &silent);
    ContexteEvaluation report(fichiers, &lot);
    for (const QString& anomalie : silent.anomalies)
        report.report(anomalie);
    return stored;
}

void valueEvenementsDuBulletin(ContexteEvaluation& contexte)
{
    ContexteEvaluation temps(contexte.fichiers, nullptr, contexte.donnees);
    temps.salarie = contexte.salarie;
    temps.fiche = contexte.fiche;
    temps.bulletin = contexte.bulletin;
    temps.cumuls = contexte.cumuls;
    DayNumber debut = CALCUL_DebutTempsPaie(*contexte.fiche, contexte.debutPeriode);
    if (contexte.debutPeriode <= contexte.fiche->FP_Salaire_.DateDeCloture)
        debut = std::max(debut, addDays(dernierJourPaye(*contexte.fiche), 1));
    CALCUL_ValoriseTempsSalarie(temps, {.periode = {debut, contexte.finPeriode}});

    for (const QString& anomalie : temps.anomalies)
        contexte.report(anomalie);
    contexte.ecritureRefusee |= temps.ecritureRefusee;
}

void CALCUL_IntegreTempsValorises(ContexteEvaluation& contexte, std::map<int, F_HCOM>& libelles)
{
    const EvenementsPris pris(*contexte.donnees, *contexte.fiche, contexte.finPeriode);
    integreLesEnregistres(contexte, pris);
    DonneesDePaie& donnees = *contexte.donnees;
    if (!uneNatureAgitSurLeBulletin(donnees) &&
        std::ranges::none_of(donnees.natures(), &F_GHR::NE_ImprimableBulletin))
        return;

    const std::vector<F_GHRSAL> evenements =
        evenementsValides(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                          std::min(SocieteCourante->DonnePAI().DonneMoisDePaie().debut,
                                   GHR_DateValorisationParMode(*contexte.fiche)));
    if (evenements.empty())
        return;
    integreLesDirects(contexte, pris, evenements, libelles);
    nommeLesDoutes(contexte, absencesAVerifier(contexte, pris, evenements));
    reportHeuresSupPerimees(contexte, evenements, pris.directs().debut);
    reportHeuresSupEnAbsence(contexte, evenements, pris.directs());
    reportHeuresEnPlusEnAbsence(contexte, evenements, pris.directs());
    reportInterventionsSaisies(contexte, evenements, pris.directs());
    reportHeuresSansEffet(contexte, evenements, pris.directs());

    const std::vector<Periode> conges = datesDesConges(contexte, pris, evenements);
    if (conges.empty())
        return;
    CALCUL_NoteDatesConges(*contexte.fiche, conges);
    CALCUL_NoteDatesConges(*ownerFile<F_RENSSAL>(contexte.fichiers), conges);
}

void oublieDatesDuConge(F_RENSSAL& fiche, const F_GHRSAL& conge)
{
    const auto& c = fiche.FP_Conges_;
    std::vector<Periode> conges{{c.DateDebutConges1, c.DateFinConges1},
                                {c.DateDebutConges2, c.DateFinConges2},
                                {c.DateDebutConges3, c.DateFinConges3}};
    std::erase_if(conges, [&](Periode note) {
        return note.fin == conge.EV_PeriodeFin && note.debut >= conge.EV_PeriodeDebut;
    });
    CALCUL_NoteDatesConges(fiche, conges);
}

bool CALCUL_ClotureEvenementsPeriode(FileOwner& fichiers, DayNumber fin)
{
    ContexteEvaluation contexte(fichiers);
    DonneesDePaie& donnees = *contexte.donnees;
    Transaction transaction;
    deleteVentilationsProvisoires(contexte);
    const EvenementsPris pris(donnees, *contexte.fiche, fin);
    for (const F_GHRSAL& evenement :
         evenementsValides(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           GHR_DateValorisationParMode(*contexte.fiche), fin)) {
        const F_GHR* nature = donnees.nature(evenement.NE_CodeNature);
        if (nature && pris.prise(evenement) == Prise::Ici)
            EVT_VentileEvenement(contexte, *nature, evenement, true);
    }
    return !contexte.ecritureRefusee && transaction.commit();
}

void EVT_NoteEnregistrement(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    for (const F_VALEURSGHRSAL& ligne : valorisationsDe(*contexte.donnees, evenement)) {
        const F_ACUMULERGHR* cible = accumulationDe(*contexte.donnees, ligne);
        const int sens = cible && !isLigneDuJour(ligne) ? sensDeLAccumulation(*cible) : 0;
        if (sens != 0)
            noteSens(contexte, ligne, sens > 0 ? Ajoutee : Soustraite);
    }
}

void EVT_RetireDuBulletin(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const bool note = estNoteSurLeBulletin(*contexte.donnees, evenement);
    for (const F_VALEURSGHRSAL& ligne : valorisationsDe(*contexte.donnees, evenement)) {
        if (sensEnregistre(ligne) != 0)
            noteSens(contexte, ligne, NonEnregistree);
        else if (!note)
            retireDesValeursSaisies(contexte, ligne);
    }
}

bool estNoteSurLeBulletin(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    return std::ranges::any_of(valorisationsDe(donnees, evenement),
                               [](const auto& ligne) { return sensEnregistre(ligne) != 0; });
}

int nbEvenementsAEnregistrer(ContexteEvaluation& contexte, DayNumber fin)
{
    if (parametresTemps().ImpactDirectSurBulletin)
        return 0;
    DonneesDePaie& donnees = *contexte.donnees;
    const DayNumber debut = addDays(contexte.fiche->FP_GHR_DateDerEnreg, 1);
    const std::vector<F_GHRSAL> evenements =
        evenementsValides(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, debut);
    const EvenementsPris pris(donnees, *contexte.fiche, fin);
    return int(std::ranges::count_if(evenements, [&](const F_GHRSAL& e) {
        // An absence that goes on will be cut after the payslip's last day.
        const bool isHis =
            e.EV_PeriodeFin <= fin || (e.EV_PeriodeDebut <= fin && estUneAbsence(donnees, e));
        const bool putOffByUser = e.EV_DateValidite > std::max({fin, debut, e.EV_PeriodeFin.get()});
        return isHis && !putOffByUser && pris.prise(e) == Prise::AEnregistrer &&
               !donnees.accumulations(e.NE_CodeNature).empty();
    }));
}

} // namespace ravo
