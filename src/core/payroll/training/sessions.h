// A training session with all that hangs on it, and what its participants take from it. Everything
// is worked out as values, then written inside the caller's transaction.
//
// A course (stage, ST_) is given in sessions (formation, FO_), each in the exercise of a year;
// whoever is enrolled takes part (PA_) on dates of his own. The step of a session is how far it is:
// asked for, agreed, held, paid.
#pragma once

#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_FORMDATESSESSIONS.h"
#include "core/payroll/training/hourly_rates.h"

namespace ravo {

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
// Whether the documents that the step of the session asks for are there, then those of the steps
// that follow it for as long as they are.
bool dossierComplet(const F_FORMATION& session);

// The record itself is written by its screen.
[[nodiscard]] bool writeDetailsDeSession(const SessionDeFormation& session);

} // namespace ravo
