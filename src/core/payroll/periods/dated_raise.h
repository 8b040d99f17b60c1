// What is tried on closed payslips in the history of his salary: a raise that they didn't know, and
// the contracts that they did.
#pragma once

#include "core/payroll/calculation/salary_arrears.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/planned_hours.h"

namespace ravo {

// Whether he is paid by the hour, or by the month.
void paieALHeure(F_RENSSAL& fiche, bool aLHeure);
// Gives the open payslip that pay. Answers whether it has room for it.
[[nodiscard]] bool convient(ContexteEvaluation& contexte, const PaieConvenue& paie);

// As if it had been known on its day: late hours and absences have the price of theirs.
[[nodiscard]] bool dateLAugmentation(ContexteEvaluation& contexte, DayNumber premierJour,
                                     const Augmente& augmente);

// Changes within these days of a payslip that it didn't know: they never were.
[[nodiscard]] bool oublieLesSalaires(ContexteEvaluation& contexte, Periode jours);
// Those from that day on. Answers the contract that it ended with; nothing when there were none.
[[nodiscard]] std::optional<ContratDuJour>
oublieLesSalairesDepuis(ContexteEvaluation& contexte, DayNumber premierJour, Periode jours);

// What was agreed for that day, as his histories have it by now.
struct ContratConnu {
    ValeursSalaire valeurs;
    Byte type;
};
ContratConnu contratConnuLe(ContexteEvaluation& contexte, DayNumber jour);

struct ChangementDeplace {
    ContratDuJour apres;
    DayNumber estime = 0; // the day that gives about the mean that was paid
};
// As if the change within the days of a payslip had been told of that day; `moyen` is what it paid.
// Nothing when there was none, or several.
[[nodiscard]] std::optional<ChangementDeplace>
deplaceLeSalaire(ContexteEvaluation& contexte, DayNumber jour, const ContratDuJour& moyen);

} // namespace ravo
