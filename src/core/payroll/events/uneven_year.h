// Who works less in some weeks of the year than in the others, as a school does in its holidays,
// and has the same salary in all its months: an hour of his is worth a part of the hours of his
// contract, whatever a month happens to have.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <optional>
#include <span>

namespace ravo {

struct ContexteEvaluation;
class HeuresPrevues;

// Whether the calendar year of that day has such weeks: without any hours, or with fewer than his
// contract, where the usual ones have more. Those of a rotation are no such weeks, since they come
// back within the month. A year that nobody has planned yet is as the last.
bool aUneAnneeDecoupee(ContexteEvaluation& contexte, DayNumber jour);
// Weeks of a part-timer that take turns have their own hours, on average those of his contract. So
// have those in which a school needs him less, or not at all: his salary pays the others. Else
// `contrat`. `convenues`: when another planning was agreed for the week since.
double heuresDeSaSemaine(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                         const Periode& semaine, double contrat, std::optional<double> convenues);
// The Monday of the first week of these days that somebody gave him, or the planning that he
// follows. The weeks before it may have been others than the usual one: DateSansFin without any.
DayNumber premiereSemaineDonnee(ContexteEvaluation& contexte, Periode jours);

// What these days of one month have of such a salary, which is the same in all months: their part
// of its days from Monday to Friday.
double partDesJoursDeSemaine(Periode jours);
// Whether these days have one of a week without hours, from Monday to Friday, in such a year.
bool aUneSemaineLibre(ContexteEvaluation& contexte, Periode jours);

// Of successive weeks, by the hours that each has beyond his contract: some on end have fewer, and
// most of the others make up for them. A week that nobody has planned yet has those of the
// contract.
bool ontDesSemainesBasses(std::span<const double> ecarts);

} // namespace ravo
