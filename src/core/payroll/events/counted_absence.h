// An absence as it counts on each of its days, for whoever adds them up or doubts them.
#pragma once

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/worked_shifts.h"

#include <map>
#include <optional>
#include <set>
#include <span>
#include <vector>

namespace ravo {

constexpr double NegligibleAbsence = 0.005; // in hours and days

// The cumuls of hours of absence.
bool isOfAbsence(int cumul);
int daysOf(const F_GHRSAL& e);
bool sharesADay(const F_GHRSAL& a, const F_GHRSAL& b);
// Leave is counted in days. What feeds hours of absence is in hours, though it may print its dates
// as leave does.
bool estUnConge(DonneesDePaie& donnees, const F_GHR& nature);
// In the overtime of its week, whoever pays it.
bool compteCommeTravail(DonneesDePaie& donnees, const F_GHR& nature);

// One absence, as it counts on each of its days.
class Absence {
public:
    Absence(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
        : contexte_(contexte), evenement_(evenement),
          nature_(*contexte.donnees->nature(evenement.NE_CodeNature)), nombre_(quantity())
    {
    }

    const F_GHRSAL& evenement() const { return evenement_; }
    Periode jours() const { return {evenement_.EV_PeriodeDebut, evenement_.EV_PeriodeFin}; }
    double nombre() const { return nombre_; }
    bool isLeave() const { return estUnConge(*contexte_.donnees, nature_); }
    bool compteCommeTravail() const;
    QString titre() const { return nature_.NE_Intitule; }

    // The most that its dates can hold. On days off alone, the hours of as many days of work.
    double place() const;
    // What follows from the dates fits them.
    bool isTooLarge() const;
    // Of that day, 1 being all of it. There is nothing to be absent from on a day off.
    double partDuJour(DayNumber jour) const;
    // Without a number of its own it leaves the hours that he worked on its days, unless a payslip
    // took them before they were known.
    const std::map<DayNumber, double>& heuresFaites() const;
    bool laisseLesHeuresFaites() const;
    // The planned hours of the days that he worked whole: he was back, though nobody had told the
    // end of his stoppage.
    double heuresDesJoursFaits() const;
    // The company pays them: whoever typed its hours left them out.
    bool laisseLesFetes() const;
    // Those among its days, if its typed hours say so.
    std::set<DayNumber> fetesLaissees() const;
    // What it takes of that day, or gives back when it is negative.
    double nombreDuJour(DayNumber jour) const;
    // The same of these days, with the days off that a leave takes along with them.
    double nombreEntre(Periode jours) const;

private:
    double quantity() const;
    // On a first day that starts at noon and a last one that ends there. Whoever types the hours of
    // half a day may mean half of its hours.
    double heuresTravaillees() const;
    // Between two contracts each day takes what was planned by its own.
    bool aDeuxHoraires() const;
    const HeuresPrevues& prevues() const;
    // Of the week that starts then.
    double journeeDeTravail(DayNumber debut) const;
    // Nobody knows on which days he works when only his contract says how long: one of them may
    // have more hours than its share, and all of them no more than the week.
    double heuresDesSemaines(Periode jours) const;
    double heuresSaisies(DayNumber jour) const;
    // The last day on which something may have been told that it counts.
    DayNumber connueJusquAu() const;
    // Those that were planned, or what was typed for that day if it is more. Without a planning, a
    // part-timer may have worked a whole day. Leave takes no public holiday.
    double heuresDuJour(DayNumber jour) const;
    // Those that it takes of them: the others were worked.
    double heuresPrises(DayNumber jour) const;
    double heuresDe(Periode jours) const;
    bool rendSelonSesDates() const;

    ContexteEvaluation& contexte_;
    const F_GHRSAL evenement_;
    const F_GHR& nature_;
    const double nombre_;
    mutable std::optional<HeuresPrevues> prevues_;
    mutable std::map<DayNumber, double> heures_;
    mutable std::optional<std::map<DayNumber, double>> faites_;
    mutable std::optional<bool> deuxHoraires_;
    mutable std::optional<bool> sansFetes_;
};

// What absences of one nature withheld of a day, and what was given back of it.
struct JourRetenu {
    double retenu = 0;
    double rendu = 0;

    bool estRendu() const { return rendu > 0 && rendu >= retenu - NegligibleAbsence; }
    double partRestante() const
    {
        return rendu == 0 ? 1 : estRendu() ? 0 : 1 - rendu / std::max(retenu, rendu);
    }
};

JourRetenu jourRetenu(std::span<const Absence> absences, const ShortString<4>& nature,
                      DayNumber jour);
// The first run of days that two of the absences fill beyond what a day has; none when they fit.
Periode joursComptesDeuxFois(const Absence& a, const Absence& b, std::span<const Absence> absences);
// Regularisations of stoppages have no days of their own: they take those of an absence each.
void addRegularisations(ContexteEvaluation& contexte, std::vector<Absence>& absences,
                        PostesConnus connus = PostesConnus::Aujourdhui);
std::vector<Absence> absencesParmi(ContexteEvaluation& contexte,
                                   const std::vector<F_GHRSAL>& evenements,
                                   PostesConnus connus = PostesConnus::Aujourdhui);

} // namespace ravo
