// What a record operation answers. Test it with the predicates below: the same number means
// different things after different verbs.
#pragma once

#include <cstdint>

namespace ravo {

enum class Status : std::int16_t {
    None = 0,           // no record; also a successful delete, opening or file creation
    Done = 1,           // exact key found, record written, lock taken or released
    Read = 2,           // a walk read a record, or a search stopped on the next greater key
    Refused = 2,        // SCREER (a duplicate key, mostly) or SDETRUIRE changed nothing
    UnknownName = 2,    // opening by name
    Locked = 3,         // SLOCK: held by another workstation
    NotUnlocked = 4,    // SUNLOCK failed
    Full = 5,           // SCREER on an own-format file: grow it and try again
    RewriteRefused = 5, // SMODIFIER changed nothing
    Gone = 6,           // SLOCK: the record no longer exists

    // Openings, creations and maintenance.
    BadStructure = 7,
    BadLayout = 8,
    BadSignature = 9,
    CannotOpen = 10,
    StructureNotLoaded = 11,
    CreatedButNotOpened = 22,
    NoWorkBuffer = 23,
    BlockNotWritten = 24,
    HeaderNotWritten = 25,
    NeedsReindexing = 53,
    IndexNotAdded = 101,
    SystemError = 3000, // plus the system's error code

    // The storage failed. The user is told, and a transaction in progress can no longer commit.
    Failed = 126,
};

// After SCHERCHER: the buffer holds the very record that was asked for.
constexpr bool found(Status status)
{
    return status == Status::Done;
}

// After any read: the buffer holds a record. This is the condition of a walk.
constexpr bool hasRecord(Status status)
{
    return status == Status::Done || status == Status::Read;
}

// After SCREER, SMODIFIER or SDETRUIRE: the write succeeded.
constexpr bool written(Status status)
{
    return status == Status::Done || status == Status::None;
}

// After an opening or the creation of a file.
constexpr bool opened(Status status)
{
    return status == Status::None;
}

// The last verb, as fatal errors and change notifications name it.
enum class Operation : std::uint16_t {
    Any = 0, // in a notification: too many records changed to name them
    First = 1,
    Last = 2,
    Search = 3,
    Next = 4,
    Previous = 5,
    Create = 6,
    Modify = 7,
    Delete = 8,
    Request = 9,
    PrimaryKey = 11,
    StoredProcedure = 12,
};

// Only SQL-backed files tell these apart.
enum class WriteMode : std::uint8_t { Normal = 0, MemoryOnly = 2 };

// How an SQL-backed file loads its rows.
enum class LoadMode : std::uint8_t {
    None = 0,
    Minimal = 1,
    Index = 2,
    Complete = 3,
    Selective = 4,
    Whole = 5,
    Import = 6,
    ImportSelective = 7,
    SelectiveMultiLine = 8,
};

struct FileCounts {
    int freePlaces = 0;
    int used = 0;
    bool failed = false; // the storage could not count; both numbers are 0
};

} // namespace ravo
