// A training session with all that hangs on it, and what its participants take from it. Everything
// is worked out as values, then written inside the caller's transaction.
//
// A course (stage, ST_) is given in sessions (formation, FO_), each in the exercise of a year;
// whoever is enrolled takes part (PA_) on dates of his own. The step of a session is how far it is:
// asked for, agreed, held, paid.
#pragma once

#include "core/datamodel/records/F_ABSENCE_PARTIC.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_FORMDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICCONVENTIONS.h"
#include "core/datamodel/records/F_PARTICDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/payroll/training/hourly_rates.h"

#include <functional>

namespace ravo {

class SalariesCaches;

// The last exercise that the company has closed; the records of a closed one are only shown.
int dernierExerciceCloture();
inline bool exerciceClos(int exercice)
{
    return exercice <= dernierExerciceCloture();
}
// One that was put off past the end of its exercise goes on until that of its first day is closed.
bool estClose(const F_FORMATION& session);
// The exercise that the training screens open on. It follows the user from one to the next.
int& ExerciceFormationCourant();
// From 1 January to 31 December.
Periode anneeDeFormation(int exercice);

F_STAGE stageDe(const ShortString<10>& code); // blank when there is none

// --- A session

struct SessionDeFormation {
    F_FORMATION fiche;
    std::vector<EffectifPrevu> effectifs; // one for each category of employees
    std::vector<F_FORMDATESSESSIONS> dates;
    LignesDeCout couts;

    int effectif() const;
    int participants() const;
    Periode periode() const { return {fiche.FO_DateDebut, fiche.FO_DateFin}; }
};

// Blank when there is none.
F_FORMATION formationDe(const ShortString<10>& code);
SessionDeFormation readSession(const F_FORMATION& fiche);
int effectifPrevu(const ShortString<10>& session); // of all the categories
ReglesDeCout reglesDe(const SessionDeFormation& session);

// Of the ten sessions that a course plans, from 1, the one with the dates of this session, and the
// first that no session of the exercise has taken; 0 for none.
int sessionPrevue(const F_STAGE& stage, const F_FORMATION& session);
int sessionPrevueLibre(const F_STAGE& stage, const F_FORMATION& session);
// The number of this session among those of its course and exercise.
int numeroDeSession(const F_FORMATION& session);
// Another session of the same course and exercise on the same dates; blank for none.
F_FORMATION sessionAuxMemesDates(const F_FORMATION& session);
// What a session takes from the course that is chosen for it: its description, its duration, the
// budget of its costs, and the dates that are planned unless others were typed.
void takeStage(SessionDeFormation& session, const F_STAGE& stage);
// Whether the documents that the step of the session asks for are there, then those of the steps
// that follow it for as long as they are.
bool dossierComplet(const F_FORMATION& session);

// The record itself is written by its screen.
[[nodiscard]] bool writeDetailsDeSession(const SessionDeFormation& session);

// The real costs of the participants, whose pay is that of their payslips now, added up in the
// lines of their session.
void accumulateParticipants(LignesDeCout& couts, const F_FORMATION& fiche);
// PARTIC_G_: the same, stored: after its participants have changed, and before what relies on it.
[[nodiscard]] bool PARTIC_G_ActualiseCoutsSession(const F_FORMATION& fiche);
// Of the sessions that pass, but those of a closed exercise.
[[nodiscard]] bool actualiseCoutsDesSessions(const std::function<bool(const F_FORMATION&)>& garde);

// Whether one of these employees takes part or trains the others: what the session costs then tells
// his pay, which a user from whom he is hidden doesn't see in a total either (sansPaye).
bool paieLUnDe(const SalariesCaches& caches, const F_FORMATION& session);

// --- A participant

// The hours of a training that are on working time follow all its hours, unless they were typed
// apart. `avant`: what these were.
void followHeures(Real& auTravail, double avant, double heures);
// A participant's only day holds what his years come to, when they are all under one framework and
// he has not locked it. Answers whether it follows them.
bool followAnnees(F_PARTICDATESSESSIONS& jour, const std::vector<F_PARTICCONVENTIONS>& annees);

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

// What an employee who enrols starts with. It answers his wish for such a session, if he has one.
Participation inscrit(const SessionDeFormation& session, const F_SAL& salarie);
// His record alone.
F_PARTICIPANT ficheDInscription(const F_FORMATION& session, const F_SAL& salarie);
Participation readParticipation(const F_PARTICIPANT& fiche);
std::vector<F_PARTICIPANT> participantsDe(const ShortString<10>& session);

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

// One of that nature, for that day of training.
F_ABSENCE_PARTIC absenceDeNature(const ShortString<4>& code, const F_PARTICDATESSESSIONS& date);
// The absences of a day of training: each nature of its framework goes by its own hours.
std::vector<F_ABSENCE_PARTIC> absencesDeFormation(const F_PARTICDATESSESSIONS& date,
                                                  Byte statutAbsence);
// AB_Statut of one that the employee's time already counts.
constexpr Byte absencePriseEnCompte = 1;
// In the flags of a date or a cost that the user has locked: it no longer follows the session.
constexpr Byte dateVerrouillee = 4;

// By the employee's own pay over the dates of the session.
ReglesDeCout reglesDe(const Participation& participation, const F_FORMATION& session);

// The dependents of a participant whose record is written, in place of the earlier ones.
[[nodiscard]] bool writeDependants(const Participation& participation);
// A new participant with his dependents; the session then costs what he does.
[[nodiscard]] bool saveInscription(Participation participation, const F_FORMATION& session);
// Builds them from the session, for a participant who was created outside his screen.
[[nodiscard]] bool PARTIC_G_GenereDependants(const F_PARTICIPANT& fiche,
                                             const F_FORMATION& session);

// --- Reading the costs

class TActualisationCout {
public:
    static int CompteParticipants(const ShortString<10>& session);
    // Of all its lines, or only those shared by its participants.
    static double TotalNaturesSession(const ShortString<10>& session, bool deductible,
                                      bool collectives = false);
    static double TotalNaturesParticipant(int participant, bool deductible);
    // His own lines, and his share of the collective ones.
    static double CoutParticipant(const F_PARTICIPANT& fiche, bool deductible);
};

} // namespace ravo
