#include "core/payroll/events/withheld_hours.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/journal.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/hours_paid_as_work.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/worked_while_away.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>
#include <cmath>
#include <set>

namespace ravo {

bool compteEnHeures(DonneesDePaie& donnees, const F_GHR& nature)
{
    return nature.NE_TypeNombre == TypeNature::Absences &&
           std::ranges::any_of(donnees.accumulations(nature.NE_Code), [](const auto& cible) {
               return cible.ACG_Type == VersCumul && isOfAbsence(cible.ACG_Constante);
           });
}

bool estPayeeCommeTravail(DonneesDePaie& donnees, const F_GHR& nature)
{
    return nature.NE_TypeNombre == TypeNature::Absences && !nature.NE_ImprimableBulletin &&
           donnees.accumulations(nature.NE_Code).empty();
}

bool estPayeeCommeTravail(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    const F_GHR* nature = donnees.nature(evenement.NE_CodeNature);
    return nature && estPayeeCommeTravail(donnees, *nature);
}

bool prendLesHeuresPrevues(DonneesDePaie& donnees, const F_GHR& nature)
{
    return estPayeeCommeTravail(donnees, nature) || compteEnHeures(donnees, nature);
}

bool estChomee(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    constexpr auto chomagePartiel = "07"; // in the annual declaration
    if (evenement.TA_Motif.isBlank())
        return false;
    const F_TAB* motif = donnees.entreeDeTable(TypeTable::MotifAbsence, evenement.TA_Motif);
    return motif && motif->TA_CodeDADSU == chomagePartiel;
}

bool aDesHeuresRetenues(const ContexteEvaluation& contexte)
{
    return contexte.evenements.evenement ||
           std::ranges::any_of(contexte.cumuls->lignes<F_CUMSAL>(), [](const F_CUMSAL* cumul) {
               const Operand& typed = cumul->VB_.ElementCum;
               return isOfAbsence(cumul->VB_Numero) &&
                      (cumul->VB_.ValeurEvt != 0 || (!typed.isCode() && typed.value() != 0));
           });
}

double heuresRetenues(ContexteEvaluation& contexte, Periode jours)
{
    return heuresRetenues(contexte, jours, PostesConnus::Aujourdhui);
}

double heuresRetenues(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    double heures = 0;
    for (const Absence& absence :
         absencesParmi(contexte, evenementsConnus(contexte, jours, connus), connus)) {
        for (int rank = jours.debut; !absence.isLeave() && rank <= jours.fin; ++rank)
            heures += absence.nombreDuJour(DayNumber(rank));
    }
    if (contient(jours, contexte.fiche->FP_Salaire_.DebutPeriodePaie))
        heures += heuresRetenuesSansDate(contexte);
    return heures;
}

double heuresRetenuesSansDate(const ContexteEvaluation& contexte)
{
    double heures = 0;
    for (const F_CUMSAL* cumul : contexte.cumuls->lignes<F_CUMSAL>()) {
        const Operand& typed = cumul->VB_.ElementCum;
        heures += isOfAbsence(cumul->VB_Numero) && !typed.isCode() ? typed.value() : 0;
    }
    return heures;
}

double semainesRetenues(ContexteEvaluation& contexte, Periode jours, int cumul)
{
    std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, jours);
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        return std::ranges::none_of(
            contexte.donnees->accumulations(e.NE_CodeNature), [=](const auto& cible) {
                return cible.ACG_Type == VersCumul && cible.ACG_Constante == cumul;
            });
    });
    if (evenements.empty())
        return 0;
    const DayNumber lundi = DonneLundiDeLaSemaine(jours.debut);
    const HeuresPrevues prevues(contexte, {lundi, addDays(DonneLundiDeLaSemaine(jours.fin), 6)});
    const DayNumber contrat = debutDuContrat(*contexte.fiche);
    double semaines = 0;
    for (const Absence& absence : absencesParmi(contexte, evenements)) {
        for (int rank = std::max(jours.debut, absence.jours().debut);
             rank <= std::min(jours.fin, absence.jours().fin); ++rank) {
            const auto jour = DayNumber(rank);
            const double heures = heuresDeLaSemaine(prevues, contrat, jour);
            if (heures != 0)
                semaines += absence.nombreDuJour(jour) / heures;
        }
    }
    return semaines;
}

bool estAbsentChaqueJour(ContexteEvaluation& contexte, Periode mois)
{
    const std::vector<Absence> absences =
        absencesParmi(contexte, evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                      contexte.salarie->SA_No_Salarie, mois));
    return chaqueJourDeSemaine(mois, [&](DayNumber jour) {
        return std::ranges::any_of(absences, [=](const Absence& absence) {
            return !absence.isLeave() && contient(absence.jours(), jour);
        });
    });
}

bool estUneAbsence(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    const F_GHR* nature = donnees.nature(evenement.NE_CodeNature);
    const auto origine = evenement.EV_TypeDeLaFicheDOrigine;
    return nature && origine != OrigineEvenement::Regularisation &&
           origine != OrigineEvenement::ArretIndemnise &&
           (!nature->TA_MotifArret.isBlank() || nature->NE_ImprimableBulletin ||
            (nature->NE_TypeNombre == TypeNature::Absences &&
             !donnees.accumulations(nature->NE_Code).empty()));
}

bool precedeLEmbauche(DonneesDePaie& donnees, const F_RENSSAL& fiche, const F_GHRSAL& evenement)
{
    const F_GHR* nature = donnees.nature(evenement.NE_CodeNature);
    return nature && nature->NE_TypeNombre == TypeNature::Absences &&
           evenement.EV_PeriodeFin != 0 &&
           evenement.EV_PeriodeFin < fiche.FP_Societe_.DateDEmbauche &&
           presencesDe(fiche, {evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin}).empty();
}

bool estRendu(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
              const ShortString<4>& nature, DayNumber jour)
{
    return jourRetenu(absencesParmi(contexte, evenements), nature, jour).estRendu();
}

namespace {

double heuresRetenuesLe(std::span<const Absence> absences, DayNumber jour)
{
    double heures = 0;
    for (const Absence& absence : absences)
        heures += absence.compteCommeTravail() ? 0 : absence.nombreDuJour(jour);
    return heures > NegligibleAbsence ? heures : 0;
}

std::map<DayNumber, const F_GHR*> joursEntiers(ContexteEvaluation& contexte,
                                               std::span<const Absence> absences, Periode periode)
{
    std::map<DayNumber, const F_GHR*> days;
    for (const Absence& absence : absences) {
        const F_GHRSAL& e = absence.evenement();
        if (e.EV_Valeur <= 0)
            continue;
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        for (int rank = std::max(e.EV_PeriodeDebut.get(), periode.debut);
             rank <= std::min(e.EV_PeriodeFin.get(), periode.fin); ++rank) {
            const auto jour = DayNumber(rank);
            const bool half = (jour == e.EV_PeriodeDebut && e.EV_ApresMidi) ||
                              (jour == e.EV_PeriodeFin && e.EV_Matin);
            const bool whole = e.EV_PeriodeDebut != e.EV_PeriodeFin ||
                               estUnConge(*contexte.donnees, *nature) ||
                               e.EV_Valeur > heuresPrevues(contexte, jour) - NegligibleAbsence;
            if (whole && !half && !absence.heuresFaites().contains(jour) &&
                !jourRetenu(absences, e.NE_CodeNature, jour).estRendu())
                days.emplace(jour, nature);
        }
    }
    return days;
}

} // namespace

std::map<DayNumber, const F_GHR*> joursDAbsence(ContexteEvaluation& contexte,
                                                const std::vector<F_GHRSAL>& evenements,
                                                Periode periode, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    return joursEntiers(contexte, absencesParmi(contexte, evenements, connus), periode);
}

std::map<DayNumber, AbsenceDuJour> absencesParJour(ContexteEvaluation& contexte,
                                                   const std::vector<F_GHRSAL>& evenements,
                                                   Periode periode, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    std::map<DayNumber, AbsenceDuJour> days;
    for (const Absence& absence : absencesParmi(contexte, evenements, connus)) {
        for (int rank = std::max(absence.jours().debut, periode.debut);
             rank <= std::min(absence.jours().fin, periode.fin); ++rank) {
            const auto jour = DayNumber(rank);
            AbsenceDuJour& day = days[jour];
            (absence.isLeave() ? day.conge : day.heures) += absence.nombreDuJour(jour);
        }
    }
    return days;
}

std::set<DayNumber> joursRetenus(ContexteEvaluation& contexte,
                                 const std::vector<F_GHRSAL>& evenements, Periode periode)
{
    const std::vector<Absence> absences = absencesParmi(contexte, evenements);
    std::set<DayNumber> days;
    for (int rank = periode.debut; !absences.empty() && rank <= periode.fin; ++rank) {
        if (heuresRetenuesLe(absences, DayNumber(rank)) > 0)
            days.insert(DayNumber(rank));
    }
    return days;
}

QString heuresSansNombre(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour)
{
    if (!prendLesHeuresPrevues(*contexte.donnees, nature) || jour == 0)
        return {};
    const DayNumber lundi = DonneLundiDeLaSemaine(jour);
    const HeuresPrevues prevues(contexte, {lundi, addDays(lundi, 6)});
    return prevues.selonLeContrat(jour)
               ? programText(u"TPSSNC").arg(
                     CALCCST_FormateReel(0, 2, prevues.jourModele(lundi).heures.HTrav).trimmed())
               : programText(u"TPSSNP");
}

std::map<DayNumber, double> retenuesDesMoisPasses(ContexteEvaluation& contexte, DayNumber debut)
{
    std::map<DayNumber, double> heures;
    for (const F_GHRSAL& e : absencesPassees(contexte, debut, compteEnHeures)) {
        const Absence absence(contexte, e);
        const DayNumber fin = std::min(e.EV_PeriodeFin.get(), addDays(debut, -1));
        for (const DayNumber jour : joursDe({e.EV_PeriodeDebut, fin}))
            heures[jour] += absence.nombreDuJour(jour);
    }
    return heures;
}

double ecartDesJoursRetenus(ContexteEvaluation& contexte)
{
    const Periode periode = joursDuBulletin(contexte);
    if (periode.debut == 0 || periode.fin < periode.debut)
        return 0;
    std::map<DayNumber, double> retenues = retenuesDesMoisPasses(contexte, periode.debut);
    for (const auto& [jour, absence] :
         absencesParJour(contexte,
                         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                               contexte.salarie->SA_No_Salarie, periode),
                         periode))
        retenues[jour] = absence.heures;
    if (retenues.empty())
        return 0;
    const HeuresPrevues prevues(contexte,
                                {std::min(periode.debut, retenues.begin()->first), periode.fin});
    const auto duJour = [&](DayNumber jour) {
        return prevues(jour, HeuresPrevues::CommeLesAutresJours);
    };
    double heures = 0, absence = 0, jours = 0;
    int travail = 0;
    for (const DayNumber jour : joursDe(periode)) {
        heures += std::max(0.0, duJour(jour));
        travail += duJour(jour) > 0;
    }
    heures -= HeuresSupPrevues(contexte, periode).somme(periode); // as his average day has it
    for (const auto& [jour, retenue] : retenues) {
        if (duJour(jour) <= 0)
            continue;
        absence += retenue;
        jours += std::clamp(retenue / duJour(jour), -1.0, 1.0);
    }
    return heures == 0 ? 0 : jours - absence * travail / heures;
}

double ecartDesAbsences(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                        Periode periode)
{
    return ecartDesAbsences(contexte, travail, periode, PostesConnus::Aujourdhui);
}

double ecartDesAbsences(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                        Periode periode, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    const std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, periode, connus);
    const auto ailleurs = heuresPayeesCommeTravail(contexte, evenements, connus);
    const std::vector<Absence> absences = absencesParmi(contexte, evenements, connus);
    if (absences.empty() && ailleurs.empty())
        return 0;
    const auto away = joursEntiers(contexte, absences, periode);
    const HeuresPrevues prevues(contexte, periode);
    double ecart = 0;
    for (const DayNumber jour : joursDe(periode)) {
        double faites = 0;
        std::vector<F_GHRSAL> siennes;
        for (const F_GHRSAL& e : travail) {
            if (e.EV_PeriodeDebut != jour || e.NE_CodeNature != parametresTemps().NatureHTrav ||
                estUneIntervention(e))
                continue;
            faites += e.EV_Valeur;
            siennes.push_back(e);
        }
        const bool asPlanned = std::ranges::all_of(siennes, estCommePrevu);
        if (const CongeDuJour conge = congeDuJour(absences, jour);
            conge.some() && (siennes.empty() || !asPlanned)) {
            ecart += heuresAvecConge(prevues, jour, conge, siennes) - faites;
            continue;
        }
        const auto absence = away.find(jour);
        if (asPlanned && absence != away.end() &&
            compteCommeTravail(*contexte.donnees, *absence->second)) {
            ecart += prevues.employe(jour) - faites;
            continue;
        }
        const double retenues = heuresRetenuesLe(absences, jour);
        if (const auto payees = ailleurs.find(jour); payees != ailleurs.end()) {
            double dansLHoraire = 0;
            for (const F_GHRSAL& e : siennes)
                dansLHoraire += estHorsDeSesHoraires(contexte, e) ? 0 : valeurEvenement(e);
            const double enPlus = asPlanned ? 0
                                            : heuresEnPlusDuTravail(prevues, jour, payees->second,
                                                                    dansLHoraire + retenues);
            ecart += enPlus - std::min(payees->second.repos, asPlanned ? faites : enPlus);
        }
        if (faites <= 0 || !asPlanned)
            continue;
        // The grid has taken its own absences out of them.
        if (retenues > 0)
            ecart -= std::max(0.0, faites - std::max(0.0, prevues.employe(jour) - retenues));
    }
    return ecart;
}

namespace {

// That a closed payslip has counted by its dates.
bool estUnCongePaye(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    const F_GHR* nature = contexte.donnees->nature(conge.NE_CodeNature);
    return nature && estUnConge(*contexte.donnees, *nature) && conge.CT_Nombre.isCode() &&
           conge.EV_Valeur > 0 &&
           conge.EV_DateValidite < premierJourOuvert(nature, *contexte.fiche);
}

constexpr int longestRest = 31; // after the last day of a leave

// The eve of his return, had he not left.
DayNumber dernierJourDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    return addDays(prochainJourTravaille(contexte, addDays(conge.EV_PeriodeFin, 1)), -1);
}

bool rendCeConge(ContexteEvaluation& contexte, const F_GHRSAL& rendu, const F_GHRSAL& conge)
{
    return rendu.NE_CodeNature == conge.NE_CodeNature &&
           (sharesADay(rendu, conge) ||
            (rendu.EV_PeriodeDebut > conge.EV_PeriodeFin &&
             rendu.EV_PeriodeFin <= dernierJourDuConge(contexte, conge)));
}

} // namespace

double nombreRendu(const F_GHRSAL& e)
{
    if (isCancelled(e))
        return 0;
    return -(e.CT_Nombre.isCode() ? e.EV_Valeur.get() : e.CT_Nombre.value());
}

bool suitUnConge(ContexteEvaluation& contexte, const F_GHRSAL& rendu)
{
    return std::ranges::any_of(
        evenementsDeLaPeriode(
            contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
            {addDays(rendu.EV_PeriodeDebut, -longestRest), addDays(rendu.EV_PeriodeDebut, -1)}),
        [&](const F_GHRSAL& conge) {
            return estUnCongePaye(contexte, conge) && rendCeConge(contexte, rendu, conge);
        });
}

std::vector<CongeEnTrop> congesApresLeDepart(ContexteEvaluation& contexte)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (depart == 0)
        return {};
    const DayNumber cloture = contexte.fiche->FP_Salaire_.DateDeCloture;
    const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
        {addDays(depart, -longestRest), addDays(std::max(depart, cloture), longestRest)});
    std::vector<F_GHRSAL> rendus = evenements; // with what is left of them
    std::erase_if(rendus, [](const F_GHRSAL& e) { return nombreRendu(e) <= 0; });
    std::vector<CongeEnTrop> found;
    for (const F_GHRSAL& conge : evenements) {
        if (!estUnCongePaye(contexte, conge))
            continue;
        F_GHRSAL jusquAuDepart = conge;
        jusquAuDepart.EV_PeriodeFin = depart;
        double enTrop = conge.EV_Valeur;
        if (conge.EV_PeriodeDebut <= depart)
            enTrop -= valeurPour(contexte, jusquAuDepart, jusquAuDepart.CT_Nombre);
        for (F_GHRSAL& rendu : rendus) {
            if (!rendCeConge(contexte, rendu, conge))
                continue;
            const double sien = std::clamp(nombreRendu(rendu), 0.0, std::max(0.0, enTrop));
            enTrop -= sien;
            rendu.CT_Nombre = Operand::ofValue(sien - nombreRendu(rendu), Operand::Entered);
        }
        if (enTrop <= NegligibleAbsence)
            continue;
        const Periode jours{conge.EV_PeriodeDebut, conge.EV_PeriodeFin};
        const DayNumber lendemain = addDays(depart, 1);
        const DayNumber fin =
            jours.fin > depart ? jours.fin : addDays(depart, int(std::ceil(enTrop)));
        found.push_back({jours, enTrop, {std::max(jours.debut, lendemain), fin}, conge});
    }
    return found;
}

namespace {

// He has joined another team since, and payroll hears of it late: the days that are paid keep the
// former planning. A leave of whole weeks counts as many days in both.
bool travailleCeJourDepuis(ContexteEvaluation& contexte, DayNumber jour)
{
    const DayNumber ouvert = contexte.finPeriode;
    const HeuresPrevues prevues(contexte, {jour, ouvert});
    return prevues.selonLePlanning(jour, HeuresPrevues::CommeLesAutresJours) <= 0 &&
           prevues.selonLePlanDu(ouvert, jour) > 0;
}

// What a closed payslip counted of a leave after his return, if that was learnt since.
CongeRepris compteApresSaReprise(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    const DayNumber reprise = jourDeReprise(contexte, conge);
    const bool isLearnt = contient(joursApprisTard(contexte), reprise) &&
                          heuresPrevues(contexte, reprise) <= 0 &&
                          !travailleCeJourDepuis(contexte, reprise);
    const double siens = conge.EV_Valeur;
    return {{conge.EV_PeriodeDebut, conge.EV_PeriodeFin},
            reprise,
            isLearnt ? siens - valeurPour(contexte, conge, conge.CT_Nombre) : 0};
}

// What a paid leave would count less without these days, on which he was back.
double joursEnMoins(ContexteEvaluation& contexte, const F_GHRSAL& conge, Periode sans)
{
    F_GHRSAL avant = conge, apres = conge;
    avant.EV_PeriodeFin = addDays(sans.debut, -1);
    avant.EV_Matin = false;
    apres.EV_PeriodeDebut = prochainJourTravaille(contexte, addDays(sans.fin, 1));
    apres.EV_ApresMidi = false;
    apres.EV_FlagsControl.set(EtatEvenement::Suite, false);
    double jours = conge.EV_Valeur;
    for (const F_GHRSAL& reste : {avant, apres}) {
        if (reste.EV_PeriodeDebut <= reste.EV_PeriodeFin)
            jours -= valeurPour(contexte, reste, reste.CT_Nombre);
    }
    return jours;
}

// By whole days, and for no stoppage, whose own number is right.
bool rendDesJoursTapes(DonneesDePaie& donnees, const F_GHRSAL& rendu)
{
    const F_GHR* nature = donnees.nature(rendu.NE_CodeNature);
    const double nombre = valeurEvenement(rendu);
    return nombre < 0 && nombre == std::floor(nombre) && nature && estUnConge(donnees, *nature) &&
           rendu.EV_TypeDeLaFicheDOrigine == 0 && !rendu.EV_ApresMidi && !rendu.EV_Matin;
}

} // namespace

std::vector<CongeRepris> congesComptesApresSaReprise(ContexteEvaluation& contexte)
{
    const Periode appris = joursApprisTard(contexte);
    if (appris.debut == 0)
        return {};
    const std::vector<F_GHRSAL> evenements =
        evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {addDays(appris.debut, -longestRest), appris.fin});
    std::vector<CongeRepris> found;
    for (const F_GHRSAL& conge : evenements) {
        if (!estUnCongePaye(contexte, conge))
            continue;
        CongeRepris repris = compteApresSaReprise(contexte, conge);
        const DayNumber fin = std::max(repris.reprise, repris.jours.fin);
        for (const F_GHRSAL& rendu : evenements) {
            if (rendu.NE_CodeNature == conge.NE_CodeNature && valeurEvenement(rendu) < 0 &&
                contient({repris.jours.debut, fin}, rendu.EV_PeriodeDebut))
                repris.nombre += valeurEvenement(rendu);
        }
        if (repris.nombre > NegligibleAbsence)
            found.push_back(repris);
    }
    return found;
}

std::vector<CongeMalRendu> congesMalRendus(ContexteEvaluation& contexte)
{
    if (CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) == 0)
        return {};
    const auto file = contexte.donnees->file<F_GHRSAL>();
    const int salarie = contexte.salarie->SA_No_Salarie;
    std::vector<CongeMalRendu> found;
    for (const F_GHRSAL& rendu : evenementsValides(
             file, salarie, DonneDebutDeMois(contexte.debutPeriode), contexte.finPeriode)) {
        if (!rendDesJoursTapes(*contexte.donnees, rendu))
            continue;
        const Periode jours{rendu.EV_PeriodeDebut, rendu.EV_PeriodeFin};
        std::vector<F_GHRSAL> siens =
            evenementsDeLaPeriode(file, salarie, {addDays(jours.debut, -longestRest), jours.fin});
        std::erase_if(siens, [&](const F_GHRSAL& e) {
            return e.NE_CodeNature != rendu.NE_CodeNature || e.NoEnreg == rendu.NoEnreg;
        });
        const auto conge = std::ranges::find_if(siens, [&](const F_GHRSAL& e) {
            return estUnCongePaye(contexte, e) &&
                   contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jours.debut);
        });
        if (conge == siens.end() || jours.fin > dernierJourDuConge(contexte, *conge) ||
            std::ranges::any_of(siens, [&](const F_GHRSAL& e) {
                return valeurEvenement(e) < 0 && sharesADay(e, *conge);
            }))
            continue;
        const double nombre = -valeurEvenement(rendu);
        const CongeRepris repris = compteApresSaReprise(contexte, *conge);
        const bool isOfHisReturn = jours == repris.jours && nombre == repris.nombre;
        const double compte = isOfHisReturn ? nombre : joursEnMoins(contexte, *conge, jours);
        if (compte > 0 && std::abs(compte - nombre) > NegligibleAbsence)
            found.push_back({jours, nombre, compte});
    }
    return found;
}

std::vector<TravailEnAbsence> travailEnAbsence(ContexteEvaluation& contexte,
                                               std::vector<F_GHRSAL> evenements, Periode periode)
{
    const std::map<DayNumber, const F_GHR*> away = joursDAbsence(contexte, evenements, periode);
    std::erase_if(evenements, [](const F_GHRSAL& e) {
        return isCancelled(e) || e.NE_CodeNature != parametresTemps().NatureHTrav ||
               estUneIntervention(e);
    });
    std::map<DayNumber, double> worked;
    for (const F_GHRSAL& e : evenements) {
        const DayNumber jour = e.EV_PeriodeDebut;
        const auto absence = away.find(jour);
        if (absence != away.end() && !compteCommeTravail(*contexte.donnees, *absence->second) &&
            e.CT_Nombre.isEntered())
            worked[jour] += e.EV_Valeur;
    }
    std::erase_if(worked, [](const auto& day) { return day.second <= 0; });
    std::vector<TravailEnAbsence> found;
    for (const auto& [jour, heures] : worked) {
        const F_GHR* nature = away.at(jour);
        if (found.empty() || found.back().nature != nature ||
            jour != addDays(found.back().jours.fin, 1))
            found.push_back({{jour, jour}, 0, nature});
        found.back().jours.fin = jour;
        found.back().heures += heures;
    }
    return found;
}

} // namespace ravo
