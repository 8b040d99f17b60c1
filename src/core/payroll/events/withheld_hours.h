// What absences take of each day, of a month and of a salary.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/events/worked_shifts.h"

#include <QString>

#include <map>
#include <set>
#include <span>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHR;
struct F_RENSSAL;

// Whether an event is the absence of somebody who is employed on its days: leave, or hours that are
// withheld. Regularisations put right an absence, and are none.
bool estUneAbsence(DonneesDePaie& donnees, const F_GHRSAL& evenement);
// Short-time work, or bad weather on a building site: another indemnity is paid for these hours.
bool estChomee(DonneesDePaie& donnees, const F_GHRSAL& evenement);
// Of days on which he was not here. One of his former stay, learnt once he is back, was paid there.
bool precedeLEmbauche(DonneesDePaie& donnees, const F_RENSSAL& fiche, const F_GHRSAL& evenement);

// Whether all that absences of that nature withheld of the day was given back, by these events or
// by the regularisations of their stoppages.
bool estRendu(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
              const ShortString<4>& nature, DayNumber jour);

// The days of the period on which one of these events keeps him away all day, and its nature.
std::map<DayNumber, const F_GHR*> joursDAbsence(ContexteEvaluation& contexte,
                                                const std::vector<F_GHRSAL>& evenements,
                                                Periode periode,
                                                PostesConnus connus = PostesConnus::Aujourdhui);

// What these events take of each day, for whatever reason: hours, and its part on leave.
struct AbsenceDuJour {
    double heures = 0;
    double conge = 0;
};
std::map<DayNumber, AbsenceDuJour> absencesParJour(ContexteEvaluation& contexte,
                                                   const std::vector<F_GHRSAL>& evenements,
                                                   Periode periode,
                                                   PostesConnus connus = PostesConnus::Aujourdhui);

// Those of which these events withhold some hours. Overtime counts none of them.
std::set<DayNumber> joursRetenus(ContexteEvaluation& contexte,
                                 const std::vector<F_GHRSAL>& evenements, Periode periode);

// Whether the payslip has hours of absence, or is about to: an event is being valued.
bool aDesHeuresRetenues(const ContexteEvaluation& contexte);
// Those that were typed and those of his absences on these days, of one month. Leave has none.
double heuresRetenues(ContexteEvaluation& contexte, Periode jours);
// The typed ones alone.
double heuresRetenuesSansDate(const ContexteEvaluation& contexte);
// Those that the open payslip takes, or gives back, of days before `debut`.
std::map<DayNumber, double> retenuesDesMoisPasses(ContexteEvaluation& contexte, DayNumber debut);
// What the days of the payslip that they take are more, or less, than these hours at his average
// day: an absence of a day of twelve hours is one day.
double ecartDesJoursRetenus(ContexteEvaluation& contexte);
// How many of his weeks absences take on these days, of those that feed a cumul.
double semainesRetenues(ContexteEvaluation& contexte, Periode jours, int cumul);
// Whether he is away, but on leave, from Monday to Friday in all of it.
bool estAbsentChaqueJour(ContexteEvaluation& contexte, Periode mois);
// Whether its events are hours of absence. Leave is counted in days.
bool compteEnHeures(DonneesDePaie& donnees, const F_GHR& nature);
// Whether it is paid as work, such as training, and feeds nothing.
bool estPayeeCommeTravail(DonneesDePaie& donnees, const F_GHR& nature);
bool estPayeeCommeTravail(DonneesDePaie& donnees, const F_GHRSAL& evenement);
// Whether an empty number stands for the planned hours of its dates: as hours of absence have it,
// and what is paid as work.
bool prendLesHeuresPrevues(DonneesDePaie& donnees, const F_GHR& nature);
// What an absence of that nature takes of a day when its number is left empty, as it is entered;
// nothing for one that has no such hours.
QString heuresSansNombre(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour);

// What these hours worked lack, or have too much. Overtime counts each whole day of paid leave as
// it was planned, and of a planned day none of the hours that are withheld (article L3121-28).
double ecartDesAbsences(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                        Periode periode);

// How many days, or hours, an event gives back, also before the calculation has seen it; below 0
// when it takes some.
double nombreRendu(const F_GHRSAL& evenement);

struct CongeEnTrop {
    Periode jours; // of the leave
    double nombre;
    Periode aRendre; // those after his departure, if only days off that the leave counted too
    F_GHRSAL evenement;
};
// What closed payslips counted of his leave for days after his departure, which nobody knew then,
// and that no other line has given back: leave lasts until the eve of his return, and of no later
// day than his last.
std::vector<CongeEnTrop> congesApresLeDepart(ContexteEvaluation& contexte);
// Whether a closed payslip has counted these days off with the leave before them.
bool suitUnConge(ContexteEvaluation& contexte, const F_GHRSAL& rendu);

// The same of the days off after a leave, when it is learnt late that he worked on one: he was back
// then.
struct CongeRepris {
    Periode jours;
    DayNumber reprise;
    double nombre;
};
std::vector<CongeRepris> congesComptesApresSaReprise(ContexteEvaluation& contexte);

// Days of a leave that the open payslip gives back by a number that somebody typed, when the closed
// one has counted another: the Saturday, or the days off of a part-timer, are leave too.
struct CongeMalRendu {
    Periode jours;
    double nombre;
    double compte;
};
std::vector<CongeMalRendu> congesMalRendus(ContexteEvaluation& contexte);

struct TravailEnAbsence {
    Periode jours;
    double heures;
    const F_GHR* nature; // of the absence
};
// The hours that somebody typed for days on which these events keep him away: overtime counts them.
// Leave counts as work.
std::vector<TravailEnAbsence> travailEnAbsence(ContexteEvaluation& contexte,
                                               std::vector<F_GHRSAL> evenements, Periode periode);

} // namespace ravo
