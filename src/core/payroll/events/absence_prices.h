// What an hour of absence costs. That of a whole month costs the salary, and a part of it the same
// part; who is paid by the hour loses his rate. A salary that is spread over a year with weeks
// without hours, as a school's, pays the hours of his contract each month, whatever was planned.
#pragma once

#include "core/payroll/events/changed_contract.h"

namespace ravo {

struct ContexteEvaluation;
struct F_GHRSAL;

// The hours that his salary pays in the month of that day, as an absence counts them: that of its
// contract, as if he had it all month.
double heuresDuSalaire(ContexteEvaluation& contexte, DayNumber jour,
                       ContratsDesJours contrats = contratConvenu);
// The part of a month's salary that these days have.
double partDuSalaire(ContexteEvaluation& contexte, Periode jours);
// What an hour of that day is worth. The parts of a month with contracts of their own have their
// own prices, as two payslips would.
struct PrixDUneHeure {
    Periode jours = {}; // of that month that have the same
    double prix = 0;
};
PrixDUneHeure prixDesJours(ContexteEvaluation& contexte, DayNumber jour);
double prixDeLHeure(ContexteEvaluation& contexte, DayNumber jour);
// The one that the lines of the open payslip have, for its hours together.
double prixMoyenDuBulletin(ContexteEvaluation& contexte);
// What these days of one month count for an absence when such a salary has no planned hours in that
// month, and he is away for all of it: their part of the contract's hours.
double heuresSansPlanning(ContexteEvaluation& contexte, Periode jours);

// What his contract had in the month before that of the payslip; of two, the one of the absence
// that was learnt since.
double horaireDuMoisDAvant(ContexteEvaluation& contexte);
// The hours of the current event in the months before that of the open payslip: as they were
// planned; as many hours of the open month as cost the same; or the part that they are of the
// contract's hours, of which every month has as many; or as planned, before the current leave year.
enum class HeuresPassees { Prevues, AuPrixDuMois, DuContrat, DeLAnneeDeCongesPassee };
double heuresDesMoisPasses(ContexteEvaluation& contexte, HeuresPassees mesure);
// The part of the current leave year that the current event takes, in months; of that of his
// departure, if it was before.
double moisDAbsence(ContexteEvaluation& contexte);
// What absences gave to that cumul on closed payslips, less what they give now that his departure
// is known: those of the days after it count no more, and the others by the hours of a shorter
// month.
double cumuleApresLeDepart(ContexteEvaluation& contexte, int cumul);
// The days of leave that absences take from the year of a departure which is learnt late, beyond
// what they took on closed payslips: those of a later leave year had left it whole, and others had
// taken their part of a longer month.
double congesPerdusAvantSonDepart(ContexteEvaluation& contexte);
// Those that absences which the open payslip learns take from the leave year before, which is over.
double congesPerdusLAnPasse(ContexteEvaluation& contexte);
// The salary that such hours cost. Those of whoever is paid by the hour stay hours: the plan says
// what they would have brought him.
double salairePerduApresLeDepart(ContexteEvaluation& contexte, int cumul);
// What comes before is paid already: earlier months, and the days of this one that another payslip
// has paid by a contract of its own.
DayNumber premierJourDeCePrix(ContexteEvaluation& contexte, DayNumber periode);
// What a month's leave costs: that of who is paid by the hour is worth his contract's hours.
double salaireDuMois(const ContratDuJour& contrat);
// The part of an event's calendar days that is in those months.
double partDesMoisPasses(ContexteEvaluation& contexte, F_GHRSAL evenement);

} // namespace ravo
