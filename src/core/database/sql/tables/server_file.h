// The server's side of a file variable: its cursor, which is simply the record that it is on.
// Whatever refuses a write, a duplicate key included, the answer is Status::Failed.
#pragma once

#include "core/database/record_backend.h"
#include "core/database/sql/tables/private_copy.h"
#include "core/database/sql/tables/server_database.h"

namespace ravo {

class ServerFile : public RecordBackend {
public:
    ServerFile(std::shared_ptr<ServerDatabase> base, ServerTable& table);

    const TableDescription& table() const override { return table_.description(); }
    Database* database() const override { return base_.get(); }

    Status first(RecordBytes buffer, int index) override;
    Status last(RecordBytes buffer, int index) override;
    Status next(RecordBytes buffer, int index) override;
    Status previous(RecordBytes buffer, int index) override;
    Status search(RecordBytes buffer, int index, bool reloadOnMiss) override;
    Status create(RecordBytes buffer, WriteMode mode) override;
    Status modify(RecordBytes buffer, WriteMode mode) override;
    Status remove(RecordBytes buffer, WriteMode mode) override;
    FileCounts counts(bool inDatabase) override;

    RecordNumber currentRecord() const override;
    Status lock(RecordBytes buffer, RecordNumber number) override;
    Status unlock(RecordNumber number) override;
    bool holdsLock(RecordNumber number) const override;
    void setNotificationNumber(int number) override;

    void prepare(const SqlRequest& request) override;
    bool prepareBoolean(const SqlRequest& request) override;
    double prepareDouble(const SqlRequest& request) override;
    void prepareBatch(std::span<const RecordFile> files, const SqlRequest& request) override;
    void runProcedure(const SqlRequest& request) override;
    void keyCondition(RecordBytes buffer, bool onFile, SqlRequest& condition) override;
    bool requestExecuted() const override { return hasRead_; }
    void setLoadMode(LoadMode mode) override { loadMode_ = mode; }
    void setFollowUp(std::uint8_t kinds, int target) override;
    void followUp(const RecordFile& file, Operation operation) override;
    void addIndex(std::span<const int> fieldNumbers) override;
    void deleteIndex(int index) override;

    void readWhole();

private:
    using Freshness = ServerDatabase::Freshness;
    using Reading = ServerTable::Reading;

    // The file with the indexes that this variable has.
    const TableDescription& indexed() const { return copy_ ? copy_->description() : table(); }
    PrivateCopy& copy();
    bool refresh(Freshness freshness = Freshness::Now);
    void prepare(std::shared_ptr<SharedQuery> query);
    void DepannageRequete(RecordView record, int index, bool searching);
    bool startRead(int index, Freshness freshness);
    Reading seek(int index, Direction direction, const Place& bound);
    Reading find(RecordNumber number);
    Reading seekKey(int index, RecordView wanted);
    bool hasKey(const Reading& reading, int index, RecordView wanted) const;
    void moveTo(const RecordImage& record);
    RecordImage asRead(RecordNumber number);
    bool addFromTable(int index, RecordView wanted);
    Status deliver(const Reading& reading, RecordBytes buffer, Status status);
    Status step(RecordBytes buffer, int index, Direction direction, bool fromCurrent);

    template <typename Change>
    bool write(WriteMode mode, Change change);
    std::optional<bool> isUnchanged(RecordView record);
    bool rewriteChangedFields(RecordBytes wanted);
    QVariant valueOf(const SqlRequest& request);

    std::shared_ptr<ServerDatabase> base_;
    ServerTable& table_;
    std::optional<PrivateCopy> copy_;
    std::unique_ptr<TQNUFMapping> mapping_; // null unless the file has loading requests
    LoadMode loadMode_ = LoadMode::None;
    RecordImage current_; // kept even once deleted
    RecordImage asRead_;  // or as it was last stored
    std::pair<std::uint64_t, std::uint64_t> readAt_;
    bool hasRead_ = false;
    std::uint8_t followedKinds_ = 0;
    int followedAs_ = 0;
};

} // namespace ravo
