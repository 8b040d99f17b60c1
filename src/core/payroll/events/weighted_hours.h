// Hours weighted by a table: what an hour counts for, by its day and by the part of that day in
// which it falls. So a constant counts the hours of Sundays, of public holidays or of the night.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/events/worked_shifts.h"

namespace ravo {

struct ContexteEvaluation;

// Those of the current event.
double CALCCST_HeuresEvenement(ContexteEvaluation& contexte, int ponderation);
// Those that were planned within its times, though he may have worked some of them.
double heuresPrevuesDeLEvenement(ContexteEvaluation& contexte);
// Those that it would have if it took all of its first and last days, without a table.
// `selonLeNombre`: without public holidays if its typed number leaves them out.
double heuresDeSesJours(ContexteEvaluation& contexte, bool selonLeNombre = false);

// Those that he worked on the days that the payslip pays.
double heuresPesees(ContexteEvaluation& contexte, int ponderation);
// Of the days that closed payslips paid, what was learnt since: less than 0 when he was away.
double heuresPeseesEnRetard(ContexteEvaluation& contexte, int ponderation);
// The same, if the closed payslips of these months knew of no such hours; else 0.
double premieresHeuresEnRetard(ContexteEvaluation& contexte, int ponderation);
// The posts of these days with so many of them, but for those that he was paid at home: each has
// the hours of its whole night.
int postesAvec(ContexteEvaluation& contexte, int ponderation, double heures, Periode jours,
               PostesConnus connus = PostesConnus::Aujourdhui);
// Those that he worked between the two midnights of a day: nights belong to two days.
double heuresDansLaJournee(ContexteEvaluation& contexte, DayNumber jour,
                           PostesConnus connus = PostesConnus::Aujourdhui);
// Whether some of them were typed or clocked.
bool aDesHeuresNotees(ContexteEvaluation& contexte, DayNumber jour);
// Those of the 1st of May that were, if the payslip pays that day, or what was learnt of it since
// another one did.
double heuresDuPremierMai(ContexteEvaluation& contexte);
// Those after the midnight of the night that starts on that day.
double heuresApresMinuit(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus);
// Of other days: as planned, those that he was to work, away or not.
double heuresPesees(ContexteEvaluation& contexte, int ponderation, Periode jours,
                    PostesConnus connus);

} // namespace ravo
