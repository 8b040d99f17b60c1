// Writes the open company as an older version of the program would have: with the files and the
// dictionary of its time. It knows the old layouts by their offsets, and nothing of how they are
// converted.
#pragma once

#include <QString>

namespace ravo::test {

enum class OldVersion { V170, V188 };

// On the server if the open company is there, which is closed.
void writeOldBase(const QString& path, OldVersion version = OldVersion::V170);

} // namespace ravo::test
