// A call-out of whoever is on duty at home is work (article L3121-9) beside that of the day, whose
// own hours are those that were planned, clocked or typed without it. It is stored as an event of
// its own (estUneIntervention), so that the day still follows its planning and its absences.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <set>
#include <span>
#include <vector>

namespace ravo {

class HeuresPrevues;
struct ContexteEvaluation;

struct JoursDIntervention {
    std::set<DayNumber> enPlus;     // whose own hours count as well
    std::set<DayNumber> aLeurPlace; // whose hours, at another time, are too many for a call-out
    std::set<DayNumber> dejaPayes;  // that he was called on, within their own times
};
// `pointages` are all hours that a file has of the context's employee. Unless it has most of his
// days, those that it gives outside the times of his planning, its break too, become call-outs, but
// for those that are too long. Where one runs into the day, the rest of it is the day's own work.
JoursDIntervention reconnaitLesInterventions(ContexteEvaluation& contexte,
                                             std::vector<F_GHRSAL>& pointages);

// Stores what a file has of one day: its own hours, its call-outs or both, beside those of earlier
// files that stay. Adds to `saisis` what finishSaisie() is to see. False when a write failed.
[[nodiscard]] bool enregistreLaJournee(ContexteEvaluation& contexte,
                                       std::span<const F_GHRSAL> pointages,
                                       std::span<const F_GHRSAL> gardees,
                                       std::vector<F_GHRSAL>& saisis);

// Those of the day that an earlier file gave, and that stay beside its hours, as this one has them.
std::vector<F_GHRSAL> interventionsGardees(ContexteEvaluation& contexte,
                                           std::span<const F_GHRSAL> duJour);

// On a day on which he had no work, what earlier files gave at other times than this one, or with
// all that it gives: he may have been called out on a Saturday that his clock has too.
std::vector<F_GHRSAL> autresHeuresDuRepos(ContexteEvaluation& contexte,
                                          std::span<const F_GHRSAL> duJour);

// Most of the work of its day, since his planning was put right: nobody was called.
bool estSaJournee(const HeuresPrevues& prevues, const F_GHRSAL& intervention);
// Makes those of an open day its own hours. The caller holds the transaction. False when a write
// failed.
[[nodiscard]] bool rendsALaJournee(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                                   DayNumber jour);

// On a day off, or before or after the times of his planning. A day on which the company is closed
// has those that it would have had: his leave takes them.
bool estHorsDeSesHoraires(ContexteEvaluation& contexte, const F_GHRSAL& pointage);
// The same for an absence that withholds hours: it takes those of a public holiday too, and so
// leaves him what he worked of them.
bool estHorsDesHeuresRetenues(ContexteEvaluation& contexte, const F_GHRSAL& pointage);

} // namespace ravo
