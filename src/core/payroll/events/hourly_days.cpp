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
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/clocked_weeks.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/usual_days.h"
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
           (complementaires ? paie.cumul(complementaires->VB_Numero, mois) : 0);
}

double heuresDesRetenues(const HistoriqueDePaie& paie, Periode mois)
{
    constexpr int retenues[] = {400, 410, Rubrique::AbsenceConges};
    const auto montant = [&](int rubrique) {
        return paie.rubrique(rubrique, int(Element::MontantSalarial), mois);
    };
    double retenu = -montant(Rubrique::AjustementDesAbsences);
    for (const int rubrique : retenues)
        retenu += montant(rubrique);
    const double salaire = montant(Rubrique::SalaireDeBase);
    return salaire == 0 ? 0 : retenu * paie.cumul(Cumul::HeuresPeriode, mois) / salaire;
}

namespace {

bool estSansPlanning(const ContexteEvaluation& contexte)
{
    return contexte.fiche->FP_GHR_CodePAM.isBlank();
}

// By the day that they are clocked for.
std::map<DayNumber, double> heuresPointees(ContexteEvaluation& contexte, Periode jours,
                                           PostesConnus connus = PostesConnus::Aujourdhui)
{
    const std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, jours, connus);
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
bool pointaitSesAutresMois(ContexteEvaluation& contexte, DayNumber mois, double part,
                           PostesConnus connus)
{
    constexpr int asLongAsASummer = 3; // in months
    const F_RENSSAL& fiche = *contexte.fiche;
    for (int avant = 1; estIntermittent(fiche) && avant <= asLongAsASummer; ++avant) {
        const DayNumber debut = AjouteMois(mois, -avant);
        const Periode jours = joursDeSonSejour(fiche, {debut, DonneFinDeMois(debut)});
        if (jours.fin < jours.debut)
            return false;
        if (sontSesHeures(contexte, heuresPointees(contexte, jours, connus), jours, part))
            return true;
    }
    return false;
}

// Of the month of that day the clock knows most hours of his contract. Who stays the whole year may
// have the days that it proposes, unless his own are others: fewer hours then tell those of a
// part-timer too, as nobody knows of any more work.
bool aSesJoursAuPointage(ContexteEvaluation& contexte, DayNumber jour, bool occasionnel,
                         PostesConnus connus)
{
    constexpr double quarter = 0.25, half = 0.5, muchLonger = 1.5;
    const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
    const std::map<DayNumber, double> pointees = heuresPointees(contexte, mois, connus);
    const bool isPartTime =
        !occasionnel && estATempsPartiel(contexte, contratDuJour(contexte, jour).heures);
    if (!sontSesHeures(contexte, pointees, joursDeSonSejour(*contexte.fiche, mois),
                       isPartTime ? quarter : half) &&
        !pointaitSesAutresMois(contexte, mois.debut, half, connus))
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
bool neVientQuAuPointage(ContexteEvaluation& contexte, DayNumber pointe, PostesConnus connus)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    return fiche.FP_GHR_CodePAM.isBlank() && pointe != 0 &&
           (estUnExtra(*contexte.donnees, fiche) ||
            aSesJoursAuPointage(contexte, pointe,
                                estPayeDeSesSeulesHeures(*contexte.donnees, fiche), connus));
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

double heuresTardives(ContexteEvaluation& contexte, Periode mois);

// Whether the payslip of that month, in which these hours were worked, had them before his clock
// did: somebody typed its total.
bool avaitCompte(ContexteEvaluation& contexte, Periode mois, double tardives)
{
    if (tardives <= 0 || !estSansPlanning(contexte))
        return false;
    HistoriqueDePaie paie;
    lisLaPaieALHeure(contexte, paie, mois);
    double ecart = heuresDeLaPaie(contexte, paie, mois) - heuresTardives(contexte, mois) -
                   heuresDesRetenues(paie, mois);
    for (const double duJour : std::views::values(heuresPointees(contexte, mois)))
        ecart -= duJour;
    return std::abs(ecart) < tardives / 2;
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
    for (const auto& [debut, siennes] : parMois) {
        const Periode leur{debut, DonneFinDeMois(debut)};
        const auto ecart = ecartAvecLaMoyenne(contexte, leur);
        const bool isLast = addDays(leur.fin, 1) == mois.debut;
        heures += ecart ? *ecart : isLast && avaitCompte(contexte, leur, siennes) ? 0 : siennes;
    }
    return heures;
}

// What a payslip that was paid by his clock has for the days of the month. If somebody typed its
// total, that is higher by the late hours, which other months had settled or still will.
struct TotalDuMois {
    double heures = 0;
    double tardives = 0;
};

// The hours of the month of that day, if somebody typed them: closed payslips that paid others than
// those of the contract had a total too.
std::optional<TotalDuMois> totalTape(ContexteEvaluation& contexte, DayNumber jour)
{
    // An import or a certificate asks beside any calculation.
    const auto& paie = contexte.fiche->FP_Salaire_;
    const Periode ouverts = contexte.debutPeriode != 0
                                ? joursDuBulletin(contexte)
                                : Periode{paie.DebutPeriodePaie, paie.FinPeriodePaie};
    if (contient(ouverts, jour)) {
        const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
        return heures && heures->VB_.ElementCum.isTyped()
                   ? std::optional(TotalDuMois{heures->VB_.ElementCum.value()})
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
        return TotalDuMois{payees.cumul(Cumul::HeuresPeriode, mois)};
    // His clock has those that have a premium too. Lines of their own may have settled late ones.
    constexpr double rounding = 0.05;
    const double tardives = heuresTardives(contexte, mois) +
                            (estSansPlanning(contexte) ? heuresDesRetenues(payees, mois) : 0);
    const double siennes = heuresDeLaPaie(contexte, payees, mois) - tardives;
    return siennes < rounding ? TotalDuMois{}
                              : TotalDuMois{siennes, estSansPlanning(contexte) ? tardives : 0};
}

// The total is nearer to the days that are told than to these and all the planned ones.
bool neLaissePasDAutresJours(ContexteEvaluation& contexte, Periode mois, const TotalDuMois& total,
                             std::span<const F_GHRSAL> evenements)
{
    double dites = 0, autres = 0, feriees = 0;
    std::set<DayNumber> connus;
    for (const double corrigees : std::views::values(joursCorriges(evenements)))
        dites += corrigees;
    for (const F_GHRSAL& e : evenements) {
        const bool isWork = countsAsWork(contexte, e);
        if (isCancelled(e) || estCommePrevu(e) || (!isWork && !estUneAbsence(*contexte.donnees, e)))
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
    // Whoever typed it counted all the days of the month, and no late hours.
    const double siennes = total.heures - feriees, toutes = siennes + total.tardives;
    const bool isTyped = std::abs(toutes - dites - autres) < std::abs(siennes - dites);
    return (isTyped ? toutes : siennes) < dites + autres / 2 + rounding;
}

// Whoever typed it knew what was told by then. Without a planning, the days that were clocked since
// are those that he had counted beside it.
bool neLaissePasDAutresJours(ContexteEvaluation& contexte, Periode mois, const TotalDuMois& total,
                             PostesConnus connus)
{
    const std::vector<F_GHRSAL> tous = evenementsConnus(contexte, mois, connus);
    std::vector<F_GHRSAL> alors = evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                        contexte.salarie->SA_No_Salarie, mois);
    std::erase_if(alors, [=](const F_GHRSAL& e) { return e.EV_DateValidite > mois.fin; });
    return neLaissePasDAutresJours(contexte, mois, total, alors) ||
           (estSansPlanning(contexte) && tous.size() > alors.size() &&
            neLaissePasDAutresJours(contexte, mois, total, tous));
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
    Contrat contrat{true, pointe != 0, neVientQuAuPointage(contexte, pointe, connus)};
    if (pointe == 0 || contrat.sansTotal)
        return contrat;
    contrat.quelquesJours = vientPourQuelquesJours(contexte, pointe);
    contrat.semaines = contrat.quelquesJours ? semainesPointees(contexte, jours, connus)
                                             : semainesFaites(contexte, jours, connus);
    return contrat;
}

JoursALHeure::JoursALHeure(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                           Periode jours, PostesConnus connus)
    : contexte_(contexte), connus_(connus), actuel_(contratDe(contexte, travail, jours, connus)),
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

// What is known of the month of that day, for as long as the payslip is calculated.
template <typename Compute>
double JoursALHeure::duMois(const char* quoi, DayNumber jour, const Compute& compute) const
{
    if (!gardeSesJours(contexte_))
        return compute();
    const F_RENSSAL& fiche = *contexte_.fiche;
    const DayNumber ouvert = joursDuBulletin(contexte_).debut;
    const QString key = QString("%1 %2 %3 %4 %5 %6 %7 %8")
                            .arg(quoi)
                            .arg(fiche.FP_Societe_.DateDEmbauche)
                            .arg(fiche.FP_Salaire_.DateDeCloture)
                            .arg(DonneDebutDeMois(jour))
                            .arg(ouvert)
                            .arg(jour < ouvert)
                            .arg(int(connus_))
                            .arg(contexte_.commeConnuAlors);
    return contexte_.donnees->cache.value(key, [&] { return std::optional<double>(compute()); });
}

bool JoursALHeure::seulementDits(const Contrat& contrat, DayNumber jour) const
{
    if (!contrat.alHeure)
        return false;
    const bool isClocked = contrat.semaines.contains(DonneLundiDeLaSemaine(jour));
    // What a closed payslip paid of some days is no total that somebody typed.
    if (isClocked && contrat.quelquesJours && jour <= contexte_.fiche->FP_Salaire_.DateDeCloture)
        return true;
    const auto fin = [&] { return finDuPointage(contexte_, jour, connus_); };
    const bool sansTotal =
        isClocked || (contrat.sansTotal && jour <= duMois("end of the clock", jour, fin));
    constexpr const char* told[] = {"told days", "told days, some known", "told days, no total",
                                    "told days, some known, no total"};
    return duMois(told[contrat.connus + 2 * sansTotal], jour,
                  [&] { return selonLeMois(contrat.connus, sansTotal, jour); }) != 0;
}

bool JoursALHeure::selonLeMois(bool connus, bool sansTotal, DayNumber jour) const
{
    const std::optional<TotalDuMois> total = totalTape(contexte_, jour);
    if (!total)
        return sansTotal;
    if (total->heures == 0 || !connus)
        return total->heures == 0;
    return neLaissePasDAutresJours(contexte_, joursDuTotal(contexte_, jour), *total, connus_);
}

} // namespace ravo
