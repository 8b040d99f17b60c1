// A copied item in the models of the accounting entries: they name items one by one.
#pragma once

#include <QStringList>

namespace ravo {

// The accounts of the lines that take the amounts of the item, and not those of its copy.
QStringList comptesSansLaCopie(int rubrique, int copie);
// The copy joins these lines. False when a write was refused.
[[nodiscard]] bool joinsSesEcritures(int rubrique, int copie);

} // namespace ravo
