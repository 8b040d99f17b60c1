#include "core/payroll/events/planned_hours.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/clocked_nights.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>

namespace ravo {

namespace {

constexpr int HourDecimals = 2;

std::vector<F_GHRSAL> planningDe(ContexteEvaluation& contexte, Periode jours)
{
    const auto planning = contexte.donnees->file<F_EVTPOS>().as<F_GHRSAL>();
    PrepareCleEvenement(*planning, contexte.fiche->SA_No_Salarie, parametresTemps().NatureHTrav,
                        jours.debut, 0);
    std::vector<F_GHRSAL> prevus;
    for (const F_GHRSAL& prevu : recordsOf(planning, IndexEvenement::Nature,
                                           &F_GHRSAL::SA_No_Salarie, &F_GHRSAL::NE_CodeNature)) {
        if (prevu.EV_PeriodeDebut > jours.fin)
            break;
        if (!isCancelled(prevu) && isGenerated(prevu) &&
            !(prevu.EV_NombreParJour && prevu.EV_PeriodeFin != prevu.EV_PeriodeDebut))
            prevus.push_back(avecSesMinutes(prevu));
    }
    return prevus;
}

double agreed(ContexteEvaluation& contexte, int numero)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
    return cumul ? CALCCST_CalculUneConstante(contexte, cumul->VB_.ElementCum) : 0;
}

} // namespace

// --- The contract

ContratDuJour contratDuJour(ContexteEvaluation& contexte, DayNumber jour)
{
    const int salarie = contexte.fiche->SA_No_Salarie;
    const DayNumber cloture = contexte.fiche->FP_Salaire_.DateDeCloture;
    const Periode ouverts{addDays(cloture, 1), DateSansFin};
    if (cloture != 0 && jour <= cloture) {
        const auto cumuls = contexte.donnees->file<F_HCUM>();
        const JoursPayes payes(contexte.donnees->file<F_HAFF>(), salarie, jour);
        const auto contratPaye = [&](Periode cherches) -> std::optional<ContratDuJour> {
            for (const F_HAFF& bulletin : payes.bulletins()) {
                const Periode jours{bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement};
                if (jours.fin < cherches.debut || jours.debut > cherches.fin ||
                    bulletin.HA_FlagsBulletin & bulletinSansJours)
                    continue;
                const auto valueOf = [&](int numero) {
                    PrepareCleHistoConstante(*cumuls, salarie, numero, bulletin.HA_Date,
                                             bulletin.HA_TypeDuBulletin);
                    return found(SCHERCHER(cumuls, 1)) ? cumuls->HU_ValeurCumul.get() : 0;
                };
                if (const double heures = valueOf(Cumul::HoraireContrat); heures != 0)
                    return ContratDuJour{contient(jours, jour) ? jours : Periode{jour, jour},
                                         heures, valueOf(Cumul::SalaireMensuel),
                                         valueOf(Cumul::SalaireHoraire)};
            }
            return std::nullopt;
        };
        if (const auto contrat = contratPaye({jour, jour}))
            return *contrat;
        // A day before his hiring, or after his departure, has the contract of its month.
        if (const auto contrat = contratPaye({DonneDebutDeMois(jour), DonneFinDeMois(jour)}))
            return *contrat;
        // One before his first payslip here has the contract of that one.
        if (const auto contrat = contratPaye({jour, cloture}))
            return *contrat;
    }
    return {contient(ouverts, jour) ? ouverts : Periode{jour, jour},
            agreed(contexte, Cumul::HoraireContrat), agreed(contexte, Cumul::SalaireMensuel),
            agreed(contexte, Cumul::SalaireHoraire)};
}

double heuresParSemaine(double heuresParMois)
{
    constexpr double weeksInAMonth = 52 / 12.0;
    return ArrondiDecimales(HourDecimals, heuresParMois / weeksInAMonth);
}

// --- The planned hours

HeuresPrevues::HeuresPrevues(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
    : contexte_(contexte), connus_(connus),
      jours_(CALCCST_ConstruitTableJours(
          contexte.donnees->file<F_GHRCAL>(),
          {jours.debut, std::max(jours.fin, addDays(jours.debut, DaysInAWeek - 1))},
          contexte.fiche->SA_No_Salarie)),
      planning_(planningDe(contexte, jours)),
      sesSemaines_(sesSemaines(contexte, jours, planning_, replanifies_))
{
    if (jours.debut < contexte.fiche->FP_Societe_.DateDEmbauche)
        anciensSejours_ = presencesDe(*contexte.fiche, jours);
    const ShortString<10>& code = contexte.fiche->FP_GHR_CodePAM;
    if (!code.isBlank())
        semainesDuModele_ =
            semainesSaisies(contexte, TypeCalendrier::PlanningModele, code.text().toInt(), jours);
    const std::optional<int> modele = modeleDuPlanning(contexte.donnees->file<F_GHRTAB>(), code);
    defaut_ = {modele.value_or(0), !modele};
    finDeSaNuit_ = finDeSaDerniereNuit(contexte, *this, jours);
}

HeuresPrevues::Plan HeuresPrevues::planDu(DayNumber jour) const
{
    if (const std::optional<int> modele = jours_[jour].modele)
        return {*modele};
    if (const F_GHRCAL* semaine = semaineDu(sesSemaines_, jour))
        return {semaine->CL_Critere_.ModJournalier,
                semaine->CL_SaisieUtilisateur == SemaineSelonLeContrat};
    if (const F_GHRCAL* semaine = semaineDu(semainesDuModele_, jour))
        return {semaine->CL_Critere_.ModJournalier};
    return defaut_;
}

THorairesJour HeuresPrevues::horairesDuModele(DayNumber jour) const
{
    return semaine(planDu(jour).modele).modele.GS_.P_.JoursH_[JourDeLaSemaine(jour)];
}

double HeuresPrevues::heuresDUneSemaine(const F_PARFOR_GHR_PSEM& modele) const
{
    double heures = 0;
    for (int rang = 0; rang < DaysInAWeek; ++rang) {
        const DayNumber jour = addDays(jours_.debut(), rang);
        if (!estChomeChaqueSemaine(modele, jours_[jour]))
            heures += modele.GS_.P_.Jours_[JourDeLaSemaine(jour)].HTrav;
    }
    return heures;
}

const SemaineDeTravail& HeuresPrevues::semaine(int modele) const
{
    const auto [known, created] = semaines_.try_emplace(modele);
    SemaineDeTravail& semaine = known->second;
    if (created && Get_PARFOR(modele, semaine.modele))
        semaine.heures = heuresDUneSemaine(semaine.modele);
    return semaine;
}

const SemaineDeTravail& HeuresPrevues::semaineDeTravail(DayNumber jour) const
{
    const Plan plan = planDu(jour);
    const SemaineDeTravail& prevue = semaine(plan.modele);
    const SemaineDeTravail* sienne = plan.selonLeContrat ? habituelle(jour, prevue) : nullptr;
    return sienne ? *sienne : prevue;
}

// Those of its weekday, by the plan of a day that may be another.
double HeuresPrevues::heuresDuModele(DayNumber jour, DayNumber planifie) const
{
    const Plan plan = planDu(planifie);
    const SemaineDeTravail& prevue = semaineDeTravail(planifie);
    const double heures = heuresALaMinute(prevue.modele.GS_.P_.Jours_[JourDeLaSemaine(jour)].HTrav);
    if (!plan.selonLeContrat || heures == 0 || prevue.heures == 0)
        return heures;
    // The hours of an intermittent contract are the mean of weeks with work and without.
    const bool isClocked = &prevue != &semaine(plan.modele);
    if (isClocked && estIntermittent(*contexte_.fiche))
        return heures;
    if (!contient(contrat_.jours, planifie)) {
        contrat_ = contratConvenu(contexte_, planifie);
        parSemaine_ = heuresDuContrat(prevue);
    }
    return contrat_.heures <= 0 ? heures
                                : heuresALaMinute(ArrondiDecimales(
                                      HourDecimals, heures * parSemaine_ / prevue.heures));
}

// Whoever is engaged for some days may have their hours in his record, and no month's: of the two,
// the total that is typed is nearer to those.
double HeuresPrevues::heuresDuContrat(const SemaineDeTravail& prevue) const
{
    const double parSemaine = heuresParSemaine(contrat_.heures);
    const F_RENSSAL& fiche = *contexte_.fiche;
    const F_CUMSAL* faites = CSAL_X_Lire_Cum_sal(*contexte_.cumuls, Cumul::HeuresPeriode);
    const auto sejour = sejourEntier(fiche, {contexte_.debutPeriode, contexte_.finPeriode});
    if (fiche.FP_Salaire_.Type != TypeSalaire::Horaire || !sejour || !faites ||
        !faites->VB_.ElementCum.isTyped())
        return parSemaine;
    double heures = 0;
    for (const DayNumber jour : joursDe(*sejour))
        heures += prevue.modele.GS_.P_.Jours_[JourDeLaSemaine(jour)].HTrav;
    const double duMois = heures * parSemaine / prevue.heures;
    const double tapees = faites->VB_.ElementCum.value();
    return heures > 0 && std::abs(tapees - contrat_.heures) < std::abs(tapees - duMois)
               ? contrat_.heures * prevue.heures / heures
               : parSemaine;
}

HeuresPrevues::JourModele HeuresPrevues::jourModele(DayNumber jour) const
{
    const int modele = planDu(jour).modele;
    const SemaineDeTravail& prevue = semaineDeTravail(jour);
    const auto& jours = prevue.modele.GS_.P_;
    const int weekday = JourDeLaSemaine(jour);
    JourModele duJour{modele, jours.JoursH_[weekday], jours.Jours_[weekday],
                      selonLeContrat(jour) ? jours.Jours_[weekday].HTrav.get() : 0,
                      !estChome(prevue.modele, jours_[jour])};
    duJour.heures.HTrav = heuresDuModele(jour, jour);
    return duJour;
}

int HeuresPrevues::etat(DayNumber jour) const
{
    const JourCalendrier calendrier = jours_[jour];
    const bool works = !calendrier.aSaDate && (*this)(jour) > 0;
    return works ? JourOuvre : calendrier.etat.value_or(JourOuvre);
}

bool HeuresPrevues::estFerieChome(DayNumber jour) const
{
    const JourCalendrier calendrier = jours_[jour];
    return calendrier.aSaDate && (calendrier.ferie || calendrier.etat == JourFerie) &&
           estChome(semaineDeTravail(jour).modele, calendrier);
}

double HeuresPrevues::operator()(DayNumber jour, Fetes fetes) const
{
    return finitSaNuit(jour) ? 0 : selonLePlanning(jour, fetes);
}

double HeuresPrevues::selonLePlanning(DayNumber jour, Fetes fetes) const
{
    const SemaineDeTravail& prevue = semaineDeTravail(jour);
    const JourCalendrier calendrier = jours_[jour];
    const int etat = calendrier.ferie ? JourFerie : calendrier.etat.value_or(JourOuvre);
    const bool off = estChome(prevue.modele, calendrier);
    const bool counted =
        off && !estChomeChaqueSemaine(prevue.modele, calendrier) &&
        (fetes == CommeLesAutresJours || (fetes == MemeFermee && etat == JourFerme));
    const bool typedOnly = counted || selonLeContrat(jour);

    bool planned = false;
    double heures = 0;
    for (const F_GHRSAL& prevu : planning_) {
        if (prevu.EV_PeriodeDebut != jour || (typedOnly && !prevu.CT_Nombre.isEntered()))
            continue;
        planned = true;
        heures += prevu.EV_Valeur;
    }
    return planned ? heures : off && !counted ? 0 : heuresDuModele(jour, jour);
}

double HeuresPrevues::employe(DayNumber jour, Fetes fetes) const
{
    const auto& presence = contexte_.fiche->FP_Societe_;
    const bool employed =
        jour >= presence.DateDEmbauche && (presence.DateDepart == 0 || jour <= presence.DateDepart);
    return employed || dansUnAncienSejour(jour) ? (*this)(jour, fetes) : 0;
}

bool HeuresPrevues::dansUnAncienSejour(DayNumber jour) const
{
    return std::ranges::any_of(anciensSejours_, [=](const TPresenceSociete& presence) {
        return estPresent(presence, jour);
    });
}

double HeuresPrevues::somme(Periode jours, Fetes fetes) const
{
    double heures = 0;
    for (const DayNumber jour : joursDe(jours))
        heures += (*this)(jour, fetes);
    return heures;
}

double HeuresPrevues::part(Periode jours, Periode tous) const
{
    double heures = 0;
    for (const DayNumber jour : joursDe(tous))
        heures += selonLePlanning(jour, CommeLesAutresJours);
    return heures == 0 ? 0 : somme(jours, CommeLesAutresJours) / heures;
}

DayNumber HeuresPrevues::dernierePlanifiee() const
{
    DayNumber derniere = 0;
    for (const std::vector<F_GHRCAL>* semaines : {&sesSemaines_, &semainesDuModele_}) {
        for (const F_GHRCAL& semaine : *semaines)
            derniere = std::max(derniere, semaine.CL_PeriodeFin.get());
    }
    for (const F_GHRSAL& prevu : planning_) {
        if (prevu.CT_Nombre.isEntered())
            derniere = std::max(derniere, prevu.EV_PeriodeDebut.get());
    }
    return derniere;
}

bool HeuresPrevues::changeDePlanningEntre(Periode siens, DayNumber jour, DayNumber autre) const
{
    return !contient(siens, autre) && (semaineDu(sesSemaines_, jour) == nullptr) !=
                                          (semaineDu(sesSemaines_, autre) == nullptr);
}

bool HeuresPrevues::aSaSemaineDuPlanning(DayNumber jour, DayNumber autre) const
{
    return !defaut_.selonLeContrat && !semaineDu(sesSemaines_, jour) &&
           !semaineDu(sesSemaines_, autre) &&
           (semaineDu(semainesDuModele_, jour) || semaineDu(semainesDuModele_, autre));
}

int HeuresPrevues::modeleSelonLePlanDu(DayNumber autre, DayNumber jour) const
{
    constexpr int weeks = 12;
    const int modele = planDu(autre).modele;
    const F_GHRCAL* gardee = semaineDu(sesSemaines_, autre);
    if (jours_[autre].modele || !gardee || !groupeGarde(*gardee))
        return modele;
    const DayNumber lundi = DonneLundiDeLaSemaine(jours_.debut());
    const Periode autour{addDays(lundi, -weeks * DaysInAWeek), addDays(lundi, weeks * DaysInAWeek)};
    if (!semainesGardees_)
        semainesGardees_ = semainesSaisies(contexte_, TypeCalendrier::PlanningSalarie,
                                           contexte_.fiche->SA_No_Salarie, autour);
    const std::optional<int> suivi = planningSuivi(*gardee);
    if (!suivi)
        return modeleDeLaRotation(*semainesGardees_, autre, jour).value_or(modele);
    const F_GHRCAL* sienne = semaineDu(*semainesGardees_, jour);
    if (sienne && sienne->CL_Critere_.FinDuPlanning == gardee->CL_Critere_.FinDuPlanning)
        return sienne->CL_Critere_.ModJournalier;
    const auto [semaines, created] = semainesSuivies_.try_emplace(*suivi);
    if (created)
        semaines->second =
            semainesSaisies(contexte_, TypeCalendrier::PlanningModele, *suivi, autour);
    if (const F_GHRCAL* duPlanning = semaineDu(semaines->second, jour))
        return duPlanning->CL_Critere_.ModJournalier;
    return modeleDuPlanning(contexte_.donnees->file<F_GHRTAB>(), codeDuPlanning(*suivi))
        .value_or(modele);
}

double HeuresPrevues::selonLePlanDu(DayNumber autre, DayNumber jour) const
{
    // The weeks of the planning that he follows may take turns.
    const bool suivi =
        !defaut_.selonLeContrat && !jours_[autre].modele && !semaineDu(sesSemaines_, autre);
    const F_GHRCAL* sienne = suivi ? semaineDu(semainesDuModele_, jour) : nullptr;
    const int modele = sienne  ? sienne->CL_Critere_.ModJournalier.get()
                       : suivi ? defaut_.modele
                               : modeleSelonLePlanDu(autre, jour);
    const bool selonLeContrat = !suivi && planDu(autre).selonLeContrat;
    const SemaineDeTravail& prevue = selonLeContrat ? semaineDeTravail(autre) : semaine(modele);
    if (estChomeChaqueSemaine(prevue.modele, jours_[jour]))
        return 0;
    return selonLeContrat
               ? heuresDuModele(jour, autre)
               : heuresALaMinute(prevue.modele.GS_.P_.Jours_[JourDeLaSemaine(jour)].HTrav);
}

// --- Those of a whole month

namespace {

// By how much a day of another contract has more or fewer hours in the planning than it would have
// with this one. The weeks of one planning may follow his contract, or be the same for both.
double rapportDesContrats(const HeuresPrevues& prevues, Periode jours, const ContratDuJour& contrat,
                          const ContratDuJour& autre)
{
    double siennes = 0, autres = 0;
    int sesJours = 0, autresJours = 0;
    for (const DayNumber jour : joursDe(jours)) {
        const double heures = prevues(jour, HeuresPrevues::CommeLesAutresJours);
        const JourSemaine day = JourDeLaSemaine(jour);
        const bool weekday = day != Samedi && day != Dimanche;
        if (contient(contrat.jours, jour)) {
            siennes += heures;
            sesJours += weekday;
        } else if (contient(autre.jours, jour)) {
            autres += heures;
            autresJours += weekday;
        }
    }
    const double rapport = contrat.heures / autre.heures;
    if (siennes <= 0 || autres <= 0 || sesJours == 0 || autresJours == 0)
        return rapport;
    const double prevu = std::log(siennes / sesJours / (autres / autresJours));
    return std::abs(prevu - std::log(rapport)) < std::abs(prevu) ? rapport : 1;
}

} // namespace

double heuresSelonLeContratDu(ContexteEvaluation& contexte, DayNumber jour, Periode jours,
                              ContratsDesJours contrats)
{
    const HeuresPrevues prevues(contexte, jours);
    const ContratDuJour contrat = contrats(contexte, jour);
    ContratDuJour autre = contrat;
    double rapport = 1;
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    double sum = 0;
    for (const DayNumber day : joursDe(jours)) {
        if (day < embauche && embauche <= jour) { // they may have those of a former stay
            sum += heuresDuPrix(prevues.selonLePlanDu(jour, day));
            continue;
        }
        const bool isOther = !contient(autre.jours, day);
        if (isOther)
            autre = contrats(contexte, day);
        const bool same =
            autre.heures == contrat.heures || autre.heures <= 0 || contrat.heures <= 0;
        if (isOther && !same)
            rapport = rapportDesContrats(prevues, jours, contrat, autre);
        if (same && !prevues.changeDePlanningEntre(contrat.jours, jour, day))
            sum += heuresDuPrix(prevues.selonLePlanning(day, HeuresPrevues::CommeLesAutresJours));
        else if (!same && prevues.selonLeContrat(day))
            sum += heuresDuPrix(prevues(day, HeuresPrevues::CommeLesAutresJours) * contrat.heures /
                                autre.heures);
        else // the days of another contract of this month keep the planning that they had
            sum += heuresDuPrix(prevues.selonLePlanDu(jour, day)) *
                   (!same && prevues.aSaSemaineDuPlanning(jour, day) ? rapport : 1);
    }
    return sum;
}

double heuresDuMois(ContexteEvaluation& contexte, DayNumber jour, ContratsDesJours contrats)
{
    return heuresSelonLeContratDu(contexte, jour, {DonneDebutDeMois(jour), DonneFinDeMois(jour)},
                                  contrats);
}

bool prennentToutLeMois(ContexteEvaluation& contexte, DayNumber jour, double absence,
                        double contrat)
{
    constexpr double ofRounding = 0.5; // what the days of a part-timer may lose of his month
    return absence > contrat / 2 && absence + ofRounding > heuresDuMois(contexte, jour);
}

std::optional<double> heuresDUnSeulPlanning(const HeuresPrevues& prevues, const Periode& semaine)
{
    double heures = 0, ecart = 0;
    for (const DayNumber jour : joursDe(semaine)) {
        heures += prevues.selonLePlanDu(semaine.fin, jour);
        ecart += std::abs(prevues.selonLePlanDu(semaine.fin, jour) -
                          prevues.selonLePlanDu(semaine.debut, jour));
    }
    return ecart > NegligibleHours ? std::optional(heures) : std::nullopt;
}

int modeleDuJour(ContexteEvaluation& contexte, DayNumber jour)
{
    return HeuresPrevues(contexte, {jour, jour}).jourModele(jour).modele;
}

double heuresPrevues(ContexteEvaluation& contexte, DayNumber jour)
{
    return HeuresPrevues(contexte, {jour, jour}).employe(jour);
}

double heuresDAbsence(ContexteEvaluation& contexte, DayNumber jour)
{
    return HeuresPrevues(contexte, {jour, jour}).employe(jour, HeuresPrevues::CommeLesAutresJours);
}

// --- Those that are paid

bool heuresTapees(ContexteEvaluation& contexte)
{
    const F_CST* constante = contexte.donnees->constanteDuCumul(Cumul::HeuresPeriode);
    const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire || !constante || !heures)
        return false;
    const Operand& saisie = heures->VB_.ElementCum;
    return (proposeSelonLaPeriode(*constante) && saisie.isTyped()) || prendSesPointages(contexte) ||
           heures->VB_.ValeurCum_.Intermediaire !=
               CALCCST_CalculUneConstante(contexte, constante->CT_Constante1);
}

// --- Their weeks

bool estSansHeures(const HeuresPrevues& prevues, DayNumber jour)
{
    const DayNumber lundi = DonneLundiDeLaSemaine(jour);
    const Periode semaine{lundi, addDays(lundi, DaysInAWeek - 1)};
    if (prevues.somme(semaine, HeuresPrevues::CommeLesAutresJours) != 0)
        return false;
    // Between two plannings, he may have the days off of both.
    double heures = 0;
    for (const DayNumber day : joursDe(semaine))
        heures += prevues.selonLePlanDu(lundi, day);
    return heures == 0;
}

bool chaqueJourDeSemaine(Periode jours, const std::function<bool(DayNumber)>& test)
{
    for (const DayNumber jour : joursDe(jours)) {
        const JourSemaine day = JourDeLaSemaine(jour);
        if (day != Samedi && day != Dimanche && !test(jour))
            return false;
    }
    return true;
}

double partDuMois(ContexteEvaluation& contexte, Periode jours)
{
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.debut)};
    return HeuresPrevues(contexte, mois).part(jours, mois);
}

} // namespace ravo
