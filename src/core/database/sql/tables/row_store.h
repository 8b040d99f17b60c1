// Records held in memory, in the order of each index of their file.
#pragma once

#include "core/database/sql/tables/column_values.h"

#include <QByteArray>

#include <map>
#include <memory>
#include <string>
#include <unordered_map>

namespace ravo {

// A whole buffer, shared and never changed. A null one stands for no record.
using RecordImage = QByteArray;

inline RecordView viewOf(const RecordImage& image)
{
    return {reinterpret_cast<const std::uint8_t*>(image.constData()), std::size_t(image.size())};
}

inline RecordBytes bytesToFill(RecordImage& image)
{
    return {reinterpret_cast<std::uint8_t*>(image.data()), std::size_t(image.size())};
}

inline RecordImage imageOf(RecordView record)
{
    return {reinterpret_cast<const char*>(record.data()), qsizetype(record.size())};
}

// A position in an index: the key, then the record number where keys may be equal. On index 0 it
// is the number alone. The places of an index all have one length, but for its two ends.
using Place = std::string;

enum class Direction { Forward, Backward };

Place placeOf(const TableDescription& table, int index, RecordView record);
Place placeOfNumber(RecordNumber number);
std::size_t placeLength(const TableDescription& table, int index);
// Above every record; the empty place is below them all.
Place endPlace(const TableDescription& table, int index);
// The least place that is above all those that share the first `prefix` bytes of this one.
Place placeAfter(Place place, std::size_t prefix = Place::npos);

class RowStore {
public:
    struct Hit {
        const Place* place = nullptr; // null when there is no record
        RecordImage image;
    };

    explicit RowStore(const TableDescription& table);

    int size() const { return int(images_.size()); }
    RecordImage find(RecordNumber number) const;
    RecordImage find(int index, const Place& place) const;
    // The first record at the bound or above it; backward, the last one below it.
    Hit seek(int index, Direction direction, const Place& bound) const;

    // Adds a record, replaces it or, given a null image, removes it.
    void put(RecordNumber number, const RecordImage& image);
    void clear();

private:
    using Entries = std::map<Place, const RecordImage*>;
    struct Index {
        Entries entries;
        Entries::const_iterator latest = entries.end(); // walks go on from here

        Entries::const_iterator lowerBound(const Place& bound);
    };

    Index& built(int index) const;

    const TableDescription& table_;
    std::unordered_map<RecordNumber, RecordImage> images_;
    // Null until a read needs it: a batch uses one index of most files.
    mutable std::vector<std::unique_ptr<Index>> indexes_;
};

} // namespace ravo
