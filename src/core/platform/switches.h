// The command line. Switches match whole, and by case unless the caller says otherwise.
#pragma once

#include <QStringList>

#include <optional>

namespace ravo {

// The arguments without the program's name. main() sets them; tests may too.
const QStringList& arguments();
void setArguments(const QStringList& arguments);

bool ParametrePresent(QStringView name, Qt::CaseSensitivity sensitivity = Qt::CaseSensitive);

// The rest of the first argument that begins with `prefix`, such as "/N=".
std::optional<QString> switchValue(QStringView prefix,
                                   Qt::CaseSensitivity sensitivity = Qt::CaseSensitive);

// The same for the switches whose last occurrence wins.
std::optional<QString> lastSwitchValue(QStringView prefix,
                                       Qt::CaseSensitivity sensitivity = Qt::CaseSensitive);

// "/GIVRE", "/DAZED" and "/NWBLV" are three names of one diagnostic mode.
bool diagnosticMode();

} // namespace ravo
