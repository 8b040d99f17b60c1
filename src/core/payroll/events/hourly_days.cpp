#include "core/payroll/events/hourly_days.h"

#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/contract_kinds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <set>

namespace ravo {

// An absence may be imported too.
bool estUnPointage(const F_GHRSAL& e)
{
    return e.EV_FlagsControl.test(EtatEvenement::Importe) && isGenerated(e) && !isCancelled(e);
}

namespace {

// Whether these hours of a month are what the days of its payslips have of his contract.
bool sontLaPartPayee(const HeuresPrevues& prevues, const HistoriqueDePaie& paie, Periode mois,
                     double heures, double contrat)
{
    constexpr double rounding = 0.01;
    double toutes = 0, siennes = 0;
    for (const DayNumber jour : joursDe(mois)) {
        const double duJour = prevues(jour, HeuresPrevues::CommeLesAutresJours);
        toutes += duJour;
        siennes += std::ranges::any_of(
                       paie.bulletins(),
                       [=](const BulletinPaye& bulletin) {
                           const F_HAFF& paye = bulletin.affectation;
                           return contient({paye.HA_DebutPaiement, paye.HA_FinPaiement}, jour);
                       })
                       ? duJour
                       : 0;
    }
    return std::abs(heures * toutes - contrat * siennes) < rounding * toutes;
}

} // namespace

bool ontSonHoraire(ContexteEvaluation& contexte, const HistoriqueDePaie& paie, Periode mois)
{
    constexpr double rounding = 0.01;
    const double heures = paie.cumul(Cumul::HeuresPeriode, mois);
    const double contrat = paie.cumul(Cumul::HoraireContrat, mois);
    const Periode tous{DonneDebutDeMois(mois.debut), DonneFinDeMois(mois.fin)};
    if (std::abs(heures - contrat) < rounding ||
        sontLaPartPayee(HeuresPrevues(contexte, tous), paie, tous, heures, contrat))
        return true;
    // His clock may have told since on which days he comes.
    F_RENSSAL alors = *contexte.fiche;
    reviensAvant(alors, addDays(tous.fin, 1));
    const QScopedValueRollback known(contexte.fiche, &alors);
    return sontLaPartPayee(HeuresPrevues(contexte, tous, PostesConnus::QuandPayes), paie, tous,
                           heures, contrat);
}

double heuresDeLaPaie(ContexteEvaluation& contexte, const HistoriqueDePaie& paie, Periode mois)
{
    const F_CUMSAL* complementaires = cumulNomme(contexte, "H_COMPL");
    return paie.cumul(Cumul::HeuresPeriode, mois) + paie.cumul(Cumul::HeuresSupplementaires, mois) +
           paie.rubrique(Rubrique::HeuresSupDuContrat, int(Element::Nombre), mois) +
           (complementaires ? paie.cumul(complementaires->VB_Numero, mois) : 0);
}

namespace {

// Of the days that a closed payslip had as planned, those that were clocked since, with what they
// have by the plan: the clock has the difference beside it. Whole hours and these would be longer
// than their times.
std::map<DayNumber, double> joursCorriges(std::span<const F_GHRSAL> evenements)
{
    constexpr double rounding = 0.01;
    std::map<DayNumber, double> prevues, restent;
    for (const F_GHRSAL& e : evenements) {
        if (isCancelled(e))
            continue;
        if (estCommePrevu(e))
            prevues[e.EV_PeriodeDebut] += e.EV_Valeur;
        else if (estUnPointage(e) && e.EV_DateValidite > e.EV_PeriodeFin &&
                 e.EV_HeureDebut != e.EV_HeureFin)
            restent[e.EV_PeriodeDebut] +=
                DureeEnHeures(e.EV_HeureDebut, e.EV_HeureFin) - e.EV_Valeur;
    }
    std::erase_if(prevues, [&](const auto& prevue) {
        const auto reste = restent.find(prevue.first);
        return reste == restent.end() || prevue.second > reste->second + rounding;
    });
    return prevues;
}

// By the day that they are clocked for.
std::map<DayNumber, double> heuresPointees(ContexteEvaluation& contexte, Periode jours)
{
    const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.fiche->SA_No_Salarie, jours);
    std::map<DayNumber, double> pointees = joursCorriges(evenements);
    for (const F_GHRSAL& e : evenements) {
        if (estUnPointage(e))
            pointees[e.EV_PeriodeDebut] += e.EV_Valeur;
    }
    return pointees;
}

// They are at least that part of the hours that his contract has on these days, and not some
// exceptions.
bool sontSesHeures(ContexteEvaluation& contexte, const std::map<DayNumber, double>& pointees,
                   Periode jours, double part)
{
    double heures = 0;
    for (const double duJour : std::views::values(pointees))
        heures += duJour;
    const double mois = (daysBetween(jours.debut, jours.fin) + 1.0) /
                        DateDepuisJour(DonneFinDeMois(jours.fin)).jour;
    return heures >= part * mois * contratDuJour(contexte, jours.fin).heures;
}

// Of these days, those of his stay.
Periode joursDeSonSejour(const F_RENSSAL& fiche, Periode jours)
{
    const auto& presence = fiche.FP_Societe_;
    return {std::max(jours.debut, presence.DateDEmbauche.get()),
            presence.DateDepart == 0 ? jours.fin : std::min(jours.fin, presence.DateDepart.get())};
}

// An intermittent contract has months of few hours or none, whose clock is that of the others.
bool pointaitSesAutresMois(ContexteEvaluation& contexte, DayNumber mois, double part)
{
    constexpr int asLongAsASummer = 3; // in months
    const F_RENSSAL& fiche = *contexte.fiche;
    for (int avant = 1; estIntermittent(fiche) && avant <= asLongAsASummer; ++avant) {
        const DayNumber debut = AjouteMois(mois, -avant);
        const Periode jours = joursDeSonSejour(fiche, {debut, DonneFinDeMois(debut)});
        if (jours.fin < jours.debut)
            return false;
        if (sontSesHeures(contexte, heuresPointees(contexte, jours), jours, part))
            return true;
    }
    return false;
}

// Of the month of that day the clock knows most hours of his contract. Who stays the whole year may
// have the days that it proposes, unless his own are others.
bool aSesJoursAuPointage(ContexteEvaluation& contexte, DayNumber jour, bool occasionnel)
{
    constexpr double half = 0.5, muchLonger = 1.5;
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    const std::map<DayNumber, double> pointees = heuresPointees(contexte, mois);
    if (!sontSesHeures(contexte, pointees, joursDeSonSejour(*contexte.fiche, mois), half) &&
        !pointaitSesAutresMois(contexte, mois.debut, half))
        return false;
    if (occasionnel)
        return true;
    const HeuresPrevues prevues(contexte, mois);
    const auto autres = std::ranges::count_if(pointees, [&](const auto& pointee) {
        const double proposees = prevues(pointee.first, HeuresPrevues::CommeLesAutresJours);
        return pointee.second > muchLonger * proposees;
    });
    return 2 * std::size_t(autres) > pointees.size();
}

// The first that is clocked of these days, or of others of their month: a week of illness has none.
DayNumber premierPointage(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                          Periode jours, PostesConnus connus)
{
    const auto premier = [](std::span<const F_GHRSAL> connus) {
        const auto pointage = std::ranges::find_if(connus, estUnPointage);
        return pointage == connus.end() ? DayNumber(0) : pointage->EV_PeriodeDebut.get();
    };
    const DayNumber pointe = premier(travail);
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.fin)};
    if (pointe != 0 || (jours.debut == mois.debut && jours.fin == mois.fin))
        return pointe;
    return premier(evenementsConnus(contexte, mois, connus));
}

// An extra without a planning comes when he is asked, and so may a seasonal worker or a student.
// Once his time clock knows some of these days, he has worked no other ones, whatever his contract
// proposes for them.
bool neVientQuAuPointage(ContexteEvaluation& contexte, DayNumber pointe)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    return fiche.FP_GHR_CodePAM.isBlank() && pointe != 0 &&
           (estUnExtra(*contexte.donnees, fiche) ||
            aSesJoursAuPointage(contexte, pointe,
                                estPayeDeSesSeulesHeures(*contexte.donnees, fiche)));
}

// Those of the month of that day that a total of its hours counts: the open payslip has those of
// his stay, and closed ones all that they paid by the hour.
Periode joursDuTotal(ContexteEvaluation& contexte, DayNumber jour)
{
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    return {contient(joursDuBulletin(contexte), jour) ? std::max(mois.debut, embauche)
                                                      : premierJourALHeure(contexte, mois),
            mois.fin};
}

// What was learnt since of a month that had the mean of his contract, though he was clocked: his
// clock less that mean. Nothing of other months.
std::optional<double> ecartAvecLaMoyenne(ContexteEvaluation& contexte, Periode mois)
{
    const std::map<DayNumber, double> pointees = heuresPointees(contexte, mois);
    HistoriqueDePaie paie;
    lisLaPaieALHeure(contexte, paie, mois);
    if (pointees.empty() || paie.bulletins().empty() || !ontSonHoraire(contexte, paie, mois))
        return std::nullopt;
    double heures = -paie.cumul(Cumul::HeuresPeriode, mois);
    for (const double duJour : std::views::values(pointees))
        heures += duJour;
    return heures;
}

// What the payslip of that month paid of earlier days, whose clock came after their own, less what
// it took back for absences on them.
double heuresTardives(ContexteEvaluation& contexte, Periode mois)
{
    std::map<DayNumber, double> parMois; // by its first day
    std::vector<F_GHRSAL> absences;
    Periode passes{mois.debut, addDays(mois.debut, -1)};
    for (const F_GHRSAL& e : evenementsValides(contexte.donnees->file<F_GHRSAL>(),
                                               contexte.fiche->SA_No_Salarie, mois.debut)) {
        if (e.EV_DateValidite > mois.fin || e.EV_PeriodeDebut >= mois.debut || isCancelled(e))
            continue;
        if (estUnPointage(e))
            parMois[DonneDebutDeMois(e.EV_PeriodeDebut)] += e.EV_Valeur;
        if (!estUneAbsence(*contexte.donnees, e))
            continue;
        absences.push_back(e);
        passes.debut = std::min(passes.debut, e.EV_PeriodeDebut.get());
    }
    if (!absences.empty()) {
        const HeuresPrevues prevues(contexte, passes);
        for (const auto& [jour, absence] : absencesParJour(contexte, absences, passes))
            parMois[DonneDebutDeMois(jour)] -=
                absence.heures + absence.conge * prevues.employe(jour);
    }
    double heures = 0;
    for (const auto& [debut, siennes] : parMois)
        heures += ecartAvecLaMoyenne(contexte, {debut, DonneFinDeMois(debut)}).value_or(siennes);
    return heures;
}

// Those of the month of that day, if somebody typed them: closed payslips that paid others than
// those of the contract had a total too.
std::optional<double> totalTape(ContexteEvaluation& contexte, DayNumber jour)
{
    // An import or a certificate asks beside any calculation.
    const auto& paie = contexte.fiche->FP_Salaire_;
    const Periode ouverts = contexte.debutPeriode != 0
                                ? joursDuBulletin(contexte)
                                : Periode{paie.DebutPeriodePaie, paie.FinPeriodePaie};
    if (contient(ouverts, jour)) {
        const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
        return heures && heures->VB_.ElementCum.isTyped()
                   ? std::optional(heures->VB_.ElementCum.value())
                   : std::nullopt;
    }
    if (jour > paie.DateDeCloture)
        return std::nullopt;
    const Periode mois = joursDuTotal(contexte, jour);
    HistoriqueDePaie payees;
    lisLaPaieALHeure(contexte, payees, mois);
    if (payees.bulletins().empty() || ontSonHoraire(contexte, payees, mois))
        return std::nullopt;
    if (!estPayeDeSesSeulesHeures(*contexte.donnees, *contexte.fiche))
        return payees.cumul(Cumul::HeuresPeriode, mois);
    // His clock has those that have a premium too.
    constexpr double rounding = 0.05;
    const double siennes = heuresDeLaPaie(contexte, payees, mois) - heuresTardives(contexte, mois);
    return siennes < rounding ? 0 : siennes;
}

// The total is nearer to the days that are told than to these and all the planned ones. Whoever
// typed it knew what was told by then.
bool neLaissePasDAutresJours(ContexteEvaluation& contexte, Periode mois, double total)
{
    const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, mois);
    double dites = 0, autres = 0, feriees = 0;
    std::set<DayNumber> connus;
    for (const F_GHRSAL& e : evenements) {
        const bool isWork = countsAsWork(contexte, e);
        if (isCancelled(e) || estCommePrevu(e) || e.EV_DateValidite > mois.fin ||
            (!isWork && !estUneAbsence(*contexte.donnees, e)))
            continue;
        dites += isWork ? valeurEvenement(e) : 0;
        for (const DayNumber jour : joursDe({e.EV_PeriodeDebut, e.EV_PeriodeFin}))
            connus.insert(jour);
    }
    const HeuresPrevues prevues(contexte, mois);
    for (const DayNumber jour : joursDe(mois)) {
        if (connus.contains(jour))
            continue;
        autres += prevues.employe(jour);
        feriees += heuresDuFeriePaye(*contexte.fiche, prevues, jour);
    }
    constexpr double rounding = 0.01;
    return total - feriees < dites + autres / 2 + rounding;
}

DayNumber finDuSejour(const F_RENSSAL& fiche)
{
    return std::max(fiche.FP_Societe_.DateDepart.get(), fiche.FP_Contrat_.DateFint.get());
}

// A fixed term without a whole month. One that was broken off may have been agreed for longer.
bool estConvenuSansMoisEntier(DonneesDePaie& donnees, const F_RENSSAL& fiche)
{
    const auto& presence = fiche.FP_Societe_;
    const DayNumber embauche = presence.DateDEmbauche, fin = finDuSejour(fiche);
    const DayNumber premierMois =
        DonneDebutDeMois(embauche) == embauche ? embauche : addDays(DonneFinDeMois(embauche), 1);
    if (fin == 0 || fin >= DonneFinDeMois(premierMois))
        return false;
    const F_TAB* nature =
        donnees.entreeDeTable(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature.text());
    if (!nature || nature->TA_NatureDeContrat != DureeDeterminee || estApprentissage(*nature))
        return false;
    const F_TAB* motif = donnees.entreeDeTable(TypeTable::MotifDepart, presence.MotifDepart.text());
    return presence.DateDepart == 0 ||
           (motif && motif->TA_CodeDADSU.text().toInt() == MotifDeclare::FinDeContrat);
}

Periode semainesDe(Periode jours)
{
    return {DonneLundiDeLaSemaine(jours.debut), DonneDimancheDeLaSemaine(jours.fin)};
}

// The weeks of these days that a time clock knows.
std::set<DayNumber> semainesPointees(ContexteEvaluation& contexte, Periode jours,
                                     PostesConnus connus)
{
    std::set<DayNumber> semaines;
    for (const F_GHRSAL& e : evenementsConnus(contexte, semainesDe(jours), connus)) {
        if (estUnPointage(e))
            semaines.insert(DonneLundiDeLaSemaine(e.EV_PeriodeDebut));
    }
    return semaines;
}

// What was typed or clocked of his work, by day.
std::map<DayNumber, double> heuresDites(ContexteEvaluation& contexte,
                                        std::span<const F_GHRSAL> evenements)
{
    std::map<DayNumber, double> dites = joursCorriges(evenements);
    for (const F_GHRSAL& e : evenements) {
        if (countsAsWork(contexte, e) && !isCancelled(e) && !estCommePrevu(e) &&
            !estUneIntervention(e))
            dites[e.EV_PeriodeDebut] += valeurEvenement(e);
    }
    return dites;
}

// What his contract has for a week, and what his clock has.
struct SemaineDite {
    double prevu = 0;
    double reste = 0; // without absences
    double faites = 0;
    int travailles = 0;
    std::set<int> muets; // the weekdays of his contract of which nothing is told

    // It has the hours of his contract, on days of his own: one more such day would take him
    // further from them. But a clock that has some exceptions of a week of leave hasn't the others.
    bool estFaite() const
    {
        return faites >= prevu / 2 && 2 * travailles * (reste - faites) < faites;
    }
    bool estEntiere() const { return estFaite() && reste == prevu; }
};

// By their Mondays, those that his contract alone tells.
std::map<DayNumber, SemaineDite> semainesDites(ContexteEvaluation& contexte, Periode jours,
                                               PostesConnus connus)
{
    const Periode toutes = semainesDe(jours);
    const std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, toutes, connus);
    const std::map<DayNumber, double> dites = heuresDites(contexte, evenements);
    const HeuresPrevues prevues(contexte, toutes);
    auto absences = absencesParJour(contexte, evenements, toutes, connus);
    std::map<DayNumber, SemaineDite> semaines;
    for (const DayNumber lundi : semainesPointees(contexte, jours, connus)) {
        if (!prevues.selonLeContrat(lundi))
            continue;
        SemaineDite& semaine = semaines[lundi];
        for (const DayNumber jour : joursDe({lundi, DonneDimancheDeLaSemaine(lundi)})) {
            const double duJour = prevues.employe(jour);
            const AbsenceDuJour& absent = absences[jour];
            const double reste = std::max(0.0, duJour * (1 - absent.conge) - absent.heures);
            semaine.prevu += duJour;
            semaine.reste += reste;
            if (const auto siennes = dites.find(jour);
                siennes != dites.end() && siennes->second > 0) {
                semaine.faites += siennes->second;
                ++semaine.travailles;
            } else if (siennes == dites.end() && reste > 0) {
                semaine.muets.insert(JourDeLaSemaine(jour));
            }
        }
    }
    return semaines;
}

// The weekdays that most of his whole weeks leave free. Nothing after the month tells it, so that a
// payslip made in time knows as much as a later one.
std::set<int> joursLibres(ContexteEvaluation& contexte, DayNumber lundi, PostesConnus connus)
{
    constexpr int weeks = 4;
    const Periode autour{addDays(lundi, -weeks * DaysInAWeek),
                         std::min(addDays(lundi, weeks * DaysInAWeek), DonneFinDeMois(lundi))};
    std::map<int, int> libres;
    int entieres = 0;
    for (const SemaineDite& semaine : std::views::values(semainesDites(contexte, autour, connus))) {
        if (!semaine.estEntiere())
            continue;
        ++entieres;
        for (const int weekday : semaine.muets)
            ++libres[weekday];
    }
    std::set<int> siens;
    for (const auto& [weekday, fois] : libres) {
        if (2 * fois > entieres)
            siens.insert(weekday);
    }
    return siens;
}

// The weeks of these days of which his clock has all that he worked. One that leave or his hire
// leaves a part of has the free days of the others.
std::set<DayNumber> semainesFaites(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    std::set<DayNumber> faites;
    if (!contexte.fiche->FP_GHR_CodePAM.isBlank())
        return faites;
    for (const auto& [lundi, semaine] : semainesDites(contexte, jours, connus)) {
        if (semaine.estFaite() ||
            (semaine.travailles > 0 && !semaine.muets.empty() &&
             std::ranges::includes(joursLibres(contexte, lundi, connus), semaine.muets)))
            faites.insert(lundi);
    }
    return faites;
}

} // namespace

bool estEngagePourQuelquesJours(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    return fiche.FP_Salaire_.Type == TypeSalaire::Horaire && fiche.FP_GHR_CodePAM.isBlank() &&
           estConvenuSansMoisEntier(*contexte.donnees, fiche);
}

bool vientPourQuelquesJours(ContexteEvaluation& contexte, DayNumber jour)
{
    constexpr double quarter = 0.25, half = 0.5;
    const F_RENSSAL& fiche = *contexte.fiche;
    if (jour == 0 || fiche.FP_Salaire_.Type != TypeSalaire::Horaire ||
        !fiche.FP_GHR_CodePAM.isBlank())
        return false;
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    const bool isAgreed = estConvenuSansMoisEntier(*contexte.donnees, fiche);
    if (!isAgreed && !(fiche.FP_Societe_.DateDepart != 0 && sejourEntier(fiche, mois)))
        return false;
    const Periode jours{fiche.FP_Societe_.DateDEmbauche, std::min(mois.fin, finDuSejour(fiche))};
    const std::map<DayNumber, double> pointees = heuresPointees(contexte, jours);
    // A replacement may be called for one or two days of a week.
    if (pointees.empty() || !sontSesHeures(contexte, pointees, jours, isAgreed ? quarter : half))
        return false;
    const DayNumber premier = std::max(mois.debut, jours.debut);
    return HeuresPrevues(contexte, {premier, premier}).selonLeContrat(premier);
}

bool aEuLaMoyenne(ContexteEvaluation& contexte, Periode mois)
{
    if (!vientPourQuelquesJours(contexte, mois.fin))
        return false;
    HistoriqueDePaie paie;
    lisLaPaieALHeure(contexte, paie, mois);
    return ontSonHoraire(contexte, paie, mois);
}

JoursALHeure::Contrat JoursALHeure::contratDe(ContexteEvaluation& contexte,
                                              std::span<const F_GHRSAL> travail, Periode jours,
                                              PostesConnus connus)
{
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire)
        return {};
    const DayNumber pointe = premierPointage(contexte, travail, jours, connus);
    Contrat contrat{true, pointe != 0, neVientQuAuPointage(contexte, pointe)};
    if (pointe == 0 || contrat.sansTotal)
        return contrat;
    contrat.quelquesJours = vientPourQuelquesJours(contexte, pointe);
    contrat.semaines = contrat.quelquesJours ? semainesPointees(contexte, jours, connus)
                                             : semainesFaites(contexte, jours, connus);
    return contrat;
}

JoursALHeure::JoursALHeure(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                           Periode jours, PostesConnus connus)
    : contexte_(contexte), actuel_(contratDe(contexte, travail, jours, connus)),
      corriges_(joursCorriges(travail))
{
    const DayNumber cloture = contexte.fiche->FP_Salaire_.DateDeCloture;
    const bool autrement = jours.debut <= cloture && etaitPayeAutrement(contexte, jours.debut);
    const DayNumber dernier =
        autrement ? cloture : addDays(contexte.fiche->FP_Societe_.DateDEmbauche, -1);
    const Periode avant{jours.debut, std::min(jours.fin, dernier)};
    for (AncienneTranche& ancienne : anciennesTranches(contexte, avant)) {
        const SousAncienContrat then(contexte, ancienne);
        const Contrat contrat = contratDe(contexte, travail, jours, connus);
        anciens_.emplace_back(ancienne, contrat);
    }
}

bool JoursALHeure::seulementDits(DayNumber jour) const
{
    if (corriges_.contains(jour))
        return false;
    for (auto& [ancienne, contrat] : anciens_) {
        if (!contient(ancienne.jours, jour))
            continue;
        const SousAncienContrat then(contexte_, ancienne);
        return seulementDits(contrat, jour);
    }
    return seulementDits(actuel_, jour);
}

bool JoursALHeure::seulementDits(const Contrat& contrat, DayNumber jour) const
{
    if (!contrat.alHeure)
        return false;
    const bool isClocked = contrat.semaines.contains(DonneLundiDeLaSemaine(jour));
    // What a closed payslip paid of some days is no total that somebody typed.
    if (isClocked && contrat.quelquesJours && jour <= contexte_.fiche->FP_Salaire_.DateDeCloture)
        return true;
    const bool sansTotal = contrat.sansTotal || isClocked;
    const auto compute = [&] {
        return std::optional<double>(selonLeMois(contrat.connus, sansTotal, jour));
    };
    if (!contexte_.garderResultats())
        return *compute() != 0;
    const DayNumber ouvert = joursDuBulletin(contexte_).debut;
    const QString key = QString("told days %1 %2 %3 %4 %5")
                            .arg(contexte_.fiche->FP_Societe_.DateDEmbauche)
                            .arg(DonneDebutDeMois(jour))
                            .arg(ouvert)
                            .arg(jour < ouvert)
                            .arg(contrat.connus + 2 * sansTotal);
    return contexte_.donnees->cache.value(key, compute) != 0;
}

bool JoursALHeure::selonLeMois(bool connus, bool sansTotal, DayNumber jour) const
{
    const std::optional<double> total = totalTape(contexte_, jour);
    if (!total)
        return sansTotal;
    if (*total == 0 || !connus)
        return *total == 0;
    return neLaissePasDAutresJours(contexte_, joursDuTotal(contexte_, jour), *total);
}

} // namespace ravo
