// What kind of day each day of a period is for an employee, from the company's calendar and his
// own, and the counts of days and hours that date constants make of it.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/payroll/constants/constant_rules.h"

namespace ravo {

struct ContexteEvaluation;
struct F_GHRSAL;

struct JourCalendrier {
    std::optional<int> etat;   // nothing when no calendar says
    std::optional<int> modele; // the weekly model
    // That of the last calendar row for the day, even one that only gives its status.
    std::optional<int> modeleDeLaLigne;
    bool duSalarie = false;       // that row is of his own calendar
    int etatHabituel = JourOuvre; // of its weekday, whatever the date
    bool ferie = false;           // a public holiday, though the company may be closed as well
    bool aSaDate = false;         // its date gives its status, not its weekday
    bool arrete = false;          // a public holiday off, whatever his model works on
};

// Jour_Ferie and Jour_Ferme of a weekly model. One whose Sundays or Saturdays have hours takes off
// only the dates that a calendar marks.
enum JoursChomes { Travailles = 0, Chomes = 1, ChomesAUneDate = 2 };
void chomeSelonSesHeures(F_PARFOR_GHR_PSEM& modele);
// Whether the model takes that day off, or its weekday whatever the date.
bool estChome(const F_PARFOR_GHR_PSEM& modele, const JourCalendrier& jour);
bool estChomeChaqueSemaine(const F_PARFOR_GHR_PSEM& modele, const JourCalendrier& jour);

class TableJours {
public:
    TableJours(DayNumber debut, std::vector<JourCalendrier> jours)
        : debut_(debut), jours_(std::move(jours))
    {
    }

    DayNumber debut() const { return debut_; }
    // A blank day outside the period.
    JourCalendrier operator[](DayNumber jour) const;
    int GHR_DonneCodeJour(DayNumber jour, int defaut = JourOuvre) const;
    int GHR_DonneModeleJour(DayNumber jour, int defaut = 0) const;
    void arrete(DayNumber jour);

private:
    DayNumber debut_;
    std::vector<JourCalendrier> jours_;
};

// Later rows win: the company's weekly rows, its dated rows, then the same of the employee.
TableJours CALCCST_ConstruitTableJours(const File<F_GHRCAL>& calendriers, Periode periode,
                                       std::optional<int> salarie);

// The first day from `jour` on that his week has hours for, even if the company is closed.
DayNumber prochainJourTravaille(ContexteEvaluation& contexte, DayNumber jour);
// The first one after that absence, or the day after his contract when it comes earlier.
DayNumber jourDeReprise(ContexteEvaluation& contexte, const F_GHRSAL& absence);
// The days that a leave takes, Saturdays included: from the first one that he would have worked to
// the eve of his return, or to its last one when it starts or ends at noon. Weeks in which nobody
// works, of a year that has such weeks, are no leave, nor are the days off after a public holiday
// that is the only day of work of its week.
int joursOuvrablesDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge);

// In minutes after midnight, from the start of the day to its end.
std::array<int, 6> horairesDuJour(const THorairesJour& horaires);
int minutesTravaillees(const THorairesJour& horaires);
// A time of 0 is none, but for a night, whose break may start or end at midnight.
bool aUnePause(const THorairesJour& horaires);

// These take the company's calendar alone for the functions of the company.
int CALCCST_CompteJours(ContexteEvaluation& contexte, FonctionDate fonction, Periode periode);
// The day after the last one counted, or before it for a negative count.
DayNumber CALCCST_AjouteJours(ContexteEvaluation& contexte, FonctionDate fonction, DayNumber depart,
                              int nombre);
double CALCCST_CompteHeures(ContexteEvaluation& contexte, FonctionDate fonction, Periode periode);

} // namespace ravo
