// The screen in which the user chooses and orders the optional columns of a list.
#pragma once

#include "core/forms/lists/list_properties.h"

#include <optional>

namespace ravo {

constexpr int ecranChoixColonnes = 1601;

// Starts from the columns named by `precedent`, or from the default ones when it is empty. Nothing
// when the user cancels, or has nothing to choose from.
std::optional<TListProperty> ListeChamps_Choisir(TListProperty colonnes,
                                                 const QStringList& precedent);

} // namespace ravo
