#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

// "Angers, le 05 mars 2026"; "Le 05 mars 2026" from an establishment without a town.
QString lieuEtDate(const QString& lieu, DayNumber date);
// "Fait à Angers, le"; "Fait le" without a town. The date follows it.
QString faitA(const QString& lieu);

} // namespace ravo
