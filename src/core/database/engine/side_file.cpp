#include "core/database/engine/side_file.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace ravo {

namespace {

constexpr std::int64_t useByte = 0;
constexpr std::size_t counterSize = sizeof(std::uint64_t);

int openOrCreate(const QString& base)
{
    const QByteArray name = QFile::encodeName(SideFile::nameFor(base));
    constexpr int flags = O_RDWR | O_CLOEXEC | O_NOFOLLOW;
    const int created = ::open(name.constData(), flags | O_CREAT | O_EXCL, 0666);
    if (created < 0)
        return ::open(name.constData(), flags);
    struct stat status;
    if (::stat(QFile::encodeName(base).constData(), &status) == 0)
        ::fchmod(created, (status.st_mode & 0666) | S_IWUSR);
    return created;
}

} // namespace

bool SideFile::open(const QString& base)
{
    close();
    descriptor_ = openOrCreate(base);
    void* counter = MAP_FAILED;
    // The room is really allocated: a full disk must not surface as a fault in the mapping.
    if (isOpen() && ::posix_fallocate(descriptor_, 0, counterSize) == 0)
        counter = ::mmap(nullptr, counterSize, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor_, 0);
    if (counter == MAP_FAILED) {
        close();
        return false;
    }
    commits_ = static_cast<std::uint64_t*>(counter);
    return true;
}

void SideFile::close()
{
    if (commits_ != &unshared_)
        ::munmap(commits_, counterSize);
    commits_ = &unshared_;
    if (isOpen())
        ::close(descriptor_);
    descriptor_ = -1;
}

bool SideFile::setLock(short type, std::int64_t byte)
{
    struct flock range = {};
    range.l_type = type;
    range.l_whence = SEEK_SET;
    range.l_start = byte;
    range.l_len = 1;
    return ::fcntl(descriptor_, F_OFD_SETLK, &range) == 0;
}

bool SideFile::claim(Use use)
{
    return setLock(use == Use::Shared ? F_RDLCK : F_WRLCK, useByte);
}

SideFile::Outcome SideFile::lock(std::int64_t byte)
{
    if (setLock(F_WRLCK, byte))
        return Outcome::Taken;
    return errno == EAGAIN || errno == EACCES ? Outcome::HeldElsewhere : Outcome::Failed;
}

bool SideFile::unlock(std::int64_t byte)
{
    return setLock(F_UNLCK, byte);
}

} // namespace ravo
