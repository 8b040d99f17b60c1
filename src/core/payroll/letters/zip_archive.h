// A word-processor document is a zip archive of a few small files.
#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

#include <optional>

namespace ravo {

using ArchiveFiles = QMap<QString, QByteArray>; // by name

// Nothing when it cannot be read, or is no archive.
std::optional<ArchiveFiles> readArchive(const QString& path);
// Empty when it could not be made.
QByteArray makeArchive(const ArchiveFiles& files);

} // namespace ravo
