// The list of the processings that users are running.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

struct F_INSTANCE;

// Does nothing unless processings are being registered.
void AfficheTraitementsEnCours();

// Until the shell gives one, entries have no description.
void FixeDescriptionTraitement(std::function<QString(const F_INSTANCE&)> description);

} // namespace ravo
