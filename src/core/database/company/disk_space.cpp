#include "core/database/company/disk_space.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"

#include <QFileInfo>
#include <QStorageInfo>

namespace ravo {

qint64 GSOC_TailleFichier(const QString& name)
{
    const QFileInfo file(productPath(name));
    return file.isFile() ? file.size() : -1;
}

DiskSpace GSOC_EspaceLibre(const QString& folder)
{
    const QStorageInfo device(productPath(folder));
    if (!device.isValid())
        return {};
    return {double(device.bytesAvailable()) / 1024, device.blockSize()};
}

qint64 GSOC_TailleSurDisque(const RecordFile& file, int records, int clusterBytes)
{
    const qint64 bytes = qint64(SBLOCSNECESSAIRES(file, records)) * 1024;
    const qint64 cluster = std::max(clusterBytes, 1);
    return (bytes + cluster - 1) / cluster * cluster / 1000;
}

} // namespace ravo
