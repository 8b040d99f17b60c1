// Whether absences can be what they seem: a day is absent once, and it has only so many hours.
// Every way of entering them asks here. A screen puts the question to the user; whatever runs
// without him names the employee and the days.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <QStringList>

#include <map>
#include <set>
#include <span>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHR;
struct F_RENSSAL;

struct DouteAbsence {
    enum Genre {
        CompteeDeuxFois, // on those days he is already absent
        NombreTropGrand, // those days have fewer hours, or days
        AvantLEmbauche,  // nobody can withhold them
        RegleeAilleurs,  // nor these: they were paid before the company's first month here
        SansBulletin,    // his last payslip is closed, without them
        RienARendre,     // negative numbers give back more than is withheld
        RienDePrevu,     // he doesn't work on those days, and nothing counts
        DansUnAn,        // the open month was meant, and another year typed
        Pointee,         // his time clock knows hours of a day that it takes whole
    };
    Genre genre;
    Periode jours;
    QString texte; // in French, with the days
};

// What is doubtful of these absences of the context's employee, beside all his others but those
// that are about to go. They may be stored, or be about to take the place of the stored events that
// have their identifiers. A number that a regularisation gives may exceed its day.
std::vector<DouteAbsence> doutesSurLesAbsences(ContexteEvaluation& contexte,
                                               std::span<const F_GHRSAL> absences,
                                               std::span<const F_GHRSAL> supprimees = {});
QStringList textesDesDoutes(const std::vector<DouteAbsence>& doutes);

// Those of the days of these hours of work, also of months that are closed: one of both is wrong.
std::vector<F_GHRSAL> absencesDesJoursTravailles(ContexteEvaluation& contexte,
                                                 std::span<const F_GHRSAL> travail);

// For whoever runs without the user: notes them as failures of the context.
void nommeLesDoutes(ContexteEvaluation& contexte, std::span<const F_GHRSAL> absences);
// Asks the user, unless nothing is doubtful. Outside any transaction.
bool confirmeLesAbsences(ContexteEvaluation& contexte, std::span<const F_GHRSAL> absences,
                         std::span<const F_GHRSAL> supprimees = {});

} // namespace ravo
