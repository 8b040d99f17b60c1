// The file beside a base through which its users coordinate. It holds no data of the company.
//
// Locks are open-file-description locks on its bytes, so they end with the process that holds
// them. They cannot be taken on the base itself: closing any descriptor of that file would drop
// SQLite's own locks. Its first eight bytes, mapped in memory, count the commits, so that a reader
// learns without a system call that nothing has changed.
#pragma once

#include <QString>

#include <cstdint>

namespace ravo {

class SideFile {
public:
    static QString nameFor(const QString& base) { return base + ".lck"; }

    SideFile() = default;
    ~SideFile() { close(); }
    SideFile(const SideFile&) = delete;
    SideFile& operator=(const SideFile&) = delete;

    // Creates it if need be, with the permissions of the base.
    bool open(const QString& base);
    void close();
    bool isOpen() const { return descriptor_ >= 0; }

    // Every user of the base shares one lock; whoever replaces the file needs it alone.
    enum class Use { Shared, Exclusive };
    bool claim(Use use);

    enum class Outcome { Taken, HeldElsewhere, Failed };
    Outcome lock(std::int64_t byte);
    bool unlock(std::int64_t byte);

    std::uint64_t commits() const { return __atomic_load_n(commits_, __ATOMIC_ACQUIRE); }
    void countCommit() { __atomic_add_fetch(commits_, 1, __ATOMIC_RELEASE); }

private:
    bool setLock(short type, std::int64_t byte);

    int descriptor_ = -1;
    std::uint64_t unshared_ = 0; // the counter while there is no file
    std::uint64_t* commits_ = &unshared_;
};

} // namespace ravo
