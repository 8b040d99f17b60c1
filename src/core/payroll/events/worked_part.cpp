#include "core/payroll/events/worked_part.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/uneven_year.h"
#include "core/payroll/events/usual_days.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <cmath>
#include <map>
#include <ranges>
#include <set>

namespace ravo {
namespace {

// He may come on some days more than the average, and an absence may have no event.
constexpr double negligible = 0.05;

using ValeurDuCumul = std::function<double(int)>;

// A month may have two payslips, of which the first pays all the hours.
struct MoisPaye {
    Periode jours;
    double heures = 0;
    double enPlus = 0; // of them, beyond those of the period
    double contrat = 0;
    double absences = 0; // in hours
    bool absent = false;
    bool conge = false;
    bool repris = false; // another program paid it, and told nothing of absences
    bool pointe = false; // its hours are those of his clock

    void add(Periode payes, const ValeurDuCumul& cumul)
    {
        jours = jours.debut == 0
                    ? payes
                    : Periode{std::min(jours.debut, payes.debut), std::max(jours.fin, payes.fin)};
        const double travaillees = cumul(Cumul::HeuresTravaillees);
        heures += travaillees;
        enPlus += travaillees - cumul(Cumul::HeuresPeriode);
        contrat = cumul(Cumul::HoraireContrat);
        absences += cumul(Cumul::AbsencesSaisies);
        conge |= cumul(Cumul::CongesPris) != 0;
        absent |= conge || absences != 0;
    }
};

// The first day of the last twelve months that he was there.
DayNumber debutDeLAnnee(const ContexteEvaluation& contexte)
{
    constexpr int months = 12;
    const auto& presence = contexte.fiche->FP_Societe_;
    const DayNumber jour = presence.DateDepart != 0
                               ? std::min(presence.DateDepart.get(), contexte.debutPeriode)
                               : contexte.debutPeriode;
    return std::max(presence.DateDEmbauche.get(), AjouteMois(DonneDebutDeMois(jour), -months));
}

// What a payslip of this program would have of a month that another one paid: its hours of work may
// be all that was brought. Without any, nothing is known of it.
std::optional<ValeurDuCumul> heuresReprises(ContexteEvaluation& contexte, Periode jours,
                                            const ValeurDuCumul& cumul)
{
    const double periode = cumul(Cumul::HeuresPeriode), faites = cumul(Cumul::HeuresTravaillees);
    const double travaillees = faites != 0 ? faites : periode;
    if (travaillees <= 0)
        return std::nullopt;
    const double normales = periode > 0 ? std::min(periode, travaillees) : travaillees;
    const double sien = cumul(Cumul::HoraireContrat);
    const double contrat = sien != 0 ? sien : contratDuJour(contexte, jours.fin).heures;
    return [=](int numero) {
        return numero == Cumul::HeuresTravaillees ? travaillees
               : numero == Cumul::HeuresPeriode   ? normales
               : numero == Cumul::HoraireContrat  ? contrat
                                                  : cumul(numero);
    };
}

enum class Ouvert { Compris, Omis };

// Those since that day, by their first day. What follows his departure has hours of his last month.
std::map<DayNumber, MoisPaye> moisPayesDepuis(ContexteEvaluation& contexte, DayNumber debut,
                                              Ouvert ouvert)
{
    const int salarie = contexte.fiche->SA_No_Salarie;
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    std::map<DayNumber, MoisPaye> mois;
    const auto add = [&](Periode payes, const ValeurDuCumul& cumul, bool repris = false) {
        if (depart != 0 && payes.debut > depart) {
            // What it takes back of days after his departure was no work of his.
            const auto dernier = mois.find(DonneDebutDeMois(depart));
            if (dernier == mois.end() || dernier->second.jours.fin > depart)
                return;
            payes = {depart, depart};
        }
        payes.debut = std::max(payes.debut, debut);
        if (payes.debut > payes.fin)
            return;
        MoisPaye& sien = mois[DonneDebutDeMois(payes.debut)];
        sien.add(payes, cumul);
        sien.repris |= repris;
    };

    const auto history = contexte.donnees->file<F_HCUM>();
    const JoursPayes payes(contexte.donnees->file<F_HAFF>(), salarie, debut);
    for (const F_HAFF& bulletin : payes.bulletins()) {
        if (estDUnAncienSejour(bulletin, embauche))
            continue;
        const auto cumul = [&](int numero) {
            PrepareCleHistoConstante(*history, salarie, numero, bulletin.HA_Date,
                                     bulletin.HA_TypeDuBulletin);
            return found(SCHERCHER(history, 1)) ? history->HU_ValeurCumul.get() : 0;
        };
        const Periode jours{bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement};
        if (!isRepris(bulletin))
            add(jours, cumul);
        else if (const auto reprises = heuresReprises(contexte, jours, cumul))
            add(jours, *reprises, true);
    }
    if (ouvert == Ouvert::Compris)
        add(joursDuBulletin(contexte), [&](int numero) {
            const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
            return cumul ? cumul->VB_.ValeurCum_.Intermediaire.get() : 0;
        });
    return mois;
}

// Whether the weeks from that one on have other hours than the usual one, as when they take turns.
bool sontAutresQueLHabituelle(ContexteEvaluation& contexte, DayNumber premiere)
{
    constexpr int weeks = 12; // any rotation comes round in these
    const DayNumber debut = DonneLundiDeLaSemaine(premiere);
    const Periode habituelle{addDays(debut, -DaysInAWeek), addDays(debut, -1)};
    const Periode donnees{debut, addDays(debut, weeks * DaysInAWeek - 1)};
    const HeuresPrevues prevues(contexte, {habituelle.debut, donnees.fin});
    const double heures = weeks * prevues.somme(habituelle, HeuresPrevues::CommeLesAutresJours);
    return std::abs(prevues.somme(donnees, HeuresPrevues::CommeLesAutresJours) - heures) >
           negligible * heures;
}

// The planning of a school, or of weeks that take turns, may start with the company's first year
// here: nobody knows which weeks the months before had, and they tell nothing of how much he works.
void oublieLesMoisSansPlanning(ContexteEvaluation& contexte, std::map<DayNumber, MoisPaye>& mois)
{
    constexpr int aYear = -12;
    const auto isRepris = [](const auto& each) { return each.second.repris; };
    if (std::ranges::none_of(mois, isRepris))
        return;
    const DayNumber premiere = premiereSemaineDonnee(
        contexte, {AjouteMois(mois.begin()->first, aYear), contexte.finPeriode});
    if (!aUneAnneeDecoupee(contexte, contexte.debutPeriode) &&
        (premiere == DateSansFin || !sontAutresQueLHabituelle(contexte, premiere)))
        return;
    std::erase_if(mois, [&](const auto& each) {
        return isRepris(each) && addDays(DonneFinDeMois(each.first), 1 - DaysInAWeek) < premiere;
    });
}

// Of a month that a time clock knows, only the weeks with an absence tell nothing of how much he
// works: a season may have no month without one.
void ajouteParSemaine(std::map<DayNumber, MoisPaye>& mois, const MoisPaye& paye,
                      const HeuresParJour& heures, const std::function<bool(Periode)>& isAway)
{
    MoisPaye* dernier = nullptr;
    for (const DayNumber jour : joursDe(paye.jours)) {
        const bool absent = isAway({std::max(DonneLundiDeLaSemaine(jour), paye.jours.debut),
                                    std::min(DonneDimancheDeLaSemaine(jour), paye.jours.fin)});
        if (!dernier || dernier->absent != absent) {
            dernier = &(mois[jour] = paye);
            dernier->jours.debut = jour;
            dernier->absent = absent;
            dernier->heures = 0;
        }
        dernier->jours.fin = jour;
        const auto sien = heures.find(jour);
        dernier->heures += sien == heures.end() ? 0 : sien->second;
    }
}

// Once something was learnt late, payslips no longer tell in which month he was away, nor what he
// worked in that of his departure. His clock does, for all months in one way.
void suisLePointage(ContexteEvaluation& contexte, std::map<DayNumber, MoisPaye>& mois,
                    Ouvert ouvert, PostesConnus connus)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const auto siens = [=](Periode jours) {
        return Periode{jours.debut, depart == 0 ? jours.fin : std::min(jours.fin, depart)};
    };
    const bool isInDoubt = std::ranges::any_of(mois, [&](const auto& each) {
        const MoisPaye& paye = each.second;
        return paye.absent || paye.repris || siens(paye.jours).fin < paye.jours.fin;
    });
    if (!isInDoubt)
        return;
    const int salarie = contexte.fiche->SA_No_Salarie;
    std::vector<F_GHRSAL> absences = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), salarie, {mois.begin()->first, contexte.finPeriode});
    std::erase_if(absences, [&](const F_GHRSAL& e) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        return (ouvert == Ouvert::Omis && !isPaidEvent(contexte, e)) ||
               !(estUneAbsence(*contexte.donnees, e) ||
                 (nature && estUnConge(*contexte.donnees, *nature)));
    });
    const auto isAway = [&](Periode jours) {
        return std::ranges::any_of(absences, [&](const F_GHRSAL& e) {
            return e.EV_PeriodeDebut <= jours.fin && e.EV_PeriodeFin >= jours.debut;
        });
    };
    std::map<DayNumber, MoisPaye> parSemaine;
    for (auto& [premier, paye] : mois) {
        const Periode jours = siens(paye.jours);
        // Whoever typed its hours left out those of an absence that is learnt since.
        const bool isLearntSince = std::ranges::any_of(absences, [&](const F_GHRSAL& e) {
            return e.EV_DateValidite > paye.jours.fin && e.EV_PeriodeDebut <= jours.fin &&
                   e.EV_PeriodeFin >= jours.debut;
        });
        paye.absent |= isLearntSince || (paye.repris && isAway(jours));
        if (!sontPointes(contexte, jours, connus)) {
            parSemaine[premier] = paye;
            continue;
        }
        paye.jours = jours;
        paye.pointe = true;
        ajouteParSemaine(parSemaine, paye, toutesSesHeures(contexte, jours, connus), isAway);
    }
    mois = std::move(parSemaine);
}

// What he was to work on these days. A public holiday that nobody pays him leaves them, as an
// absence does (article L3133-3), when his hours are those of his clock: a typed total may hold it.
// `payees`: since that day, as hours that were clocked late have the payslip of another month.
double heuresDues(ContexteEvaluation& contexte, const HeuresPrevues& prevues, Periode jours,
                  double payees, DayNumber depuis, PostesConnus connus)
{
    const double prevu = prevues.somme(jours, HeuresPrevues::CommeLesAutresJours);
    double impayees = 0;
    for (const DayNumber jour : joursDe(jours)) {
        if (prevues.estFerieChome(jour) && !luiPaieSesFeries(*contexte.fiche, jour))
            impayees += prevues(jour, HeuresPrevues::CommeLesAutresJours);
    }
    if (impayees <= 0 || !sontPointes(contexte, jours, connus))
        return prevu;
    const double dansLeTotal =
        payees - somme(toutesSesHeures(contexte, {depuis, jours.fin}, connus));
    return prevu - impayees + std::clamp(dansLeTotal, 0.0, impayees);
}

// What the weeks in which he wasn't clocked at all would have: an intermittent contract has such
// weeks, and his leave is in the others (article L3123-33).
double heuresDesSemainesLibres(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                               Periode jours, const HeuresParJour& pointees)
{
    double heures = 0;
    for (const DayNumber jour : joursDe(jours)) {
        const auto pointe = pointees.lower_bound(DonneLundiDeLaSemaine(jour));
        const bool isFree =
            pointe == pointees.end() || pointe->first > DonneDimancheDeLaSemaine(jour);
        const bool isDue = !prevues.estFerieChome(jour) || luiPaieSesFeries(*contexte.fiche, jour);
        heures += isFree && isDue ? prevues(jour, HeuresPrevues::CommeLesAutresJours) : 0;
    }
    return heures;
}

// Whether this leave, which is paid, is in weeks in which he has no work, as a school's holidays:
// none is planned for it, or his clock knows of none in the week before nor in that after it. A
// month without a clock tells that only when it had no hours (`sansHeures`).
bool estSansTravail(ContexteEvaluation& contexte, Periode conge,
                    const std::function<bool(DayNumber)>& sansHeures, PostesConnus connus)
{
    constexpr int longest = 92; // that he may have been away before it
    const HeuresPrevues prevues(contexte, conge);
    if (!prevues.selonLeContrat(conge.debut))
        return prevues.somme(conge, HeuresPrevues::CommeLesAutresJours) == 0;
    const Periode autour{
        std::max(contexte.fiche->FP_Societe_.DateDEmbauche.get(), addDays(conge.debut, -longest)),
        std::min(addDays(conge.fin, DaysInAWeek), DonneFinDeMois(conge.fin))};
    const std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, autour, connus);
    const auto away = joursDAbsence(contexte, evenements, autour, connus);
    std::set<DayNumber> travailles;
    for (const F_GHRSAL& e : evenements) {
        if (countsAsWork(contexte, e) && !estCommePrevu(e) && valeurEvenement(e) > 0)
            travailles.insert(e.EV_PeriodeDebut);
    }
    if (travailles.upper_bound(conge.fin) != travailles.end())
        return false;
    int libres = 0;
    for (DayNumber jour = addDays(conge.debut, -1); jour >= autour.debut && libres < DaysInAWeek;
         jour = addDays(jour, -1)) {
        if (away.contains(jour))
            continue;
        const Periode mois{DonneDebutDeMois(jour), DonneFinDeMois(jour)};
        if (travailles.contains(jour) || !(sansHeures(jour) || sontPointes(contexte, mois, connus)))
            return false;
        ++libres;
    }
    return libres == DaysInAWeek;
}

// The same of all the leave that the payslip pays.
bool sontSansTravail(ContexteEvaluation& contexte, const std::map<DayNumber, MoisPaye>& mois,
                     PostesConnus connus)
{
    if (!estIntermittent(*contexte.fiche))
        return false;
    const auto sansHeures = [&](DayNumber jour) {
        const auto sien = mois.find(DonneDebutDeMois(jour));
        return sien != mois.end() && sien->second.heures == 0;
    };
    std::vector<F_GHRSAL> conges = congesAPayer(contexte);
    std::erase_if(conges, [](const F_GHRSAL& conge) { return valeurEvenement(conge) <= 0; });
    return !conges.empty() && std::ranges::all_of(conges, [&](const F_GHRSAL& conge) {
        return estSansTravail(contexte, joursComptes(conge), sansHeures, connus);
    });
}

// Those of some days on which he didn't come, by his clock: a day of leave is worth what he would
// have earned on it, whether an absence was told or not (article L3141-24). Who lacks more of them
// comes less often than that. `payees`: with hours beyond his clock, these days were paid too.
double heuresManquees(ContexteEvaluation& contexte, const HeuresPrevues& prevues, Periode jours,
                      double payees, PostesConnus connus)
{
    constexpr int exceptions = 5; // one day in so many
    HeuresParJour pointees;
    for (const F_GHRSAL& e : evenementsConnus(contexte, jours, connus)) {
        if (countsAsWork(contexte, e) && !estCommePrevu(e))
            pointees[e.EV_PeriodeDebut] += valeurEvenement(e);
    }
    if (pointees.empty())
        return 0;
    if (estIntermittent(*contexte.fiche))
        return heuresDesSemainesLibres(contexte, prevues, jours, pointees);
    double heures = 0;
    int manques = 0, tous = 0;
    for (const DayNumber jour : joursDe(jours)) {
        const double duJour = prevues(jour);
        tous += duJour > 0;
        if (duJour <= 0 || pointees[jour] > 0)
            continue;
        ++manques;
        heures += duJour;
    }
    const double horsPointage = std::max(0.0, payees - somme(pointees));
    return exceptions * manques <= tous ? std::max(0.0, heures - horsPointage) : 0;
}

// Who did the hours of his contract in most of the months that another program paid was away in
// those that have fewer. The sum of a year has its leave.
void trouveLesAbsencesReprises(std::map<DayNumber, MoisPaye>& mois,
                               const std::function<double(const MoisPaye&)>& dues)
{
    constexpr double ofAYearsLeave = 0.15;
    constexpr int longestMonth = 31;
    std::vector<MoisPaye*> incomplets;
    int entiers = 0, repris = 0;
    for (MoisPaye& paye : std::views::values(mois)) {
        if (!paye.repris || paye.absent)
            continue;
        ++repris;
        const double manque = 1 - paye.heures / std::max(1.0, dues(paye));
        const bool isSum = daysBetween(paye.jours.debut, paye.jours.fin) >= longestMonth;
        entiers += manque <= negligible + (isSum ? ofAYearsLeave : 0);
        if (manque > negligible)
            incomplets.push_back(&paye);
    }
    if (2 * entiers < repris)
        return;
    for (MoisPaye* paye : incomplets)
        paye->absent = true;
}

using HeuresDeJours = std::function<double(Periode)>;

// Every month has as many hours of it.
bool aCellesDuContrat(const MoisPaye& paye, const HeuresDeJours& heuresDe)
{
    constexpr double rounding = 0.01;
    const DayNumber premier = DonneDebutDeMois(paye.jours.debut);
    const double duMois = heuresDe({premier, DonneFinDeMois(premier)});
    return !paye.pointe && std::abs((paye.heures - paye.enPlus) * duMois -
                                    paye.contrat * heuresDe(paye.jours)) < rounding * duMois;
}

// Whoever types the hours of a month leaves those of its absences out.
double partDesMoisIncomplets(const std::map<DayNumber, MoisPaye>& mois,
                             const HeuresDeJours& heuresDe)
{
    double travaillees = 0, attendues = 0;
    for (const MoisPaye& paye : std::views::values(mois)) {
        if (paye.pointe || paye.repris || paye.conge || paye.heures <= 0 || paye.absences <= 0 ||
            aCellesDuContrat(paye, heuresDe))
            continue;
        travaillees += paye.heures;
        attendues += heuresDe(paye.jours) - paye.absences;
    }
    return attendues > 0 ? travaillees / attendues : 1;
}

double partTravaillee(ContexteEvaluation& contexte, Ouvert ouvert = Ouvert::Compris)
{
    const PostesConnus connus =
        ouvert == Ouvert::Omis ? PostesConnus::QuandPayes : PostesConnus::Aujourdhui;
    const DayNumber debut = debutDeLAnnee(contexte);
    const HeuresPrevues prevues(contexte,
                                {DonneDebutDeMois(debut), DonneFinDeMois(contexte.finPeriode)});
    const auto heuresDe = [&](Periode jours) {
        return prevues.somme(jours, HeuresPrevues::CommeLesAutresJours);
    };
    // When nobody typed them, they are those of his contract, of which every month has as many. But
    // whoever has others in most months may have worked as many in one.
    double travaillees = 0, attendues = 0, nonTapees = 0;
    int tapes = 0, proposes = 0; // months
    std::map<DayNumber, MoisPaye> mois = moisPayesDepuis(contexte, debut, ouvert);
    oublieLesMoisSansPlanning(contexte, mois);
    const bool isFree = sontSansTravail(contexte, mois, connus);
    suisLePointage(contexte, mois, ouvert, connus);
    trouveLesAbsencesReprises(mois, [&](const MoisPaye& paye) { return heuresDe(paye.jours); });
    double payees = 0;
    for (const MoisPaye& paye : std::views::values(mois)) {
        payees += paye.heures;
        if (paye.absent)
            continue;
        constexpr double rounding = 0.01;
        const double normales = paye.heures - paye.enPlus;
        const bool duContrat = aCellesDuContrat(paye, heuresDe);
        const auto heuresDuesSur = [&](Periode jours) {
            return heuresDues(contexte, prevues, jours, payees, mois.begin()->second.jours.debut,
                              connus);
        };
        const double heures = heuresDuesSur(paye.jours);
        const double ecart = heures - normales;
        // Its payslip may have known of no absence: a clock has no hours of such days.
        if (!duContrat && paye.heures < heures &&
            manqueAuPointage(contexte, prevues, paye.jours, connus))
            continue;
        travaillees += paye.heures;
        // He may have left within a month that was paid whole, or for the hours that he had worked.
        const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
        const double jusquAuDepart = depart == 0 || depart >= paye.jours.fin
                                         ? heures
                                         : heuresDuesSur({paye.jours.debut, depart});
        const bool isWhole =
            duContrat || std::abs(paye.heures - heures) <= std::abs(paye.heures - jusquAuDepart);
        attendues += isWhole ? heures : jusquAuDepart;
        if (!duContrat && !isFree)
            attendues -= heuresManquees(contexte, prevues, paye.jours, paye.heures, connus);
        if (!duContrat) {
            ++tapes;
        } else if (std::abs(ecart) > rounding) {
            ++proposes;
            nonTapees += ecart;
        }
    }
    if (proposes >= tapes)
        travaillees += nonTapees;
    const double part =
        attendues > 0 ? travaillees / attendues : partDesMoisIncomplets(mois, heuresDe);
    return std::abs(part - 1) < negligible ? 1 : std::max(part, 0.0);
}

} // namespace

double partDeSonHoraire(ContexteEvaluation& contexte)
{
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire || contexte.debutPeriode == 0)
        return 1;
    const auto compute = [&] { return std::optional(partTravaillee(contexte)); };
    if (!gardeSesJours(contexte))
        return *compute();
    QString key = "part of his hours";
    if (contexte.moisDesConges) // that leave may be of months without work
        key += QString(" %1 %2").arg(contexte.moisDesConges->premier).arg(contexte.commeConnuAlors);
    return contexte.donnees->cache.value(key, compute);
}

double partApprise(ContexteEvaluation& contexte)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire || depart == 0 ||
        depart >= contexte.debutPeriode)
        return 0;
    const auto compute = [&] {
        const double part = partDeSonHoraire(contexte);
        F_RENSSAL alors = *contexte.fiche; // they knew another departure, or none
        if (const std::optional<Periode> connu = sejourConnu(alors))
            alors.FP_Societe_.DateDepart = connu->fin == DateSansFin ? DayNumber(0) : connu->fin;
        const QScopedValueRollback known(contexte.fiche, &alors);
        return std::optional(part - partTravaillee(contexte, Ouvert::Omis));
    };
    return contexte.garderResultats() ? contexte.donnees->cache.value("learnt part", compute)
                                      : *compute();
}

} // namespace ravo
