// The short title that a new account has beside its title.
#pragma once

#include <QString>

namespace ravo {

// Whole words, of which the last may be abbreviated: "Caisses de retr.", "Rémunérations".
QString intituleAbrege(const QString& intitule);

} // namespace ravo
