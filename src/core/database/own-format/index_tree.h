// One index of an own-format file: a B-tree of (key, record number), whose root is always page 0.
// Keys are full keys; the pages keep their first bytes, and ties are settled by reading the
// records.
#pragma once

#include "core/database/dictionary.h"

#include <optional>
#include <string>

namespace ravo::own {

class Storage;

class IndexTree {
public:
    struct Place {
        std::string key;
        RecordNumber number = 0;

        auto operator<=>(const Place&) const = default;
    };

    IndexTree(Storage& storage, int index);

    // Each answers an entry, with as much of its key as the pages keep; number 0 when there is
    // none.
    Place first() { return edge(false); }
    Place last() { return edge(true); }
    Place atOrAfter(const Place& place) { return neighbours(place).second; }
    Place before(const Place& place) { return neighbours(place).first; }

    // The record must be stored with that key.
    void insert(const Place& place);
    void remove(const Place& place);

private:
    // Entries are kept as on disk: key, record number and, above the leaves, the following child.
    struct Page {
        int number = 0;
        int level = 0;
        int firstChild = 0;
        std::string entries;
    };

    int pairSize() const { return keyLength_ + numberWidth_; }
    int entrySize(int level) const { return pairSize() + (level > 0 ? 2 : 0); }
    int capacity(int level) const;
    int count(const Page& page) const { return int(page.entries.size()) / entrySize(page.level); }
    std::string pairAt(const Page& page, int position) const;
    RecordNumber recordAt(const Page& page, int position) const;
    Place placeAt(const Page& page, int position) const;
    int positionOf(const Page& page, const Place& place);

    Page load(int number, int level);
    Page root();
    Page childBefore(const Page& page, int position);
    void store(const Page& page);
    int takePage();
    void freePage(int number);

    Place edge(bool last);
    std::pair<Place, Place> neighbours(const Place& place);
    std::optional<std::string> insertUnder(Page page, const Place& place);
    std::string share(Page& left, Page& right, int leftCount);
    void removeUnder(Page& page, const Place& place);
    std::string removeLastUnder(Page& page);
    void storeChild(Page& parent, int position, const Page& child);

    Storage& storage_;
    int index_;
    int keyLength_;
    int numberWidth_;
};

} // namespace ravo::own
