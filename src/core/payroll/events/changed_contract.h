// A salary, or the hours of a contract, that change within the days of one payslip: it pays each
// part at its own, as two payslips would, and each week has the hours agreed for it.
#pragma once

#include "core/payroll/events/planned_hours.h"

#include <functional>
#include <initializer_list>

namespace ravo {

// Gives these cumuls of the contract, which hold today's values, those that the payslip comes to:
// each salary that he had counts for the planned hours of its days, which his history tells.
void ponderePaieDuContrat(ContexteEvaluation& contexte, std::initializer_list<int> cumuls);

// The contracts of the open payslip, in their order, once it has their average; none when he has
// the same on all its days.
std::vector<ContratDuJour> contratsDuBulletin(ContexteEvaluation& contexte);
// What each of these has of its salary.
std::vector<double> partsDuBulletin(ContexteEvaluation& contexte);

// What `valeur` comes to where that contract has the payslip for itself.
double sousLeContrat(ContexteEvaluation& contexte, const ContratDuJour& contrat,
                     const std::function<double()>& valeur);

// What his payslip knew of that day: its contract, or one of them if it changed within it.
ContratDuJour contratPaye(ContexteEvaluation& contexte, DayNumber jour);
// What was agreed with him for that day, as it is known now: a raise may have been learnt since.
ContratDuJour contratConvenu(ContexteEvaluation& contexte, DayNumber jour);
// Whether the open payslip has the arrears of another contract for that day. What he worked then is
// settled beside them, and they have what the contract alone changes.
bool attendSonRappel(const F_RENSSAL& fiche, DayNumber jour);
// The second of both for one of the first: a raise that is told late also pays its arrears.
double augmenteDepuisSaPaie(ContexteEvaluation& contexte, DayNumber jour);
// What a payslip of these days, which are paid, would have had for its salary.
double salaireConvenu(ContexteEvaluation& contexte, Periode jours);
// The monthly hours of his part-time contracts on these days, on average; those of any contract if
// he had none: only they allow extra hours.
double horaireATempsPartiel(ContexteEvaluation& contexte, Periode jours);
// On those of the open payslip.
double horaireATempsPartiel(ContexteEvaluation& contexte);
// What `valeur` gives for the days without an amendment, as their part of those that he was to
// work. On the others no extra hour has the lower premium, which has the tenth of the contract
// without them.
double sansAvenant(ContexteEvaluation& contexte, Periode jours,
                   const std::function<double(Periode)>& valeur);
// What he worked beyond his planning on those of these days that have one.
double heuresEnPlusDesAvenants(ContexteEvaluation& contexte, Periode jours, PostesConnus connus);
// What is left of these, which the open payslip has, without the days of an amendment.
double horaireSansAvenant(ContexteEvaluation& contexte, double horaire);
// Whether he was paid by the hour on that day and has a monthly wage since, or the reverse.
bool etaitPayeAutrement(ContexteEvaluation& contexte, DayNumber jour);
// Whether it changed within these days, of one payslip.
bool changeDeContrat(ContexteEvaluation& contexte, Periode jours);

// What an hour of that day is worth without its premium, as overtime counts it: the hours of a
// contract beyond 35 a week have theirs in the salary.
double tauxHoraireDu(ContexteEvaluation& contexte, DayNumber jour);

} // namespace ravo
