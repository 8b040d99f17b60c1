// How long a session lasts, or somebody takes part in it, stands twice: on its dates, by which
// absences are prepared, and on its years, by which costs and the declaration count. What is typed
// on the dates is carried to the years here, for the screens and the imports.
#pragma once

#include "core/payroll/training/participants.h"

namespace ravo {

// Hours, days, hours on working time, then hours and days outside it, which a session has not.
using DureeDeFormation = std::array<double, 5>;

DureeDeFormation dureeDesDates(const SessionDeFormation& session);
DureeDeFormation dureeDesDates(const Participation& participation);
DureeDeFormation dureeDesAnnees(const SessionDeFormation& session);
DureeDeFormation dureeDesAnnees(const Participation& participation);

// A single date is that of a single year: what is typed on one is so on the other.
bool aUneSeuleDuree(const SessionDeFormation& session);
bool aUneSeuleDuree(const Participation& participation);

// Gives the years what the dates count, where this is no longer `avant`. A date belongs to its own
// year, or to the first where that one isn't planned.
void reporteSurLesAnnees(SessionDeFormation& session, const DureeDeFormation& avant);
void reporteSurLesAnnees(Participation& participation, const DureeDeFormation& avant);

// Whether the years don't have what has been typed on the dates since `avant`.
template <typename T>
bool resteAReporter(const T& formation, const DureeDeFormation& avant)
{
    const DureeDeFormation dates = dureeDesDates(formation), annees = dureeDesAnnees(formation);
    for (std::size_t i = 0; i < dates.size(); ++i) {
        if (dates[i] != avant[i] && dates[i] != annees[i])
            return true;
    }
    return false;
}

} // namespace ravo
