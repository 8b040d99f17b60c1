// What serves an open file: the own format, the engine or SQL. One object stands behind one file
// variable and keeps its cursor; destroying it closes the file.
// tests/core/database/contract_test.cpp states what every back end must do.
#pragma once

#include "core/database/record_file.h"

#include <QString>

namespace ravo {

struct SqlRequest;

class RecordBackend {
public:
    virtual ~RecordBackend() = default;

    virtual const TableDescription& table() const = 0;
    virtual Database* database() const { return nullptr; }

    // `buffer` is the variable's, table().bufferSize long. The interface clears it after a read
    // that gives no record and after a successful deletion.
    virtual Status first(RecordBytes buffer, int index) = 0;
    virtual Status last(RecordBytes buffer, int index) = 0;
    virtual Status next(RecordBytes buffer, int index) = 0;
    virtual Status previous(RecordBytes buffer, int index) = 0;
    virtual Status search(RecordBytes buffer, int index, bool reloadOnMiss) = 0;
    virtual Status create(RecordBytes buffer, WriteMode mode) = 0;
    virtual Status modify(RecordBytes buffer, WriteMode mode) = 0;
    virtual Status remove(RecordBytes buffer, WriteMode mode) = 0;
    virtual FileCounts counts(bool inDatabase) = 0;

    // The record that SLOCK and SUNLOCK address when the buffer holds no number.
    virtual RecordNumber currentRecord() const = 0;
    // On Done the record has been read into the buffer; otherwise the buffer is untouched.
    virtual Status lock(RecordBytes buffer, RecordNumber number) = 0;
    virtual Status unlock(RecordNumber number) = 0;
    virtual bool holdsLock(RecordNumber) const { return false; }

    virtual void setNotificationNumber(int number) { notificationNumber_ = number; }
    int notificationNumber() const { return notificationNumber_; }

    // The own format's.
    virtual void hold(bool) {}
    virtual void reserve(bool) {}
    virtual void setImmediateWrite(bool) {}
    virtual void flush() {}

    // SQL's, with the answers of every other file: see sql/sql_verbs.h.
    virtual void prepare(const SqlRequest&) {}
    virtual bool prepareBoolean(const SqlRequest&) { return true; }
    virtual double prepareDouble(const SqlRequest&) { return 0; }
    virtual void prepareBatch(std::span<const RecordFile>, const SqlRequest&) {}
    virtual void runProcedure(const SqlRequest&) {}
    virtual void keyCondition(RecordBytes, bool /*onFile*/, SqlRequest& /*condition*/) {}
    virtual bool requestExecuted() const { return false; }
    virtual void setLoadMode(LoadMode) {}
    virtual void setFollowUp(std::uint8_t /*kinds*/, int /*target*/) {}
    // Tells CrochetApresEcritureSQL of a write that succeeded, if the file is followed.
    virtual void followUp(const RecordFile&, Operation) {}
    virtual void addIndex(std::span<const int> /*fieldNumbers*/) {}
    virtual void deleteIndex(int) {}

private:
    int notificationNumber_ = 0;
};

inline RecordPosition& positionOf(RecordBytes buffer)
{
    return *reinterpret_cast<RecordPosition*>(buffer.data());
}

inline RecordNumber numberOf(std::span<const std::uint8_t> buffer)
{
    return *reinterpret_cast<const RecordPosition*>(buffer.data());
}

// Conditions that leave the record files in an unknown state.
enum class FatalRecordError {
    PageNotWritten = 1,
    PageNotRead = 2,
    IndexFull = 5,
    IndexDamaged = 6,
    ModifyWithoutRecord = 9,
    DeleteWithoutRecord = 10,
    CacheTooSmall = 11,
    UnknownStructure = 14,
    FieldCountMismatch = 15,
    UnknownIndex = 16,
    FileNotOpen = 17,
    NoCache = 101,
};

// Writes the program's own files back, says which file and which error, and exits with code 1.
[[noreturn]] void fatalRecordError(FatalRecordError error, int argument = 0,
                                   const QString& fileName = {});

// Lets tests fail or kill the program at each write in turn. The probe is asked before every
// SCREER, SMODIFIER and SDETRUIRE; when it answers false the write fails as on a broken disk.
void setWriteProbe(bool (*probe)());

} // namespace ravo
