#include "core/platform/staged_file.h"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

#include <QFileInfo>

namespace ravo {

// Nothing is tried after a failure.
template <typename Step>
bool StagedFile::attempt(Step step)
{
    errno = 0;
    if (error_ == 0 && !step())
        error_ = errno != 0 ? errno : EIO;
    return error_ == 0;
}

StagedFile::StagedFile(const QString& path) : file_(path)
{
    // A device or a folder must not be renamed over.
    if (const QFileInfo earlier(path); earlier.exists() && !earlier.isFile())
        error_ = EACCES;
    attempt([&] { return file_.open(WriteOnly); });
    open(WriteOnly | Unbuffered);
}

StagedFile::StagedFile(const QString& path, const QByteArray& content) : StagedFile(path)
{
    write(content);
    if (attempt([&] { return file_.flush(); }))
        ::sync_file_range(file_.handle(), 0, 0, SYNC_FILE_RANGE_WRITE);
}

void StagedFile::setPermissions(QFile::Permissions permissions)
{
    attempt([&] { return file_.setPermissions(permissions); });
}

bool StagedFile::seek(qint64 position)
{
    return attempt([&] { return file_.flush() && file_.seek(position); }) &&
           QIODevice::seek(position);
}

qint64 StagedFile::writeData(const char* data, qint64 size)
{
    return attempt([&] { return file_.write(data, size) == size; }) ? size : -1;
}

bool StagedFile::secure()
{
    // A network disk may say that it is full only now; some cannot sync at all.
    return attempt(
        [&] { return file_.flush() && (::fdatasync(file_.handle()) == 0 || errno == EINVAL); });
}

bool StagedFile::publish()
{
    return secure() && attempt([&] { return file_.commit(); });
}

QString StagedFile::failure() const
{
    return systemErrorText(error_);
}

QString systemErrorText(int code)
{
    switch (code) {
    case ENOENT:
    case ENOTDIR:
        return "Fichier ou dossier introuvable.";
    case EACCES:
    case EPERM:
    case EROFS:
        return "Accès refusé.";
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
        return "Le disque est plein.";
    case EEXIST:
        return "Le fichier existe déjà.";
    default:
        return QString("Erreur système %1.").arg(code);
    }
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
