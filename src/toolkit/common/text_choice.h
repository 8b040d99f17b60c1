// Lets the user choose among a few texts.
#pragma once

#include <QStringList>

#include <optional>

namespace ravo {

// Its rank; nothing when he gives up. A single text is not asked for.
std::optional<int> chooseTexte(const QStringList& textes);

void declareChoixDeTexte();

} // namespace ravo
