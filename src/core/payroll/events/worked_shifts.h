// When somebody worked, as far as it is known: the hours that were typed or clocked for a day, else
// those of his planning, without his absences, his leave and the public holidays that he has off.
// Premiums for Sundays and nights, meals and the yearly quota of overtime ask this.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QScopedValueRollback>

#include <set>
#include <span>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHRSAL;

// One stretch of work. It belongs to the day on which it starts, and may end on the next one.
struct Poste {
    DayNumber jour = 0;
    double heures = 0;
    // In minutes after that day's midnight; both 0 when only his weekly model tells them.
    int debut = 0;
    int fin = 0;
    double pointees = 0; // the hours of these times, with what corrects them
    int pause = 0;       // when its break began, where a clock told it
    bool commePrevu = false;
    int absentDe = 0, absentA = 0; // when he was not there, where that is all that is known
};

// As it is known now, as it was when closed payslips paid these days, or as if he had been away on
// none and had worked no other hours than planned.
enum class PostesConnus { Aujourdhui, QuandPayes, CommePrevu };

// While it lasts, closed days have the planning by which it is known so.
[[nodiscard]] QScopedValueRollback<bool> planningConnu(ContexteEvaluation& contexte,
                                                       PostesConnus connus);

// In the order of the days.
std::vector<Poste> postesTravailles(ContexteEvaluation& contexte, Periode jours,
                                    PostesConnus connus = PostesConnus::Aujourdhui);
// Of these days the last one on which he worked, or simply the last one.
DayNumber dernierJourTravaille(ContexteEvaluation& contexte, Periode jours);

// The public holidays that he has off and is paid all the same, with the hours that he would have
// worked: their premiums are part of his pay (article L3133-3).
std::vector<Poste> feriesChomes(ContexteEvaluation& contexte, Periode jours,
                                PostesConnus connus = PostesConnus::Aujourdhui);

// What he is paid at home of a post that he began or ended at work, as on the day of an accident
// (article L433-1): these hours have their premiums too.
std::vector<Poste> postesPayesChezLui(ContexteEvaluation& contexte, Periode jours,
                                      const std::vector<Poste>& travailles, PostesConnus connus);

// The days before those of the open payslip of which something was learnt after they were paid,
// from the first to the last; none usually.
Periode joursApprisTard(ContexteEvaluation& contexte);

// All days of the closed payslips that these change, and of those after them; none usually.
Periode joursDejaPayes(ContexteEvaluation& contexte);

// The days that he is paid at home, as that of a wedding: he has no meal on them.
std::set<DayNumber> joursPayesChezLui(ContexteEvaluation& contexte, Periode jours,
                                      PostesConnus connus);

// The days on which he worked more than half of what was planned, and more than a morning, and so
// had a meal in between.
int joursAvecRepas(ContexteEvaluation& contexte, Periode jours,
                   PostesConnus connus = PostesConnus::Aujourdhui);

} // namespace ravo
