// The options screen of a report object (docs/batches.md). It only asks and shows.
#pragma once

#include "core/report-objects/report_kinds.h"
#include "core/session/commands.h"

namespace ravo {

// Beside those of launcher.h. The report is asked first: see EvenementCommande.
namespace Commande {
constexpr int ExclureRubriques = 231;
constexpr int ExclureConstantes = 232;
constexpr int ExclureEcritures = 233;
constexpr int ExclureNatures = 234;
} // namespace Commande

// Checks the right and opens the screen of that kind. A `commande` times 100 replaces its right.
void LanceEditionParNumero(int genre, int sousGenre = 0, int commande = 0);

// Registers a kind, the main command that opens it, whose number times 100 is its right, and the
// sample of its screen.
void registerReport(int commande, DescriptionEdition description);
// For a command that says more of itself. `run` is given, and Prealable::Societe unless it names
// others.
void registerReport(MainCommand command, DescriptionEdition description);

// Lets the user untick natures in the report's `exclus`. Working time fills it.
extern std::function<void(TObjetEditionGA&)> ChoisitNaturesExclues;

} // namespace ravo
