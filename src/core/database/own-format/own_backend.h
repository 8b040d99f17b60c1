// The record interface on an own-format file: one variable's cursor over the shared storage.
#pragma once

#include "core/database/own-format/index_tree.h"
#include "core/database/own-format/storage.h"
#include "core/database/record_backend.h"

namespace ravo::own {

class OwnBackend final : public RecordBackend {
public:
    OwnBackend(std::shared_ptr<Storage> storage, bool exclusive);
    ~OwnBackend() override;

    const TableDescription& table() const override { return structure().table(); }
    const Storage& storage() const { return *storage_; }

    Status first(RecordBytes buffer, int index) override;
    Status last(RecordBytes buffer, int index) override;
    Status next(RecordBytes buffer, int index) override;
    Status previous(RecordBytes buffer, int index) override;
    Status search(RecordBytes buffer, int index, bool) override;
    Status create(RecordBytes buffer, WriteMode) override;
    Status modify(RecordBytes buffer, WriteMode) override;
    Status remove(RecordBytes buffer, WriteMode) override;
    FileCounts counts(bool) override;

    RecordNumber currentRecord() const override { return current_; }
    Status lock(RecordBytes buffer, RecordNumber number) override;
    Status unlock(RecordNumber number) override;
    bool holdsLock(RecordNumber number) const override { return locks_.contains(number); }

    void hold(bool on) override;
    void reserve(bool on) override;
    void setImmediateWrite(bool on) override { immediate_ = on; }
    void flush() override;

    // Status::None when done. A capacity is never lowered.
    Status grow(int capacity);
    Status reindex();

    // Stores records under their own numbers in an empty file, cut or padded to its length.
    Status fillFrom(OwnBackend& source, const std::function<void(int done, int total)>& progress);

private:
    template <typename Work>
    Status run(Work work, bool writeBack = false);
    void keep(bool on, bool withoutLock);

    const Structure& structure() const { return storage_->structure(); }
    IndexTree tree(int index);
    IndexTree::Place placeOf(int index, std::string_view image, RecordNumber number) const;
    bool exists(RecordNumber number);
    RecordNumber existingFrom(RecordNumber number, int step);
    void checkNotEmptied(int index);
    Status load(RecordBytes buffer, RecordNumber number);
    Status load(RecordBytes buffer, int index, const IndexTree::Place& entry);
    Status endOfWalk(int index);
    Status notify(Status status, Operation operation, RecordNumber number) const;

    std::vector<RecordNumber> existingRecords();
    std::vector<RecordNumber> recordsFoundOnDisk();
    Status rebuild(int capacity, const std::vector<RecordNumber>& records);

    std::shared_ptr<Storage> storage_;
    bool exclusive_;
    bool immediate_;
    bool reserved_ = false;
    int holds_ = 0;
    RecordNumber current_ = 0;
    RecordNumber walked_ = 0; // records seen since the last first(), by next() alone
    std::string image_;       // of the current record, as it was read: a walk goes on from its keys
    std::set<RecordNumber> locks_;
};

} // namespace ravo::own
