#include "support/database/write_faults.h"

#include "core/database/company/bases.h"
#include "core/database/record_backend.h"
#include "core/database/sql/server/connection.h"
#include "support/core/child_process.h"
#include "support/database/sql_server.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <cerrno>
#include <csignal>
#include <random>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace ravo::test {

namespace {

int writesLeft = 0;
bool killing = false;

bool allowWrite()
{
    if (--writesLeft != 0)
        return true;
    if (killing)
        std::raise(SIGKILL);
    errno = EIO;
    return false;
}

ssize_t guardedWrite(int file, const void* bytes, size_t size)
{
    return allowWrite() ? ::write(file, bytes, size) : -1;
}

ssize_t guardedWriteAt(int file, const void* bytes, size_t size, off_t offset)
{
    return allowWrite() ? ::pwrite(file, bytes, size, offset) : -1;
}

// Deleting the journal is the very moment of a commit.
int guardedUnlink(const char* name)
{
    return allowWrite() ? ::unlink(name) : -1;
}

QByteArray watchedBase;
ino_t watchedInode = 0;

ino_t inodeOfWatchedBase()
{
    struct stat status = {};
    ::stat(watchedBase.constData(), &status);
    return status.st_ino;
}

int unlinkAndDie(const char* name)
{
    // That of an opening's mark has one page.
    constexpr off_t twoPages = 8192;
    struct stat journal {};
    const bool ofRecords = ::stat(name, &journal) == 0 && journal.st_size > twoPages;
    const int result = ::unlink(name);
    if (result == 0 && ofRecords && QByteArray(name).endsWith(watchedBase + "-journal"))
        std::raise(SIGKILL);
    return result;
}

// Closing the old base is the first thing that the engine does once it has been replaced.
int closeUnlessReplaced(int file)
{
    if (inodeOfWatchedBase() != watchedInode)
        std::raise(SIGKILL);
    return ::close(file);
}

// Whether the copy of this process that ran `action` was killed.
bool diesIn(const std::function<bool()>& action)
{
    const pid_t child = forkWithoutThreads();
    if (child == 0)
        ::_exit(action() ? 0 : 1);
    int status = 0;
    EXPECT_EQ(::waitpid(child, &status, 0), child);
    if (WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL)
        return true;
    EXPECT_EQ(status, 0) << "the action failed by itself";
    return false;
}

void guardDisk(bool guarded)
{
    sqlite3_vfs* system = sqlite3_vfs_find(nullptr);
    const auto replace = [&](const char* name, auto* call) {
        system->xSetSystemCall(system, name, guarded ? sqlite3_syscall_ptr(call) : nullptr);
    };
    replace("write", guardedWrite);
    replace("pwrite", guardedWriteAt);
    replace("pwrite64", guardedWriteAt);
    replace("unlink", guardedUnlink);
}

// The ranks of the writes to break.
using NextRank = int (*)(int rank);

int each(int rank)
{
    return rank + 1;
}

int doubled(int rank)
{
    return 2 * rank;
}

int failWrites(const std::function<bool()>& action, const std::function<void()>& checkUnchanged,
               Writes kind, NextRank next)
{
    for (int rank = 1;; rank = next(rank)) {
        SCOPED_TRACE("with write " + std::to_string(rank) + " failing");
        std::optional<FailingWrite> fault(std::in_place, rank, kind);
        const bool succeeded = action();
        const bool disturbed = fault->reached();
        fault.reset();
        EXPECT_EQ(succeeded, !disturbed) << "what the action answered";
        if (succeeded || !disturbed)
            return rank - 1;
        checkUnchanged();
    }
}

// False when the action ended before that write.
bool killAtWrite(int rank, const std::function<bool()>& action, Writes kind)
{
    const bool killed = diesIn([&] {
        takeOwnSession();
        killing = true;
        // A server's disk is out of reach: the writes that lead to it stand in.
        const FailingWrite fault(rank,
                                 GSOC_ModeSQL() && kind == Writes::Disk ? Writes::Records : kind);
        return action();
    });
    waitForKilledSessions();
    return killed;
}

int killAtWrites(const std::function<bool()>& action, const std::function<void()>& check,
                 Writes kind, NextRank next)
{
    for (int rank = 1;; rank = next(rank)) {
        SCOPED_TRACE("killed at write " + std::to_string(rank));
        if (!killAtWrite(rank, action, kind))
            return rank - 1;
        check();
    }
}

} // namespace

FailingWrite::FailingWrite(int rank, Writes kind)
{
    writesLeft = rank;
    if (kind == Writes::Records)
        setWriteProbe(allowWrite);
    else if (kind == Writes::Statements)
        setStatementProbe(allowWrite);
    else
        guardDisk(true);
}

FailingWrite::~FailingWrite()
{
    setWriteProbe(nullptr);
    setStatementProbe(nullptr);
    guardDisk(false);
}

bool FailingWrite::reached() const
{
    return writesLeft <= 0;
}

int failEachWrite(const std::function<bool()>& action, const std::function<void()>& checkUnchanged,
                  Writes kind)
{
    return failWrites(action, checkUnchanged, kind, each);
}

int failSomeWrites(const std::function<bool()>& action, const std::function<void()>& checkUnchanged,
                   Writes kind)
{
    return failWrites(action, checkUnchanged, kind, doubled);
}

int killAtEachWrite(const std::function<bool()>& action, const std::function<void()>& check,
                    Writes kind)
{
    return killAtWrites(action, check, kind, each);
}

int killAtSomeWrites(const std::function<bool()>& action, const std::function<void()>& check,
                     Writes kind)
{
    return killAtWrites(action, check, kind, doubled);
}

void killAtRandomWrites(int tries, const std::function<bool()>& action,
                        const std::function<void()>& check, Writes kind)
{
    int beyond = 1;
    for (; killAtWrite(beyond, action, kind); beyond *= 2)
        check();
    check();
    std::mt19937 random(tries);
    for (int killed = 0; killed < tries;) {
        const int rank = 1 + int(random() % unsigned(beyond));
        SCOPED_TRACE("killed at write " + std::to_string(rank));
        killed += killAtWrite(rank, action, kind);
        check();
    }
}

bool killAtMoment(Moment moment, const QString& base, const std::function<bool()>& action)
{
    return diesIn([&] {
        watchedBase = base.toLocal8Bit();
        watchedInode = inodeOfWatchedBase();
        sqlite3_vfs* system = sqlite3_vfs_find(nullptr);
        if (moment == Moment::AfterCommit)
            system->xSetSystemCall(system, "unlink", sqlite3_syscall_ptr(unlinkAndDie));
        else
            system->xSetSystemCall(system, "close", sqlite3_syscall_ptr(closeUnlessReplaced));
        return action();
    });
}

} // namespace ravo::test
