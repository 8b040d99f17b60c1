#include "core/database/sql/tables/row_store.h"

#include "core/database/keys.h"

#include <cstring>

namespace ravo {

namespace {

bool endsWithNumber(const TableDescription& table, int index)
{
    return index == 0 || !table.indexes[index - 1].unique;
}

} // namespace

Place placeOf(const TableDescription& table, int index, RecordView record)
{
    Place place;
    if (index != 0)
        buildKey(table, index, record, place);
    if (endsWithNumber(table, index))
        place.append(reinterpret_cast<const char*>(record.data()), sizeof(RecordPosition));
    return place;
}

Place placeOfNumber(RecordNumber number)
{
    RecordPosition position;
    position = number;
    return {position.bytes.begin(), position.bytes.end()};
}

std::size_t placeLength(const TableDescription& table, int index)
{
    return (index == 0 ? 0 : keyLength(table, index)) +
           (endsWithNumber(table, index) ? sizeof(RecordPosition) : 0);
}

Place endPlace(const TableDescription& table, int index)
{
    return Place(placeLength(table, index) + 1, '\xff');
}

Place placeAfter(Place place, std::size_t prefix)
{
    const std::size_t length = place.size();
    const std::size_t carry = place.find_last_not_of('\xff', prefix - 1);
    if (carry == Place::npos)
        return Place(length + 1, '\xff');
    place[carry] = char(std::uint8_t(place[carry]) + 1);
    std::fill(place.begin() + std::ptrdiff_t(carry) + 1, place.end(), '\0');
    return place;
}

RowStore::RowStore(const TableDescription& table)
    : table_(table), indexes_(table.indexes.size() + 1)
{
}

RecordImage RowStore::find(RecordNumber number) const
{
    const auto row = images_.find(number);
    return row == images_.end() ? RecordImage() : row->second;
}

RowStore::Index& RowStore::built(int index) const
{
    if (!indexes_[index]) {
        indexes_[index] = std::make_unique<Index>();
        for (const auto& [number, image] : images_)
            indexes_[index]->entries.emplace(placeOf(table_, index, viewOf(image)), &image);
    }
    return *indexes_[index];
}

RowStore::Entries::const_iterator RowStore::Index::lowerBound(const Place& bound)
{
    if (entries.empty() || entries.rbegin()->first < bound)
        return entries.end();
    if (latest != entries.end() && latest->first < bound && (++latest)->first >= bound)
        return latest;
    return latest = entries.lower_bound(bound);
}

RecordImage RowStore::find(int index, const Place& place) const
{
    if (index == 0) {
        RecordPosition position;
        std::memcpy(position.bytes.data(), place.data(), sizeof position);
        return find(RecordNumber(position));
    }
    const Hit hit = seek(index, Direction::Forward, place);
    return hit.place && *hit.place == place ? hit.image : RecordImage();
}

RowStore::Hit RowStore::seek(int index, Direction direction, const Place& bound) const
{
    Index& order = built(index);
    auto entry = order.lowerBound(bound);
    if (entry == (direction == Direction::Forward ? order.entries.end() : order.entries.begin()))
        return {};
    if (direction == Direction::Backward)
        --entry;
    return {&entry->first, *entry->second};
}

void RowStore::put(RecordNumber number, const RecordImage& image)
{
    RecordImage& held = images_[number];
    const auto placeIn = [this](int index, const RecordImage& record) {
        return record.isNull() ? Place() : placeOf(table_, index, viewOf(record));
    };
    for (int index = 0; index < int(indexes_.size()); ++index) {
        if (!indexes_[index])
            continue;
        auto& [entries, latest] = *indexes_[index];
        const Place from = placeIn(index, held);
        Place to = placeIn(index, image);
        if (from == to)
            continue;
        if (!from.empty()) {
            entries.erase(from);
            latest = entries.end();
        }
        if (!to.empty())
            entries.emplace_hint(entries.end(), std::move(to), &held);
    }
    held = image;
    if (image.isNull())
        images_.erase(number);
}

void RowStore::clear()
{
    for (std::unique_ptr<Index>& index : indexes_)
        index.reset();
    images_.clear();
}

} // namespace ravo
