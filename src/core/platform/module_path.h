#pragma once

#include <QString>

namespace ravo {

// That of the programs; a test may stand for an installation that has lost its modules.
QString& moduleFolder();

// Where a loadable module is: among the programs, whatever its case, and never in the current
// folder.
QString modulePath(const QString& name);

} // namespace ravo
