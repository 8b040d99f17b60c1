// Zip archives of a few small files.
#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

namespace ravo {

// By name, with no folder.
using ArchiveFiles = QMap<QString, QByteArray>;

[[nodiscard]] bool writeArchive(const QString& path, const ArchiveFiles& files);

// Puts the files in an existing folder. False, and nothing is written, when the archive cannot be
// read whole or names a file that would land elsewhere.
[[nodiscard]] bool extractArchive(const QString& path, const QString& folder);

} // namespace ravo
