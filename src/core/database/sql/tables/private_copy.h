// The records that one file variable sees in place of the table: those of a stored request, or the
// whole file when the variable has an index of its own or writes in memory only.
#pragma once

#include "core/database/sql/tables/server_table.h"

#include <QStringList>

#include <deque>

namespace ravo {

// One query may fill several files: it runs for the first of them that is read.
struct SharedQuery {
    SqlRequest request;
    QStringList columns = {}; // in capitals
    std::vector<QVariantList> rows = {};
    std::optional<std::pair<std::uint64_t, std::uint64_t>> ranAt = {};
};

class PrivateCopy {
public:
    PrivateCopy(ServerDatabase& base, ServerTable& table);
    PrivateCopy(const PrivateCopy&) = delete;

    // With the added indexes. None is unique: a request may give a key twice.
    const TableDescription& description() const { return description_; }
    bool hasRequest() const { return query_ != nullptr; }
    bool runs(const SqlRequest& request) const { return query_ && query_->request == request; }
    void prepare(std::shared_ptr<SharedQuery> query);
    void addIndex(std::span<const int> fieldNumbers);
    void deleteIndex(int index);

    // Loads the rows if they are missing or stale. On false the failure has been reported.
    bool refresh();
    bool isLoaded() const { return loadedAt_.has_value(); }
    RowStore& rows() { return *rows_; }
    // A write of this variable, made after a refresh, does not make the copy stale.
    void noteWrite(RecordNumber number, const RecordImage& image);
    // For a record that is not in the table: no stored record ever has this number.
    RecordNumber newNumber() { return ++lastNumber_; }

private:
    using Stamp = std::pair<std::uint64_t, std::uint64_t>;

    Stamp stamp() const;
    void reindex();
    bool loadTable();
    bool runQuery();
    bool loadQuery();
    void noteMissingKeys(const std::vector<qsizetype>& columns);

    ServerDatabase& base_;
    ServerTable& table_;
    TableDescription description_;
    std::vector<IndexDescription> indexes_;
    std::deque<std::vector<KeySegment>> addedSegments_;

    std::shared_ptr<SharedQuery> query_;
    std::optional<RowStore> rows_;
    std::optional<Stamp> loadedAt_;
    RecordNumber lastNumber_;
};

} // namespace ravo
