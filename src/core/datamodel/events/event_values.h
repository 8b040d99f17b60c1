// The valuation lines of an event: its own value day by day, and what it carries to each cumul or
// payroll item that its nature feeds.
#pragma once

#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_VALEURSGHRSAL.h"

#include <optional>

namespace ravo {

struct F_RENSSAL;

struct Valorisation {
    const F_GHRSAL& evenement;
    const F_GHR* nature; // the event's; null when it has none
    const F_RENSSAL& fiche;
    // While `evalue` runs, this buffer holds the dates of the line that is being valued.
    File<F_VALEURSGHRSAL> valeurs;
    EvaluateurOperande evalue;
};

// Replaces the event's lines that are not yet recorded by one for each day that has a value.
// Answers their sum; nothing, and no line changes, when a write is refused.
std::optional<double> GHR_ValoriseEvenement(const Valorisation& valorisation, Operand nombre);

// Adds the lines that the event gives to one target of its nature. An empty `nombre` stands for the
// event's own. Answers the value of the last day.
std::optional<double> GHR_EcritValorisations(const Valorisation& valorisation,
                                             const F_ACUMULERGHR& cible, Operand nombre,
                                             bool positif);

// Deletes the event of the buffer with its valuation lines.
[[nodiscard]] bool SupprimeEvenementArret(const File<F_GHRSAL>& evenements,
                                          const File<F_VALEURSGHRSAL>& valeurs);

} // namespace ravo
