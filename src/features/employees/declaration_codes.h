// The codes of the annual declaration that the record, its histories and the change of situation
// all choose.
#pragma once

#include "core/forms/handlers.h"
#include "core/session/choosers.h"

#include <optional>

namespace ravo {

struct F_RENSSAL;

// Validates the reason of a change of situation. Its list has the reasons of the same kind as the
// one in the field: those that start a period, or those that end one.
IssueCode enterMotifDePeriode(FieldCall& call);

// Validates a code of the norm's own list of situations. `libelle` takes the label of an accepted
// one.
Answer enterCodeDNA(FieldCall& call, QString& libelle,
                    const QString& titreDeLaListe = "Liste des Codes DNA");
std::optional<QString> titreDuCodeDNA(const QString& code);

// Validates a classification among those of his agreement; without one, he takes that of the code.
Answer enterClassification(FieldCall& call, F_RENSSAL& fiche);
QString titreDeLaClassification(const F_RENSSAL& fiche);

} // namespace ravo
