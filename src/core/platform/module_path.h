#pragma once

#include <QString>

namespace ravo {

// Where a loadable module is: among the programs, whatever its case, and never in the current
// folder.
QString modulePath(const QString& name);

} // namespace ravo
