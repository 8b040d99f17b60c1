#include "core/database/own-format/index_tree.h"

#include "core/database/own-format/big_endian.h"
#include "core/database/own-format/storage.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace ravo::own {
namespace {

int pageHeadSize(int level)
{
    return level > 0 ? 4 : 2;
}

} // namespace

IndexTree::IndexTree(Storage& storage, int index)
    : storage_(storage), index_(index), keyLength_(storage.structure().keyLength(index)),
      numberWidth_(storage.structure().recordNumberWidth())
{
}

int IndexTree::capacity(int level) const
{
    return (blockSize - pageHeadSize(level)) / entrySize(level);
}

std::string IndexTree::pairAt(const Page& page, int position) const
{
    return page.entries.substr(position * entrySize(page.level), pairSize());
}

RecordNumber IndexTree::recordAt(const Page& page, int position) const
{
    return numberAt(page.entries, position * entrySize(page.level) + keyLength_, numberWidth_);
}

IndexTree::Place IndexTree::placeAt(const Page& page, int position) const
{
    const RecordNumber number = recordAt(page, position);
    if (number == 0)
        storage_.failDamaged();
    return {page.entries.substr(position * entrySize(page.level), keyLength_), number};
}

// The first entry that does not come before `place`, from 0.
int IndexTree::positionOf(const Page& page, const Place& place)
{
    std::string kept = place.key;
    kept.resize(keyLength_);
    const auto comesBefore = [&](int position) {
        const RecordNumber number = recordAt(page, position);
        int order = page.entries.compare(position * entrySize(page.level), keyLength_, kept);
        if (order == 0 && std::ssize(place.key) > keyLength_)
            order = storage_.structure()
                        .fullKey(index_, storage_.readRecord(number))
                        .compare(place.key);
        return order != 0 ? order < 0 : number < place.number;
    };
    const auto positions = std::views::iota(0, count(page));
    return *std::ranges::partition_point(positions, comesBefore);
}

IndexTree::Page IndexTree::load(int number, int level)
{
    const std::string& bytes = storage_.readPage(index_, number);
    const int entries = int(numberAt(bytes, 0, 2));
    if (entries > capacity(level) || (entries == 0 && (number != 0 || level != 0)))
        throw StorageError("Un index du fichier est endommagé.");
    return {number, level, level > 0 ? int(numberAt(bytes, 2, 2)) : 0,
            bytes.substr(pageHeadSize(level), entries * entrySize(level))};
}

IndexTree::Page IndexTree::root()
{
    return load(0, storage_.header().indexes[index_].height);
}

IndexTree::Page IndexTree::childBefore(const Page& page, int position)
{
    const int number = position == 0
                           ? page.firstChild
                           : int(numberAt(page.entries, position * entrySize(page.level) - 2, 2));
    return load(number, page.level - 1);
}

void IndexTree::store(const Page& page)
{
    const std::string child = page.level > 0 ? bigEndian(page.firstChild, 2) : "";
    storage_.writePage(index_, page.number, bigEndian(count(page), 2) + child + page.entries);
}

int IndexTree::takePage()
{
    IndexArea& area = storage_.changeHeader().indexes[index_];
    if (const int page = area.firstFreePage) {
        area.firstFreePage = int(numberAt(storage_.readPage(index_, page), 0, 2));
        return page;
    }
    if (area.pagesUsed + 1 >= area.maxPages)
        storage_.failDamaged(); // the area has room for a full file
    return ++area.pagesUsed;
}

void IndexTree::freePage(int number)
{
    IndexArea& area = storage_.changeHeader().indexes[index_];
    storage_.writePage(index_, number, bigEndian(area.firstFreePage, 2));
    area.firstFreePage = number;
}

IndexTree::Place IndexTree::edge(bool last)
{
    Page page = root();
    while (page.level > 0)
        page = childBefore(page, last ? count(page) : 0);
    return page.entries.empty() ? Place() : placeAt(page, last ? count(page) - 1 : 0);
}

std::pair<IndexTree::Place, IndexTree::Place> IndexTree::neighbours(const Place& place)
{
    std::pair<Place, Place> found;
    for (Page page = root();;) {
        const int position = positionOf(page, place);
        if (position > 0)
            found.first = placeAt(page, position - 1);
        if (position < count(page))
            found.second = placeAt(page, position);
        if (page.level == 0)
            return found;
        page = childBefore(page, position);
    }
}

void IndexTree::insert(const Place& place)
{
    const std::optional<std::string> separator = insertUnder(root(), place);
    if (!separator)
        return;
    Page left = root();
    left.number = takePage();
    store(left);
    store({0, ++storage_.changeHeader().indexes[index_].height, left.number, *separator});
}

// Answers the entry that the level above must take when the page was split.
std::optional<std::string> IndexTree::insertUnder(Page page, const Place& place)
{
    const int position = positionOf(page, place);
    std::optional<std::string> entry = place.key;
    if (page.level > 0) {
        entry = insertUnder(childBefore(page, position), place);
    } else {
        entry->resize(keyLength_);
        *entry += bigEndian(place.number, numberWidth_);
    }
    if (!entry)
        return std::nullopt;
    page.entries.insert(position * entrySize(page.level), *entry);
    if (count(page) <= capacity(page.level)) {
        store(page);
        return std::nullopt;
    }
    Page right{takePage(), page.level};
    return share(page, right, capacity(page.level) / 2);
}

// `left` holds too many entries: it keeps `leftCount`, and `right` gets all the others but the
// first, which is answered as their separator.
std::string IndexTree::share(Page& left, Page& right, int leftCount)
{
    const int size = entrySize(left.level);
    const std::string separator = pairAt(left, leftCount) + bigEndian(right.number, 2);
    right.firstChild = int(numberAt(left.entries, (leftCount + 1) * size - 2, 2));
    right.entries = left.entries.substr((leftCount + 1) * size);
    left.entries.resize(leftCount * size);
    store(left);
    store(right);
    return separator;
}

void IndexTree::remove(const Place& place)
{
    Page page = root();
    removeUnder(page, place);
    if (page.level > 0 && page.entries.empty()) {
        page = childBefore(page, 0);
        freePage(std::exchange(page.number, 0));
        --storage_.changeHeader().indexes[index_].height;
    }
    store(page);
}

// The caller stores `page`, which may be left too empty.
void IndexTree::removeUnder(Page& page, const Place& place)
{
    const int position = positionOf(page, place);
    const bool isHere = position < count(page) && recordAt(page, position) == place.number;
    const int offset = position * entrySize(page.level);
    if (page.level == 0) {
        if (!isHere)
            storage_.failDamaged();
        page.entries.erase(offset, entrySize(0));
        return;
    }
    Page child = childBefore(page, position);
    if (isHere)
        page.entries.replace(offset, pairSize(), removeLastUnder(child));
    else
        removeUnder(child, place);
    storeChild(page, position, child);
}

std::string IndexTree::removeLastUnder(Page& page)
{
    if (page.level == 0) {
        const std::string pair = pairAt(page, count(page) - 1);
        page.entries.resize(page.entries.size() - pair.size());
        return pair;
    }
    Page child = childBefore(page, count(page));
    const std::string pair = removeLastUnder(child);
    storeChild(page, count(page), child);
    return pair;
}

// Stores the child that precedes `position`; when it is under half full, with a sibling's help.
void IndexTree::storeChild(Page& parent, int position, const Page& child)
{
    if (count(child) >= capacity(child.level) / 2)
        return store(child);

    const bool isLast = position == count(parent);
    const int between = isLast ? position - 1 : position;
    Page left = isLast ? childBefore(parent, between) : child;
    Page right = isLast ? child : childBefore(parent, between + 1);
    left.entries += pairAt(parent, between);
    left.entries += (left.level > 0 ? bigEndian(right.firstChild, 2) : "") + right.entries;

    const int size = entrySize(parent.level);
    if (count(left) > capacity(left.level)) {
        parent.entries.replace(between * size, size, share(left, right, count(left) / 2));
        return;
    }
    store(left);
    freePage(right.number);
    parent.entries.erase(between * size, size);
}

} // namespace ravo::own
