#include "runtime/staged_file.h"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

namespace ravo {

StagedFile::StagedFile(const QString& path, const QByteArray& content)
    : file_(path), written_(file_.open(QIODevice::WriteOnly) &&
                            file_.write(content) == content.size() && file_.flush())
{
    if (written_)
        ::sync_file_range(file_.handle(), 0, 0, SYNC_FILE_RANGE_WRITE);
}

bool StagedFile::publish()
{
    return written_ && file_.commit();
}

bool syncFolder(const QString& folder)
{
    const int descriptor = ::open(QFile::encodeName(folder), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    // Some network file systems cannot sync a folder, and have no need to.
    const bool synced = ::fsync(descriptor) == 0 || errno == EINVAL;
    ::close(descriptor);
    return synced;
}

} // namespace ravo
