// The room that files take, and the room that is left.
#pragma once

#include <QString>

namespace ravo {

class RecordFile;

qint64 GSOC_TailleFichier(const QString& name); // -1 when there is no such file

struct DiskSpace {
    double freeKiB = 0; // 0 when the device cannot be read
    int clusterBytes = 0;
};
DiskSpace GSOC_EspaceLibre(const QString& folder);
// In thousands of bytes, for an own-format file of that many records.
qint64 GSOC_TailleSurDisque(const RecordFile& file, int records, int clusterBytes);

} // namespace ravo
