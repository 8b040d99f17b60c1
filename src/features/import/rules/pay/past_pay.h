// What a company brings of the pay that it made elsewhere: the totals of its employees' payslip
// lines and cumuls, their closed months, and their work stoppages.
#pragma once

#include "core/database/record_file.h"

#include <array>
#include <functional>
#include <optional>

namespace ravo {

struct ContexteEvaluation;
struct LigneDeFiche;

namespace ReprisePaie {
// By the check of the employee's key.
enum : int { Ligne = 20, Cumul = 22, MoisRubrique = 23, MoisCumul = 24, Arret = 1409 };
} // namespace ReprisePaie

// What a line gives a value to: its kind, its item or cumul, and its day.
using ValeurDonnee = std::array<int, 3>;
// None for a stoppage. `affectation`: as for reprisePaie.
std::optional<ValeurDonnee> valeurDonnee(int genre, RecordBytes lue,
                                         const LigneDeFiche& affectation);

// Does it to the context's employee. Answers an error, or 0.
using TravailDePaie = std::function<int(ContexteEvaluation&)>;
// The record that a line of that kind fills.
const TableDescription& ficheDeReprise(int genre);
// Makes its values blank: a number that no line gives.
void emptyValeurs(RecordBytes fiche, const TableDescription& table);
// `affectation` is where he worked in that month: a line of F_HAFF.
TravailDePaie reprisePaie(int genre, RecordBytes lue, const LigneDeFiche& affectation);

} // namespace ravo
