// The fields that hold a code of the tables of working time (tables.h).
#pragma once

#include "core/forms/handlers.h"

#include <optional>

namespace ravo {

// As the table of that kind holds it; nothing when it does not fit the mask.
std::optional<QString> codeDeTableTemps(int genre, const QString& saisi);
// The code of the entry that was typed by its title; else what was typed.
QString codeOuIntitule(int genre, const QString& saisi);
// Validates a code of such a table. An empty one is accepted; a check that refuses has said why.
Answer saisieTableTemps(FieldCall& call, int genre);
QString intituleTableTemps(int genre, const QString& code);
// The title that the company gave assignment 0 to 3; empty when it does not use it.
QString titreAffectation(int rang);

} // namespace ravo
