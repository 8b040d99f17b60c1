// The number of digits of the general accounts. The plan brings its own, and the company's
// accountant may have others: 641100 or 64110000.
#pragma once

#include <QStringList>

namespace ravo {

// Zeros are added at its end, or taken from it. The code stays when other digits would go.
QString compteSurChiffres(const QString& compte, int longueur);

// The accounts that cannot have so few digits, or that would become another one.
QStringList comptesTropLongs(int longueur);

// Gives the accounts that length wherever they are named, but in the payroll parameters.
[[nodiscard]] bool changeLongueurDesComptes(int longueur);

} // namespace ravo
