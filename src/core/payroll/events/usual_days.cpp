#include "core/payroll/events/usual_days.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stopped_holidays.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <ranges>
#include <set>

namespace ravo {
namespace {

constexpr double negligible = 0.005;
// In hours: what a clock has more on one of several days of nearly the same length.
constexpr double chance = 1;

bool prendDesJours(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    return !isCancelled(e) &&
           (estUneAbsence(*contexte.donnees, e) || estPayeeCommeTravail(*contexte.donnees, e));
}

// What is known of the days around one of his, weekday by weekday: the hours that were told, and
// the days on which something else kept him from work. A month of which nothing is told says
// nothing of his weeks.
class Habitudes {
public:
    // Of the days that are like another one: those that he worked, and how many he had off.
    struct MemesJours {
        std::vector<DayNumber> travailles;
        std::size_t libres = 0;

        bool vientDHabitude() const { return travailles.size() > libres; }
    };

    Habitudes(ContexteEvaluation& contexte, Periode autour, PostesConnus connus)
        : autour_(autour),
          jours_(CALCCST_ConstruitTableJours(contexte.donnees->file<F_GHRCAL>(), autour,
                                             contexte.fiche->SA_No_Salarie)),
          presences_(presencesDe(*contexte.fiche, autour))
    {
        const Periode mois{DonneDebutDeMois(autour.debut), autour.fin};
        for (const F_GHRSAL& e : evenementsConnus(contexte, mois, connus)) {
            if (prendDesJours(contexte, e)) {
                for (const DayNumber jour : joursDe({std::max(mois.debut, e.EV_PeriodeDebut.get()),
                                                     std::min(mois.fin, e.EV_PeriodeFin.get())}))
                    absences_.insert(jour);
            } else if (countsAsWork(contexte, e) && !isCancelled(e) && !estCommePrevu(e) &&
                       !estUneIntervention(e)) {
                travail_[e.EV_PeriodeDebut].push_back(e);
                heures_[e.EV_PeriodeDebut] += valeurEvenement(e);
                mois_.insert(DonneDebutDeMois(e.EV_PeriodeDebut));
                pointees_ = pointees_ || estUnPointage(e);
            }
        }
    }

    // A week without any work may tell that he doesn't come each week, and nothing of his days off.
    enum Semaines { Toutes, Travaillees };
    MemesJours commeLe(DayNumber jour, Semaines semaines = Toutes) const
    {
        MemesJours memes;
        const int premier = daysBetween(autour_.debut, jour) % DaysInAWeek;
        for (DayNumber autre = addDays(autour_.debut, premier); autre <= autour_.fin;
             autre = addDays(autre, DaysInAWeek)) {
            if (!ditSesHabitudes(autre) ||
                (semaines == Travaillees && !travailleLaSemaineDu(autre)))
                continue;
            if (heures(autre) > negligible)
                memes.travailles.push_back(autre);
            else
                ++memes.libres;
        }
        return memes;
    }

    bool travailleLaSemaineDu(DayNumber jour) const
    {
        const auto premier = heures_.lower_bound(DonneLundiDeLaSemaine(jour));
        return premier != heures_.end() && premier->first <= DonneDimancheDeLaSemaine(jour);
    }

    bool estAbsentLaSemaineDu(DayNumber jour) const
    {
        const auto premiere = absences_.lower_bound(DonneLundiDeLaSemaine(jour));
        return premiere != absences_.end() && *premiere <= DonneDimancheDeLaSemaine(jour);
    }

    // He came on none of its days, though he usually does on one that nothing else took from him: a
    // public holiday of that week costs him nothing.
    bool estLibre(Periode semaine) const
    {
        return !travailleLaSemaineDu(semaine.debut) &&
               std::ranges::any_of(joursDe(semaine), [this](DayNumber jour) {
                   return contient(autour_, jour) && ditSesHabitudes(jour) &&
                          commeLe(jour, Travaillees).vientDHabitude();
               });
    }

    // The one whose hours are in the middle.
    DayNumber habituel(MemesJours memes) const
    {
        const auto milieu =
            memes.travailles.begin() + std::ptrdiff_t(memes.travailles.size() - 1) / 2;
        std::ranges::nth_element(memes.travailles, milieu, {},
                                 [this](DayNumber jour) { return heures(jour); });
        return *milieu;
    }

    double heures(DayNumber jour) const
    {
        const auto siennes = heures_.find(jour);
        return siennes == heures_.end() ? 0 : siennes->second;
    }
    // Two of the few that are like one another may have been longer by chance: one of them then has
    // the hours of most of his days.
    double heuresHabituelles(const MemesJours& memes) const
    {
        const double siennes = heures(habituel(memes));
        std::vector<double> toutes;
        for (const double duJour : std::views::values(heures_)) {
            if (duJour > negligible)
                toutes.push_back(duJour);
        }
        const auto milieu = toutes.begin() + std::ptrdiff_t(toutes.size() - 1) / 2;
        std::ranges::nth_element(toutes, milieu);
        return std::abs(siennes - *milieu) <= chance &&
                       std::ranges::any_of(memes.travailles,
                                           [&](DayNumber jour) {
                                               return std::abs(heures(jour) - *milieu) < negligible;
                                           })
                   ? *milieu
                   : siennes;
    }
    THorairesJour horaires(DayNumber jour) const;
    // In the week of that day, he came at about the time of one of the others.
    bool ontSesHoraires(const MemesJours& memes, DayNumber jour) const;
    bool pointees() const { return pointees_; }
    bool absent() const { return !absences_.empty(); }

private:
    // A public holiday says nothing of its weekday.
    bool ditSesHabitudes(DayNumber jour) const
    {
        const JourCalendrier calendrier = jours_[jour];
        const bool isHoliday =
            calendrier.aSaDate && (calendrier.ferie || calendrier.etat == JourFerie);
        return !isHoliday && !absences_.contains(jour) && mois_.contains(DonneDebutDeMois(jour)) &&
               std::ranges::any_of(presences_, [=](const TPresenceSociete& presence) {
                   return estPresent(presence, jour);
               });
    }

    Periode autour_;
    TableJours jours_;
    std::vector<TPresenceSociete> presences_;
    std::map<DayNumber, double> heures_;
    std::map<DayNumber, std::vector<F_GHRSAL>> travail_;
    std::set<DayNumber> mois_, absences_;
    bool pointees_ = false;
};

// From when to when he worked, with the longest of his breaks.
THorairesJour Habitudes::horaires(DayNumber jour) const
{
    std::vector<std::pair<int, int>> parties;
    for (const F_GHRSAL& e : travail_.at(jour)) {
        if (e.EV_HeureDebut != e.EV_HeureFin)
            parties.emplace_back(debutEnMinutes(e), finEnMinutes(e));
    }
    THorairesJour horaires{};
    if (parties.empty())
        return horaires;
    std::ranges::sort(parties);
    horaires.Debut = horaires.DebutTrav = std::int16_t(parties.front().first % MinutesInADay);
    horaires.Fin = horaires.FinTrav = std::int16_t(parties.back().second % MinutesInADay);
    int pause = 0;
    for (std::size_t rang = 1; rang < parties.size(); ++rang) {
        const int debut = parties[rang - 1].second, fin = parties[rang].first;
        if (fin - debut <= pause)
            continue;
        pause = fin - debut;
        horaires.DebutDej = std::int16_t(debut % MinutesInADay);
        horaires.FinDej = std::int16_t(fin % MinutesInADay);
    }
    return horaires;
}

bool Habitudes::ontSesHoraires(const MemesJours& memes, DayNumber jour) const
{
    constexpr int halfAShift = 4 * 60;
    const auto first = travail_.lower_bound(DonneLundiDeLaSemaine(jour));
    const auto last = travail_.upper_bound(DonneDimancheDeLaSemaine(jour));
    return std::any_of(first, last, [&](const auto& deLaSemaine) {
        const int debut = horaires(deLaSemaine.first).Debut;
        return std::ranges::any_of(memes.travailles, [&](DayNumber autre) {
            const int ecart = std::abs(horaires(autre).Debut - debut);
            return std::min(ecart, MinutesInADay - ecart) <= halfAShift;
        });
    });
}

// From that many weeks before the first of these days to some after the last one. Nothing after
// their month tells anything: a payslip that is made in time knows as much as a later one.
Periode semainesAutour(Periode jours, int avant, DayNumber mois)
{
    constexpr int apres = 4;
    return {addDays(jours.debut, -avant * DaysInAWeek),
            std::min(addDays(jours.fin, apres * DaysInAWeek), DonneFinDeMois(mois))};
}
constexpr int SemainesVoisines = 4;

bool estUneSemaineLibre(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    const Periode semaine{DonneLundiDeLaSemaine(jour), DonneDimancheDeLaSemaine(jour)};
    return Habitudes(contexte, semainesAutour(semaine, SemainesVoisines, jour), connus)
        .estLibre(semaine);
}

// Those that he usually has on that weekday.
double heuresHabituelles(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    const Habitudes habitudes(contexte, semainesAutour({jour, jour}, SemainesVoisines, jour),
                              connus);
    // The free weeks of an intermittent contract tell nothing of the others. Nobody tells that he
    // is ill in one of them.
    const bool isOwnWeek =
        estIntermittent(*contexte.fiche) &&
        (habitudes.travailleLaSemaineDu(jour) || habitudes.estAbsentLaSemaineDu(jour));
    const Habitudes::MemesJours memes =
        habitudes.commeLe(jour, isOwnWeek ? Habitudes::Travaillees : Habitudes::Toutes);
    if (memes.travailles.empty() && memes.libres == 0) // he was here for some days alone
        return estUnExtra(*contexte.donnees, *contexte.fiche)
                   ? 0
                   : HeuresPrevues(contexte, {jour, jour})
                         .employe(jour, HeuresPrevues::CommeLesAutresJours);
    return memes.vientDHabitude() ? habitudes.heuresHabituelles(memes) : 0;
}

bool estSansPlanning(const F_RENSSAL& fiche, const HeuresPrevues& prevues, DayNumber jour)
{
    return fiche.FP_GHR_CodePAM.isBlank() && prevues.selonLeContrat(jour);
}

// Nothing but his clock tells whether he would have come on that holiday.
bool estSelonSesHabitudes(const F_RENSSAL& fiche, const HeuresPrevues& prevues,
                          const JoursALHeure& alHeure, DayNumber jour)
{
    return estSansPlanning(fiche, prevues, jour) && prevues.estFerieChome(jour) &&
           alHeure.seulementDits(jour);
}

// Leave takes no public holiday.
bool estAbsentSansPaie(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    const Periode jours{jour, jour};
    const auto absences =
        absencesParJour(contexte, evenementsConnus(contexte, jours, connus), jours, connus);
    const auto absence = absences.find(jour);
    return absence != absences.end() && absence->second.heures > negligible;
}

} // namespace

bool gardeSesJours(const ContexteEvaluation& contexte)
{
    return contexte.calculDeBulletin && contexte.CALCCST_CalculEnCours;
}

double heuresDuFerieDu(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                       const JoursALHeure& alHeure, DayNumber jour, PostesConnus connus)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const bool hasNoPlanning = estSansPlanning(fiche, prevues, jour);
    const double heures = !estSelonSesHabitudes(fiche, prevues, alHeure, jour)
                              ? heuresDuFeriePaye(fiche, prevues, jour)
                          : luiPaieSesFeries(fiche, jour)
                              ? heuresHabituelles(contexte, jour, connus)
                              : 0;
    if (heures <= 0 || fiche.FP_Salaire_.Type != TypeSalaire::Horaire)
        return heures;
    // Weeks without work are a part of an intermittent contract, whatever his planning proposes.
    const bool mayBeFree = hasNoPlanning || estIntermittent(fiche);
    return estAbsentSansPaie(contexte, jour, connus) ||
                   (mayBeFree && estUneSemaineLibre(contexte, jour, connus))
               ? 0
               : heures;
}

std::vector<FerieIncertain> feriesIncertains(ContexteEvaluation& contexte, Periode jours)
{
    constexpr PostesConnus connus = PostesConnus::Aujourdhui;
    if (jours.debut == 0 || jours.fin < jours.debut)
        return {};
    const std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, jours, connus);
    const JoursALHeure alHeure(contexte, evenements, jours, connus);
    HeuresPrevues prevues(contexte, jours);
    chomeLesFeriesArretes(contexte, prevues, evenements);
    std::vector<FerieIncertain> feries;
    for (const DayNumber jour : joursDe(jours)) {
        if (!estSelonSesHabitudes(*contexte.fiche, prevues, alHeure, jour))
            continue;
        const Habitudes habitudes(contexte, semainesAutour({jour, jour}, SemainesVoisines, jour),
                                  connus);
        const double heures = heuresDuFerieDu(contexte, prevues, alHeure, jour, connus);
        if (heures > habitudes.heures(jour) && habitudes.travailleLaSemaineDu(jour) &&
            !habitudes.ontSesHoraires(habitudes.commeLe(jour), jour))
            feries.push_back({jour, heures - habitudes.heures(jour)});
    }
    return feries;
}

namespace {

// Days of nearly the same length are the same.
void egaliseLesJours(std::array<double, DaysInAWeek>& heures)
{
    double total = 0, longest = 0, shortest = std::numeric_limits<double>::max();
    int jours = 0;
    for (const double duJour : heures) {
        if (duJour <= 0)
            continue;
        total += duJour;
        longest = std::max(longest, duJour);
        shortest = std::min(shortest, duJour);
        ++jours;
    }
    if (jours == 0 || longest - shortest > chance)
        return;
    for (double& duJour : heures)
        duJour = duJour > 0 ? total / jours : 0;
}

using JoursDUneSemaine = std::array<Habitudes::MemesJours, DaysInAWeek>;

// Nothing while one of them isn't known.
std::optional<JoursDUneSemaine> joursDeLaSemaine(const Habitudes& habitudes, DayNumber lundi)
{
    JoursDUneSemaine jours;
    for (const DayNumber jour : joursDe({lundi, DonneDimancheDeLaSemaine(lundi)})) {
        Habitudes::MemesJours memes = habitudes.commeLe(jour, Habitudes::Travaillees);
        if (memes.travailles.empty() && memes.libres == 0)
            return std::nullopt;
        jours[JourDeLaSemaine(jour)] = std::move(memes);
    }
    return jours;
}

// Nothing when no week is usual: his days off change.
std::optional<F_PARFOR_GHR_PSEM> semaineHabituelle(const Habitudes& habitudes,
                                                   const JoursDUneSemaine& connus,
                                                   const F_PARFOR_GHR_PSEM& proposee)
{
    constexpr std::size_t exceptions = 5; // one day in so many
    F_PARFOR_GHR_PSEM semaine = proposee;
    auto& jours = semaine.GS_.P_;
    std::array<double, DaysInAWeek> heures{};
    std::size_t autrement = 0, tous = 0;
    for (int weekday = 0; weekday < DaysInAWeek; ++weekday) {
        const Habitudes::MemesJours& memes = connus[weekday];
        tous += memes.travailles.size() + memes.libres;
        autrement += std::min(memes.travailles.size(), memes.libres);
        if (!memes.vientDHabitude())
            continue;
        const DayNumber habituel = habitudes.habituel(memes);
        heures[weekday] = habitudes.heures(habituel);
        jours.JoursH_[weekday] = habitudes.horaires(habituel);
    }
    if (exceptions * autrement > tous)
        return std::nullopt;
    egaliseLesJours(heures);
    for (int weekday = 0; weekday < DaysInAWeek; ++weekday)
        jours.Jours_[weekday] = {.HTrav = heures[weekday]};
    chomeSelonSesHeures(semaine);
    return semaine;
}

std::optional<F_PARFOR_GHR_PSEM> semaineHabituelle(ContexteEvaluation& contexte, DayNumber jour,
                                                   const F_PARFOR_GHR_PSEM& proposee,
                                                   PostesConnus connu)
{
    constexpr int halfAYear = 26;
    const DayNumber lundi = DonneLundiDeLaSemaine(jour);
    for (const int avant : {SemainesVoisines, halfAYear}) {
        const Habitudes habitudes(
            contexte, semainesAutour({lundi, DonneDimancheDeLaSemaine(lundi)}, avant, jour), connu);
        if (const auto connus = joursDeLaSemaine(habitudes, lundi))
            return habitudes.pointees() ? semaineHabituelle(habitudes, *connus, proposee)
                                        : std::nullopt;
        if (!habitudes.absent())
            break;
    }
    return std::nullopt;
}

// Whether each day has the same part of both.
bool seRessemblent(const SemaineDeTravail& a, const SemaineDeTravail& b, const TableJours& jours)
{
    constexpr double rounding = 0.01;
    for (const DayNumber jour : joursDe({jours.debut(), addDays(jours.debut(), DaysInAWeek - 1)})) {
        const auto partDe = [&](const SemaineDeTravail& semaine) {
            return estChomeChaqueSemaine(semaine.modele, jours[jour])
                       ? 0
                       : semaine.modele.GS_.P_.Jours_[JourDeLaSemaine(jour)].HTrav / semaine.heures;
        };
        if (std::abs(partDe(a) - partDe(b)) > rounding)
            return false;
    }
    return true;
}

} // namespace

std::shared_ptr<const SemaineDeTravail>
HeuresPrevues::semaineDuPointage(DayNumber jour, const SemaineDeTravail& proposee) const
{
    if (proposee.heures <= 0 || estUnExtra(*contexte_.donnees, *contexte_.fiche))
        return nullptr;
    auto modele = semaineHabituelle(contexte_, jour, proposee.modele, connus_);
    // Nobody has told here how he worked before his first month paid here: as he did in that one.
    if (const DayNumber premier = modele ? DayNumber(0) : premierJourRegleIci(*contexte_.fiche);
        jour < premier)
        modele = semaineHabituelle(contexte_, premier, proposee.modele, connus_);
    if (!modele)
        return nullptr;
    const SemaineDeTravail sienne{*modele, heuresDUneSemaine(*modele)};
    // A clock may have some exceptions alone.
    const double contrat = heuresParSemaine(contratConvenu(contexte_, jour).heures);
    const bool isMean = estIntermittent(*contexte_.fiche);
    return contrat <= 0 || 2 * sienne.heures < contrat ||
                   (!isMean && seRessemblent(sienne, proposee, jours_))
               ? nullptr
               : std::make_shared<const SemaineDeTravail>(sienne);
}

const SemaineDeTravail* HeuresPrevues::habituelle(DayNumber jour,
                                                  const SemaineDeTravail& proposee) const
{
    if (contexte_.fiche->FP_Salaire_.Type != TypeSalaire::Horaire)
        return nullptr;
    const DayNumber debut = std::max(DonneLundiDeLaSemaine(jour), DonneDebutDeMois(jour));
    const auto [known, created] = habituelles_.try_emplace(debut);
    if (!created)
        return known->second.get();
    if (!gardeSesJours(contexte_))
        return (known->second = semaineDuPointage(jour, proposee)).get();
    auto& gardees = contexte_.donnees->cache.semainesHabituelles;
    const std::tuple key{debut, int(connus_), contexte_.commeConnuAlors};
    const auto gardee = gardees.find(key);
    known->second = gardee != gardees.end() ? gardee->second : semaineDuPointage(jour, proposee);
    gardees[key] = known->second;
    return known->second.get();
}

bool HeuresPrevues::selonLePointage(DayNumber jour) const
{
    const Plan plan = planDu(jour);
    return plan.selonLeContrat && habituelle(jour, semaine(plan.modele));
}

bool manqueAuPointage(ContexteEvaluation& contexte, const HeuresPrevues& prevues, Periode jours,
                      PostesConnus connus)
{
    const std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, jours, connus);
    const auto takesHours = [&](const F_GHRSAL& e) {
        const Periode siens{std::max(jours.debut, e.EV_PeriodeDebut.get()),
                            std::min(jours.fin, e.EV_PeriodeFin.get())};
        return !isCancelled(e) && e.EV_Valeur >= 0 && estUneAbsence(*contexte.donnees, e) &&
               prevues.somme(siens) > 0;
    };
    return std::ranges::any_of(evenements, estUnPointage) &&
           std::ranges::any_of(evenements, takesHours);
}

} // namespace ravo
