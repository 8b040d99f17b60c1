// Writes the open company as an older version of the program would have: in a base whose dictionary
// is that of 1.70. It knows the old layouts by their offsets, and nothing of how they are
// converted.
#pragma once

#include <QString>

namespace ravo::test {

// The open company must hold no constant that sums cumuls or items: these were coded otherwise.
void writeOldBase(const QString& path);

} // namespace ravo::test
