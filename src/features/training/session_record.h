// The record of a training session, and what it needs of its participants' screens.
#pragma once

#include "core/forms/handlers.h"
#include "core/payroll/training/counted_hours.h"
#include "core/payroll/training/session_changes.h"
#include "toolkit/screens/standard/record_options.h"

namespace ravo {

// In the workspace. A new session belongs to the exercise, and starts in the step if it is given.
void FORM_G_GereSession(OptionsFiche options, int exercice, const QString& etape);
// Modal; `code` then is that of the session written, if any was.
void FORM_G_CreeSession(QString& code);
void declareSessionSamples();

// Which of its changes apply to the participants, and to which of them.
struct Repercussion {
    int changements = 0;
    std::set<int> participants;
};
// Asks the user; he may leave the participants as they are.
Repercussion FORM_G_ChoisitParticipantsAMettreAJour(const F_FORMATION& session, int changements);

// Validates a number of hours. All of them are on working time, until another number is typed for
// those.
Answer followHeures(FieldCall& call, Real& surLeTempsDeTravail);

// Asked when he saves: whether the years are to count these hours of the dates in place of theirs.
bool wantsDatesCounted(const DureeDeFormation& dates, const DureeDeFormation& annees);
template <typename T>
bool reporteSelonLUtilisateur(T& formation, DureeDeFormation& reportee)
{
    const DureeDeFormation avant = std::exchange(reportee, dureeDesDates(formation));
    if (!resteAReporter(formation, avant) ||
        !wantsDatesCounted(dureeDesDates(formation), dureeDesAnnees(formation)))
        return false;
    reporteSurLesAnnees(formation, avant);
    return true;
}

// Enrols the employees that the user ticks.
void PARTIC_G_InscritSalaries(const F_FORMATION& session);

} // namespace ravo
