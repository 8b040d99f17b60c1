// A figure that has dates, as the minimum wage: a scale over the end of the pay period, of the last
// month worked, or over the day of payment. A payslip takes the one of its own period, also when it
// is late. Whatever reads a
// plain value of the plan asks here, since a value that is typed after a closing becomes such a
// scale.
#pragma once

#include "core/payroll/constants/constant_definition.h"

namespace ravo {

struct ContexteEvaluation;

// The date of the calculation that finEmploi() is, in a constant of the plan.
constexpr int subFinDEmploi = 7;

// The figures of a pay period, of a day of payment, and of the last month worked.
struct DateDesFigures {
    DayNumber finPeriode = 0;
    DayNumber jourDePaie = 0;
    DayNumber finEmploi = 0;
};
// Those of the open month, and of an evaluation: of the open month when it has no dates.
DateDesFigures figuresDuMois();
DateDesFigures figuresDe(const ContexteEvaluation& contexte);
// The end of a payslip's period, or of the last month that he worked for what is paid after
// somebody has left: it bears the contributions of that month.
DayNumber finEmploi(const ContexteEvaluation& contexte);

// The value of that date. Null for a constant that is no such figure.
const Operand* valeurDatee(DonneesDePaie& donnees, const F_CST& constante,
                           const DateDesFigures& date);
// The first day of its last value; nothing for a constant that is no such figure.
std::optional<DayNumber> derniereDate(DonneesDePaie& donnees, const F_CST& constante);

// What a constant gives without any calculation: its value, or the one of that date. Null when it
// is worked out. The pointer stays valid as long as `constante` and `donnees` do.
const Operand* valeurDonnee(DonneesDePaie& donnees, const F_CST& constante,
                            const DateDesFigures& date);
// The number that it gives; nothing when it is worked out, or doesn't exist.
std::optional<double> valeurDeLaSociete(DonneesDePaie& donnees, const QString& code,
                                        const DateDesFigures& date = figuresDuMois());

// Whether a payslip of before gets its own value back, or the constant is no given value. One whose
// code begins like another's keeps its last two values alone.
bool gardeSesValeurs(DonneesDePaie& donnees, const F_CST& constante);

// Gives a constant another value from the open month on, which its record and its detail then hold:
// payslips of closed months that come late keep the former one. In a company's first month a plain
// value stays one: nobody was paid before.
void changeValeurDuMois(F_CST& constante, DetailConstante& detail, const Operand& valeur);

} // namespace ravo
