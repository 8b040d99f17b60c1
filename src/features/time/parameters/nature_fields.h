// The fields that hold the nature of an event, or the type and sub-type of natures.
#pragma once

#include "core/datamodel/records/F_GHR.h"
#include "core/forms/handlers.h"

#include <optional>

namespace ravo {

std::optional<F_GHR> readItsNature(const QString& code);
QString intituleNature(const QString& code);

using FiltreNature = std::function<bool(const F_GHR&)>;
// Validates the code of a nature, whose leading zeros may be left out. An empty one is accepted; a
// check that refuses has said why.
Answer saisieNature(FieldCall& call, const FiltreNature& filtre = {});

// For the Display of a combo whose lines are free: "Aucun", then the company's own.
void offreLesTypes(const FieldCall& call, bool seulementNommes = false);
void offreLesSousTypes(const FieldCall& call, int type, const QString& premier);
QString libelleSousType(int type, int sousType);

} // namespace ravo
