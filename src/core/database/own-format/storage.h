// The blocks of one own-format file, shared by all the variables that this program has open on it.
//
// Workstations take turns through one-byte locks far beyond the end of the file. An operation locks
// the header and the indexes, reads the header again, and writes everything back before it lets
// go. While the file is held, index pages stay in memory from one operation to the next.
#pragma once

#include "core/database/own-format/header.h"
#include "core/database/own-format/structure.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/files.h"

#include <map>
#include <set>

namespace ravo::own {

// A read or write that failed, or a file that contradicts itself. It never leaves this folder.
struct StorageError : Error {
    using Error::Error;
};

class Storage {
public:
    // Null, with the reason in `status`, when the file cannot be used.
    static std::shared_ptr<Storage> open(const QString& name, Status& status);

    // Writes a new, empty file.
    static Status create(const QString& name, const Structure& structure, int capacity);

    // Before an exit that runs no destructor: held files still have index pages in memory.
    static void writeBackAll();

    const QString& name() const { return name_; }
    const Structure& structure() const { return *structure_; }
    const Preamble& preamble() const { return preamble_; }

    // What follows needs the file acquired; acquisitions nest. An exclusive one takes no lock.
    void acquire(bool exclusive);
    void release();
    // After a failure: forgets what was not written, and has the indexes rebuilt if some was.
    void abandon();

    const Header& header() const { return header_; }
    Header& changeHeader();

    std::string readRecord(RecordNumber number);
    void writeRecord(RecordNumber number, std::string_view image);
    const std::string& readPage(int index, int page);
    void writePage(int index, int page, std::string content);
    void flush(bool durably);

    // Whether a program died while changing the file: one that had it to itself, or one that shared
    // it. The indexes are then not to be trusted.
    bool leftByExclusiveUser() const { return marker_ == ExclusiveChange && !changing_; }
    bool leftBySharingUser() const { return marker_ == SharedChange && !changing_; }

    // Gives the file the size and the empty indexes of `header`, and keeps its records. False, with
    // nothing changed, when the disk has no room.
    bool layOut(const Header& header);

    bool lockRecord(RecordNumber number);
    bool unlockRecord(RecordNumber number);

    [[noreturn]] void failDamaged() const;

private:
    enum Marker : char { Clean = 0, ExclusiveChange = 1, SharedChange = 2 };

    Status load();
    bool convertOlderHeader();
    void readHeader();
    void beginChange();
    std::string read(long long offset, int length);
    void write(long long offset, std::string_view bytes);
    long long blockOf(int index, int page) const;
    long long offsetOf(RecordNumber number) const;

    QString name_;
    SystemFile file_;
    std::unique_ptr<Structure> structure_;
    Preamble preamble_;
    Header header_;
    Marker marker_ = Clean;

    int acquisitions_ = 0;
    bool exclusive_ = false;
    bool changing_ = false; // the marker on disk is ours
    bool stale_ = false;
    std::map<long long, std::string> pages_;
    std::set<long long> changedPages_;
};

} // namespace ravo::own
