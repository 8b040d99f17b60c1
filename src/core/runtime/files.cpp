#include "core/runtime/files.h"

#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/file_names.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/trace.h"

#include <QFileInfo>

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>
#include <utility>

namespace ravo {
namespace {

constexpr mode_t fileMode = 0666; // the user's umask decides
constexpr int maxTemporaryNumber = 9999;

thread_local int lastResult = 0;

bool fail(const char* routine, int code)
{
    lastResult = code;
    if (TraceActive())
        DEBUGW_EcritTraceEntiers(QString(" Erreur sur ") + routine, code);
    return false;
}

bool report(const char* routine, bool succeeded)
{
    if (!succeeded)
        return fail(routine, errno != 0 ? errno : EIO);
    lastResult = 0;
    return true;
}

QByteArray realName(const QString& name)
{
    const QString path = productPath(name);
    if (TraceActive())
        DEBUGW_EcritTrace(" GetRealName  : * " + name + " = " + path + " * ");
    return QFile::encodeName(path);
}

// Repeats a read or a write until `count` bytes have moved, the file ends, or it fails (-1).
template <typename Move>
qint64 transfer(qint64 count, Move move)
{
    qint64 done = 0;
    errno = 0;
    while (done < count) {
        const ssize_t moved = move(done, std::size_t(count - done));
        if (moved == 0)
            break;
        if (moved > 0)
            done += moved;
        else if (errno != EINTR)
            return -1;
    }
    return done;
}

bool writeAside(const QString& name, const std::function<bool(QIODevice&)>& fill)
{
    StagedFile file(productPath(name));
    const bool written = fill(file) && file.publish();
    if (file.error() != 0)
        errno = file.error();
    return report("PutF", written);
}

} // namespace

int ResultatFichier()
{
    return lastResult;
}

void FixeResultatFichier(int code)
{
    lastResult = code;
}

QString fileErrorText()
{
    return lastResult == FinDeFichier ? "Le fichier est incomplet." : systemErrorText(lastResult);
}

SystemFile::SystemFile(SystemFile&& other) noexcept
    : descriptor_(std::exchange(other.descriptor_, -1))
{
}

SystemFile& SystemFile::operator=(SystemFile&& other) noexcept
{
    std::swap(descriptor_, other.descriptor_);
    return *this;
}

SystemFile::~SystemFile()
{
    if (isOpen())
        ::close(descriptor_);
}

bool SystemFile::open(const QString& name, int flags, const char* routine)
{
    *this = SystemFile();
    const QByteArray path = realName(name);
    descriptor_ = ::open(path, flags | O_CLOEXEC, fileMode);
    return report(routine, isOpen());
}

bool SystemFile::ResetF(const QString& name, Access access)
{
    return open(name, access == ReadOnly ? O_RDONLY : O_RDWR, "ResetF");
}

bool SystemFile::create(const QString& name)
{
    return open(name, O_RDWR | O_CREAT | O_TRUNC, "CreateF");
}

bool SystemFile::CloseF()
{
    return report("CloseF", ::close(std::exchange(descriptor_, -1)) == 0);
}

qint64 SystemFile::GetF(void* buffer, qint64 count)
{
    const qint64 done = transfer(count, [&](qint64 at, std::size_t left) {
        return ::read(descriptor_, static_cast<char*>(buffer) + at, left);
    });
    if (done == 0)
        fail("GetF Count", FinDeFichier);
    else
        report("GetF", done > 0);
    return std::max<qint64>(done, 0);
}

bool SystemFile::PutF(const void* buffer, qint64 count)
{
    const qint64 done = transfer(count, [&](qint64 at, std::size_t left) {
        return ::write(descriptor_, static_cast<const char*>(buffer) + at, left);
    });
    return report("PutF", done == count);
}

bool SystemFile::readAt(qint64 offset, void* buffer, qint64 count)
{
    const qint64 done = transfer(count, [&](qint64 at, std::size_t left) {
        return ::pread(descriptor_, static_cast<char*>(buffer) + at, left, offset + at);
    });
    return done >= 0 && done < count ? fail("GetF Count", FinDeFichier) : report("GetF", done >= 0);
}

bool SystemFile::writeAt(qint64 offset, const void* buffer, qint64 count)
{
    const qint64 done = transfer(count, [&](qint64 at, std::size_t left) {
        return ::pwrite(descriptor_, static_cast<const char*>(buffer) + at, left, offset + at);
    });
    return report("PutF", done == count);
}

bool SystemFile::SeekF(qint64 offset)
{
    return report("SeekF", ::lseek(descriptor_, offset, SEEK_SET) >= 0);
}

qint64 SystemFile::position()
{
    const qint64 offset = ::lseek(descriptor_, 0, SEEK_CUR);
    return report("_GetPosF", offset >= 0) ? offset : 0;
}

qint64 SystemFile::size()
{
    struct stat status;
    return report("_SizeF", ::fstat(descriptor_, &status) == 0) ? status.st_size : 0;
}

bool SystemFile::resize(qint64 size)
{
    return report("PutF", ::ftruncate(descriptor_, size) == 0);
}

bool SystemFile::sync()
{
    return report("PutF", ::fdatasync(descriptor_) == 0);
}

bool SystemFile::setLock(int command, short type, qint64 offset, qint64 length, const char* routine)
{
    struct flock range = {.l_type = type, .l_whence = SEEK_SET, .l_start = offset, .l_len = length};
    int answer;
    do {
        answer = ::fcntl(descriptor_, command, &range);
    } while (answer != 0 && errno == EINTR);
    return report(routine, answer == 0);
}

bool SystemFile::lock(qint64 offset, qint64 length)
{
    return setLock(F_OFD_SETLK, F_WRLCK, offset, length, "_lockrgn");
}

bool SystemFile::waitAndLock(qint64 offset, qint64 length)
{
    return setLock(F_OFD_SETLKW, F_WRLCK, offset, length, "_lockrgn");
}

bool SystemFile::unlock(qint64 offset, qint64 length)
{
    return setLock(F_OFD_SETLK, F_UNLCK, offset, length, "_UnlockRgn");
}

bool SystemFile::wasReplaced(const QString& name) const
{
    struct stat ours, named;
    return ::fstat(descriptor_, &ours) == 0 && ::stat(realName(name), &named) == 0 &&
           (ours.st_ino != named.st_ino || ours.st_dev != named.st_dev);
}

bool CreateF(const QString& name)
{
    SystemFile file;
    return file.create(name) && file.CloseF();
}

bool DeleteF(const QString& name)
{
    return report("DeleteF", ::unlink(realName(name)) == 0);
}

bool MakeDir(const QString& name)
{
    return report("MakeDir", ::mkdir(realName(name), 0777) == 0);
}

bool RemoveDir(const QString& name)
{
    return report("RemoveDir", ::rmdir(realName(name)) == 0);
}

bool RenameF(const QString& from, const QString& to, bool replace)
{
    return report("RenameF", ::renameat2(AT_FDCWD, realName(from), AT_FDCWD, realName(to),
                                         replace ? 0 : RENAME_NOREPLACE) == 0);
}

qint64 DiskInfo(const QString& folder)
{
    struct statvfs device;
    if (!report("DiskInfo", ::statvfs(realName(folder), &device) == 0))
        return -1;
    return qint64(device.f_bavail * device.f_frsize);
}

bool replaceFile(const QString& name, const QByteArray& content)
{
    return writeAside(name, [&](QIODevice& file) { return file.write(content) == content.size(); });
}

bool VARINST_CopieFichier(const QString& source, const QString& target)
{
    SystemFile input;
    return input.ResetF(source, SystemFile::ReadOnly) && writeAside(target, [&](QIODevice& output) {
               char block[32000];
               while (const qint64 count = input.GetF(block, sizeof block)) {
                   if (output.write(block, count) != count)
                       return false;
               }
               return ResultatFichier() == FinDeFichier;
           });
}

QDateTime VARINST_DateFichier(const QString& name)
{
    return QFileInfo(productPath(name)).lastModified();
}

QString VARINST_NomCopie(const QString& name)
{
    return withoutExtension(name) + ".BAK";
}

IssueCopie VARINST_SauveCopie(const QString& name, const QString& source)
{
    return VARINST_CopieFichier(source, VARINST_NomCopie(name)) ? IssueCopie::Faite
                                                                : IssueCopie::Echec;
}

IssueCopie VARINST_RestaureCopie(const QString& name, const QString& target)
{
    const QString copy = VARINST_NomCopie(name);
    if (!VARINST_DateFichier(copy).isValid())
        return IssueCopie::Absente;
    return VARINST_CopieFichier(copy, target) ? IssueCopie::Faite : IssueCopie::Echec;
}

QString VARINST_NomTemporaire()
{
    static int counter = 0;
    for (int tries = 0; tries < maxTemporaryNumber; ++tries) {
        counter = counter % maxTemporaryNumber + 1;
        const QString name =
            RepertoireDonnees() + "@@@@" + zeroPadded(counter, 4) + '.' + userFileTag();
        const int descriptor =
            ::open(QFile::encodeName(name), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, fileMode);
        if (report("CreateF", descriptor >= 0)) {
            ::close(descriptor);
            return name;
        }
        if (ResultatFichier() != EEXIST)
            break;
    }
    return {};
}

} // namespace ravo
