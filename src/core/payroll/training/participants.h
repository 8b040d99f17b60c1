// Whoever is enrolled in a training session: his years, his days with their absences, and his
// costs. Everything is worked out as values, then written inside the caller's transaction.
#pragma once

#include "core/datamodel/records/F_ABSENCE_PARTIC.h"
#include "core/datamodel/records/F_PARTICCONVENTIONS.h"
#include "core/datamodel/records/F_PARTICDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/payroll/training/sessions.h"

namespace ravo {

struct DateDeParticipation {
    F_PARTICDATESSESSIONS date;
    std::vector<F_ABSENCE_PARTIC> absences;
};

struct Participation {
    F_PARTICIPANT fiche;
    std::vector<F_PARTICCONVENTIONS> conventions;
    std::vector<DateDeParticipation> dates;
    LignesDeCout couts;

    double heures() const;
    double jours() const;
};

// The employee; blank when there is none.
F_SAL salarieDe(const ShortString<10>& matricule);
std::vector<F_PARTICIPANT> participantsDe(const ShortString<10>& session);
Participation readParticipation(const F_PARTICIPANT& fiche);
std::vector<F_PARTICCONVENTIONS> conventionsDe(int participant);

// --- Enrolment

// What an employee who enrols starts with. It answers his wish for such a session, if he has one.
Participation inscrit(const SessionDeFormation& session, const F_SAL& salarie);
// His record alone.
F_PARTICIPANT ficheDInscription(const F_FORMATION& session, const F_SAL& salarie);
// The dependents of a participant whose record is written, in place of the earlier ones.
[[nodiscard]] bool writeDependants(const Participation& participation);
// A new participant with his dependents; the session then costs what he does.
[[nodiscard]] bool saveInscription(Participation participation, const F_FORMATION& session);
// Builds them from the session, for a participant who was created outside his screen.
[[nodiscard]] bool PARTIC_G_GenereDependants(const F_PARTICIPANT& fiche,
                                             const F_FORMATION& session);

// The day on which a participant left the company, when it was after his enrolment and before the
// session: he was not trained. 0 otherwise.
DayNumber departAvantLaSession(const F_PARTICIPANT& fiche, const F_FORMATION& session);

struct Inscription {
    F_PARTICIPANT fiche;
    F_FORMATION session;
};

// Those of an employee in the sessions that pass, by their first day, but those that he left
// before.
std::vector<Inscription> inscriptionsDe(const ShortString<10>& matricule,
                                        const std::function<bool(const F_FORMATION&)>& garde);

// Runs the deletion of an employee; his sessions then cost what those who stay do.
[[nodiscard]] bool quitteSesSessions(const ShortString<10>& matricule,
                                     const std::function<bool()>& supprime);

// --- His hours and his absences

// The hours of a training that are on working time follow all its hours, unless they were typed
// apart. `avant`: what these were.
void followHeures(Real& auTravail, double avant, double heures);
// A participant's only day holds what his years come to, when they are all under one framework and
// he has not locked it. Answers whether it follows them.
bool followAnnees(F_PARTICDATESSESSIONS& jour, const std::vector<F_PARTICCONVENTIONS>& annees);

// One of that nature, for that day of training.
F_ABSENCE_PARTIC absenceDeNature(const ShortString<4>& code, const F_PARTICDATESSESSIONS& date);
// The absences of a day of training: each nature of its framework goes by its own hours.
std::vector<F_ABSENCE_PARTIC> absencesDeFormation(const F_PARTICDATESSESSIONS& date,
                                                  Byte statutAbsence);
// AB_Statut of one that the employee's time already counts.
constexpr Byte absencePriseEnCompte = 1;
// In the flags of a date or a cost that the user has locked: it no longer follows the session.
constexpr Byte dateVerrouillee = 4;

} // namespace ravo
